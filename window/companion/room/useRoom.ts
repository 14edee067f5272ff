/*
 * Keeps a room's instances, positions and photos, and derives from them what can be drawn.
 * `furnish` replaces instances and positions together, while `move` replaces a single position.
 * From these, `furnishing` gives the pruned and clamped state, `drawn` joins it with the totems
 * and photos, and `furniture` and `wallpaper` pick from `drawn` by kind.
 */
import { clamp } from '@vueuse/core'
import { computed, reactive, shallowReactive, shallowRef } from 'vue'
import type { Totem } from '../totems/totem'
import type { Totems } from '../totems/useTotems'
import type {
  DrawnTotem,
  Furnishing,
  PhotoTotemPhoto,
  TotemInstance,
  TotemPosition,
} from './roomRecords'

/** What stands where. Nothing here saves: that is up to whoever makes a change. */
export function useRoom(totems: Totems) {
  const instances = shallowRef<TotemInstance[]>([])
  const positions = shallowRef<Furnishing['positions']>({})
  const photos = shallowReactive(new Map<string, PhotoTotemPhoto>())
  /** Shown while the rest of a saved room still waits for its mascot. */
  const interimWallpaper = shallowRef<Totem>()

  /** Without the positions of what is gone, and with all others within the present stage. */
  const furnishing = computed<Furnishing>(() => {
    // Positions count from the centre, so 5 sections allow an x from -2.5 to 2.5. The stored x
    // stays unclamped, and counts again once the stage is wide enough.
    const limit = totems.sectionCount / 2
    const placed = new Set(instances.value.map(({ id }) => id))
    const kept = Object.entries(positions.value)
      .filter(([id]) => placed.has(id))
      .map(([id, position]) => [id, { ...position, x: clamp(position.x, -limit, limit) }])
    return { instances: instances.value, positions: Object.fromEntries(kept) }
  })

  const drawn = computed(() =>
    instances.value.flatMap((instance): DrawnTotem[] => {
      const totem = totems.find(instance.totemId)
      // An instance whose totem is not found is not drawn, yet it stays in `instances` and so in
      // `furnishing`.
      if (!totem) return []
      const position = furnishing.value.positions[instance.id] ?? totem.position
      return [{ ...instance, totem, position, photoUrl: photos.get(instance.photoId ?? '')?.url }]
    }),
  )
  const furniture = computed(() => drawn.value.filter(({ totem }) => totem.kind === 'furniture'))

  function furnish(next: Furnishing) {
    instances.value = next.instances
    positions.value = next.positions
    interimWallpaper.value = undefined
  }

  function move(id: string, position: TotemPosition) {
    // A shallow ref notices only a new object, not a key set within the old one.
    positions.value = { ...positions.value, [id]: position }
  }

  function forgetUnusedPhotos() {
    const used = new Set(instances.value.map(({ photoId }) => photoId))
    for (const photoId of photos.keys()) if (!used.has(photoId)) photos.delete(photoId)
  }

  function clear() {
    furnish({ instances: [], positions: {} })
    photos.clear()
  }

  return reactive({
    instances,
    photos,
    interimWallpaper,
    furnishing,
    furniture,
    wallpaper: computed(() => drawn.value.find(({ totem }) => totem.kind === 'wallpaper')),
    findFurniture: (id?: string) => furniture.value.find((item) => item.id === id),
    furnish,
    move,
    forgetUnusedPhotos,
    clear,
  })
}

export type Room = ReturnType<typeof useRoom>
