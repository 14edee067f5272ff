import { clamp, until } from '@vueuse/core'
import type { EntryId } from '@window/journal/entries'
import type { Area, Place } from '@window/journal/places'
import { useMainStore } from '@window/services/mainStore'
import { Map as MapLibre, setWorkerUrl, type LngLatLike } from 'maplibre-gl'
import workerAddress from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url'
import 'maplibre-gl/dist/maplibre-gl.css'
import { computed, onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import { useTheme } from 'vuetify'
import { areaAround, clusterPlaces, latitudeOnMap } from './clusters'
import { loadMapStyle } from './mapStyle'

/** One entry or a cluster of them, at its position on the screen. */
export interface Pin {
  area: Area
  /** Its entries. */
  ids: EntryId[]
  x: number
  y: number
}

const CLUSTER_PIXELS = 60
/** The world's width at zoom 0. */
const WORLD_PIXELS = 512
/** From a pin's middle to its edge. */
const PIN_PIXELS = 40

/** A click on a pin may slip this far before it moves the map. */
const CLICK_PIXELS = 8

/** So that going back from an area finds the map as it was left. */
const cameras = new Map<string, { center: LngLatLike; zoom: number }>()

setWorkerUrl(workerAddress)

/** The page draws the pins, so that they are ordinary links. */
export function useAtlasMap(
  container: Readonly<Ref<HTMLElement | null>>,
  places: Readonly<Ref<readonly Place[] | undefined>>,
) {
  const store = useMainStore()
  const theme = useTheme()
  const map = shallowRef<MapLibre>()
  const failed = ref(false)
  /** Counts the map's moves, after each of which the pins lie elsewhere. */
  const moves = ref(0)
  const zoom = ref(0)
  const isFramed = ref(false)
  let framedJournal: string | undefined

  const clusters = computed(() => {
    const size = CLUSTER_PIXELS / (WORLD_PIXELS * 2 ** zoom.value)
    return clusterPlaces(places.value ?? [], size).map((cluster) => {
      const area = areaAround(cluster)
      const latitude = latitudeOnMap((area.south + area.north) / 2)
      const center: [number, number] = [(area.west + area.east) / 2, latitude]
      return { area, center, ids: cluster.map(({ id }) => id) }
    })
  })

  const pins = computed<Pin[]>(() => {
    const { value: shown } = map
    if (!shown || moves.value === 0) return []
    const { clientWidth: width, clientHeight: height } = shown.getContainer()
    const isNear = ({ x, y }: Pin) => Math.min(x, y, width - x, height - y) > -PIN_PIXELS
    // The map cannot be moved past the antimeridian, at which a pin would never be seen whole.
    const [west, east] = [-180, 180].map((longitude) => shown.project([longitude, 0]).x)
    return clusters.value
      .map(({ center, ...cluster }) => {
        const { x, y } = shown.project(center)
        return { ...cluster, x: clamp(x, west! + PIN_PIXELS, east! - PIN_PIXELS), y }
      })
      .filter(isNear)
  })

  function follow(shown: MapLibre): void {
    zoom.value = Math.floor(shown.getZoom())
    moves.value++
  }

  function frame(): void {
    if (!map.value || !places.value || framedJournal === store.selectedLinkedAccountId) return
    framedJournal = store.selectedLinkedAccountId
    const camera = cameras.get(framedJournal)
    if (camera) map.value.jumpTo(camera)
    else if (places.value.length > 0) {
      const { south, west, north, east } = areaAround(places.value)
      const [bottom, top] = [latitudeOnMap(south), latitudeOnMap(north)]
      const bounds: [number, number, number, number] = [west, bottom, east, top]
      map.value.fitBounds(bounds, { padding: 110, maxZoom: 5, animate: false })
    }
    isFramed.value = true
  }

  onMounted(() => {
    if (!container.value) return
    try {
      const created = new MapLibre({
        container: container.value,
        center: [10, 25],
        zoom: 1,
        renderWorldCopies: false,
        clickTolerance: CLICK_PIXELS,
        dragRotate: false,
        attributionControl: store.secretKeys.mapTiler ? { compact: true } : false,
      })
      for (const event of ['load', 'move', 'resize'] as const)
        created.on(event, () => follow(created))
      map.value = created
    } catch (error) {
      console.error('Unable to start the map', error)
      failed.value = true
    }
  })

  watch([map, () => theme.current.value.dark], async ([shown, dark], _previous, onCleanup) => {
    let isCurrent = true
    onCleanup(() => (isCurrent = false))
    const { style, maxZoom } = await loadMapStyle(dark, store.secretKeys.mapTiler)
    // Drawing the world first and the places' part of it afterwards would take twice as long.
    await until(isFramed).toBe(true)
    if (!isCurrent || !shown) return
    shown.setMaxZoom(maxZoom)
    shown.setStyle(style, { diff: false })
  })

  watch([map, places], frame)

  onBeforeUnmount(() => {
    if (!map.value) return
    if (framedJournal !== undefined && places.value?.length) {
      cameras.set(framedJournal, { center: map.value.getCenter(), zoom: map.value.getZoom() })
    }
    map.value.remove()
  })

  return { map, pins, failed }
}
