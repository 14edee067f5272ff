/*
 * Brings a chosen totem into the room. Ownership is settled first, by a purchase if need be; an
 * owned totem is then placed at once or, if it takes a photo, stays pending until a file is chosen
 * and the photo is finished. Both ways end in the same placing function, which checks the limit,
 * focuses and saves the instance, and starts the flight or the sound. Ending the editor aborts a
 * shared signal, which gives up flights and photos under way.
 */
import { useFileDialog } from '@vueuse/core'
import { t } from '@window/services/i18n'
import { nextTick, onScopeDispose, reactive } from 'vue'
import { errorNotice } from '../core/notices'
import { useSound } from '../core/useSound'
import type { Purchase } from '../gems/usePurchase'
import type { Wallet } from '../gems/useWallet'
import { findItem } from '../room/canvasScroll'
import { newTotemInstance, type TotemInstance } from '../room/roomRecords'
import { drawnX } from '../room/totemLook'
import type { Room } from '../room/useRoom'
import type { Totem } from '../totems/totem'
import type { Totems } from '../totems/useTotems'
import { flightOriginOf, flyTotemIn, type FlightOrigin } from './flyTotemIn'
import { chooseNewTotemX } from './placement'
import type { Arranging } from './useArranging'
import { PHOTO_TYPES, type PhotoTotems } from './usePhotoTotems'

const MAX_INSTANCES = 100

interface Dependencies {
  totems: Totems
  room: Room
  wallet: Wallet
  purchase: Purchase
  photoTotems: PhotoTotems
  arranging: Arranging
  motion: { reduced: boolean }
  /** The preview's scrolling element. */
  preview: () => HTMLElement | undefined
}

/** The way of a totem from the list into the room: its purchase, its photo and its flight. */
export function usePlacing(dependencies: Dependencies) {
  const { totems, room, wallet, purchase, photoTotems, arranging, motion, preview } = dependencies
  /** The instances that stay hidden until their flight lands. */
  const inserting = reactive(new Set<string>())
  const insertSound = useSound('/companion/sounds/totem-insert.ogg')
  // Without the reset, choosing the same file twice in a row would raise no change event.
  const fileChooser = useFileDialog({ accept: PHOTO_TYPES.join(), multiple: false, reset: true })
  // Bridges the gap between opening the chooser and its change event, which does not say which
  // totem the file is for.
  let pendingPhotoTotem: { totem: Totem; origin?: FlightOrigin } | undefined
  /** Aborted when the editor closes. */
  let opening = new AbortController()

  /** What stays when the totem comes in; none, with a message, when the room is full. */
  function makeRoomFor({ kind }: Totem): TotemInstance[] | undefined {
    // A new wallpaper replaces the old one, so a room of 100 that includes a wallpaper still
    // accepts another: 99 are kept. For other kinds the undefined id matches nothing and
    // everything is kept.
    const replacedId = kind === 'wallpaper' ? room.wallpaper?.id : undefined
    const kept = room.instances.filter(({ id }) => id !== replacedId)
    if (kept.length < MAX_INSTANCES) return kept
    errorNotice(t('zuzo.totems.limitReached', { count: MAX_INSTANCES }))
    return undefined
  }

  function newX(): number {
    const { sectionCount } = totems
    const canvas = preview()
    // A preview that is missing or has no width yet gives no scroll position and would mean
    // dividing by zero below.
    if (!canvas?.scrollWidth) return 0.15 * sectionCount
    // The middle of the visible part as a fraction of the full width. Scrolled to 0 with 400 of
    // 1000 visible it is 0.2, which with 4 sections becomes x = -1.2, as x counts from the middle
    // of the room.
    const centre = (canvas.scrollLeft + canvas.clientWidth / 2) / canvas.scrollWidth
    const taken = room.furniture.map((item) => drawnX(item, sectionCount))
    return chooseNewTotemX((centre - 0.5) * sectionCount, taken, sectionCount)
  }

  async function land(id: string, origin: FlightOrigin) {
    // Taken at the start because `end` swaps the controller; read after the flight, it could be
    // the signal of the next opening.
    const { signal } = opening
    // The id is marked before the first await, so the totem does not show at its target ahead of
    // the flight. The tick then gives its element time to be rendered and found.
    inserting.add(id)
    await nextTick()
    const item = findItem(preview(), id)
    if (item) await flyTotemIn(item, origin, signal)
    inserting.delete(id)
    if (!signal.aborted) void insertSound.play()
  }

  function placeTotem(totem: Totem, instance: TotemInstance, origin?: FlightOrigin): boolean {
    // The limit is checked at this point too, since the room may have filled up while a purchase
    // or a photo was under way.
    const kept = makeRoomFor(totem)
    if (!kept) return false
    const isFurniture = totem.kind === 'furniture'
    // The x is worked out before the instance joins the list, so the totem does not count among
    // the taken places, and the save that follows comes after its position is set.
    if (isFurniture) room.move(instance.id, { ...totem.position, x: newX() })
    arranging.focusedId = instance.id
    arranging.applyRoomEdit([...kept, instance])
    if (isFurniture && origin && !motion.reduced) void land(instance.id, origin)
    else void insertSound.play()
    return true
  }

  function takeOwned(totem: Totem, origin?: FlightOrigin) {
    if (!totem.photoTotem) return void placeTotem(totem, newTotemInstance(totem), origin)
    // Only a check for now: a full room is reported before the user goes to the trouble of
    // choosing and uploading a photo.
    if (!makeRoomFor(totem)) return
    pendingPhotoTotem = { totem, origin }
    fileChooser.open()
  }

  function chooseTotem(totem: Totem, entry: HTMLElement) {
    // Priming and reading the origin both happen during the click, because the sound and flight
    // may come much later, after a purchase or an upload, when the entry may have moved.
    void insertSound.prime()
    const origin = flightOriginOf(entry)
    if (wallet.isTotemOwned(totem)) takeOwned(totem, origin)
    else purchase.open({ totem, entry, onBought: () => takeOwned(totem, origin) })
  }

  fileChooser.onChange((files) => {
    const file = files?.[0]
    if (!file || !pendingPhotoTotem) return
    const { totem, origin } = pendingPhotoTotem
    const { signal } = opening
    // Cleared as soon as it is used, so one opening of the chooser yields at most one photo.
    pendingPhotoTotem = undefined
    void photoTotems.pickPhotoForTotem({
      file,
      totem,
      instance: newTotemInstance(totem),
      signal,
      place: (instance) => placeTotem(totem, instance, origin),
    })
  })

  function end() {
    // An aborted signal cannot be revived, so the next opening needs a new controller.
    opening.abort()
    opening = new AbortController()
    pendingPhotoTotem = undefined
    purchase.close()
  }

  onScopeDispose(end)

  return reactive({ inserting, chooseTotem, end })
}

export type Placing = ReturnType<typeof usePlacing>
