/*
 * Builds everything that belongs to the room and returns it as one flat object. Totems, wallet,
 * room, motion and the tap sound form a common state that most later modules receive. Preferences
 * come next, because care, photos, arranging and the editor work through them, and the editor
 * comes last since it joins the other editing modules.
 */
import { useCare } from '../care/useCare'
import type { Scope } from '../core/scope'
import type { Drive } from '../core/useDrive'
import { useSound } from '../core/useSound'
import { useCelebration } from '../gems/useCelebration'
import { usePurchase } from '../gems/usePurchase'
import { useRewards } from '../gems/useRewards'
import { useWallet } from '../gems/useWallet'
import { usePreferences, type BookChoice, type MascotChoice } from '../preferences/usePreferences'
import { useRoom } from '../room/useRoom'
import { useRoomMotion } from '../room/useRoomMotion'
import { useArranging } from '../roomEditor/useArranging'
import { useCategories } from '../roomEditor/useCategories'
import { usePhotoTotems } from '../roomEditor/usePhotoTotems'
import { usePlacing } from '../roomEditor/usePlacing'
import { useRoomEditor } from '../roomEditor/useRoomEditor'
import { useTotems } from '../totems/useTotems'

interface Dependencies {
  scope: Scope
  drive: Drive
  mascots: MascotChoice
  books: BookChoice
  /**
   * The object is handed on whole, because taking settled out here would freeze its value at build
   * time.
   */
  greeting: { settled: boolean }
  /**
   * A getter, as the element belongs to the stage layout, which is built after the furnishing.
   */
  preview: () => HTMLElement | undefined
}

/** The room's half of the page: totems, gems, care, the editor and the saved preferences. */
export function createFurnishing(dependencies: Dependencies) {
  const { scope, drive, mascots, books, greeting, preview } = dependencies
  const totems = useTotems()
  const wallet = useWallet()
  const room = useRoom(totems)
  const motion = useRoomMotion(room)
  const tapSound = useSound('/companion/sounds/totem-tap.ogg')
  // Spread into several modules below, so they all work on the same instances rather than on
  // copies of their own.
  const state = { totems, wallet, room, motion, tapSound }

  const preferences = usePreferences({ ...state, scope, drive, mascots, books })
  // Must exist before rewards and care, which both receive it.
  const celebration = useCelebration({ ...state, scope, drive, greeting })
  const rewards = useRewards(scope, wallet, celebration)
  const care = useCare({ ...state, scope, drive, preferences, celebration })

  const categories = useCategories(totems, wallet)
  // One purchase module serves both placing and the returned object, so they see the same state.
  const purchase = usePurchase(scope, wallet)
  const photoTotems = usePhotoTotems(scope, room, preferences)
  const arranging = useArranging(room, preferences)
  // Needs purchase, photoTotems and arranging, which is why it follows them.
  const placing = usePlacing({ ...state, purchase, photoTotems, arranging, preview })
  const editor = useRoomEditor({ room, categories, preferences, arranging, placing })
  const editing = { categories, purchase, photoTotems, arranging, placing, editor }

  return { ...state, preferences, celebration, rewards, care, ...editing }
}
