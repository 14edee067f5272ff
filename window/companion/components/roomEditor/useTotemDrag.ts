/*
 * Turns pointer and key events on the focused totem into new positions in the room. A press
 * records where the drag began, later moves are measured from that record, and the release saves.
 * Arrow keys take the same path through `moveBy`, but start from the element's current box and
 * save at each step.
 */
import { useCompanion } from '../../page/useCompanion'
import { hasLeft } from '../../room/canvasScroll'
import type { DrawnTotem } from '../../room/roomRecords'
import { draggedPosition } from '../../roomEditor/placement'

const KEY_STEP = 8
const KEY_MOVES: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-KEY_STEP, 0],
  ArrowRight: [KEY_STEP, 0],
  ArrowUp: [0, -KEY_STEP],
  ArrowDown: [0, KEY_STEP],
}

/** Moves the focused totem with the pointer or the arrow keys. A press on any other is left to pan the preview. */
export function useTotemDrag(world: () => HTMLElement | null) {
  const { totems, room, arranging, tapSound } = useCompanion()
  // The box is the one at the press, so each move is an offset from the start and no rounding adds
  // up along the way.
  let drag: { item: DrawnTotem; press: PointerEvent; box: DOMRect; moved: boolean } | undefined

  function startTotemDrag(item: DrawnTotem, press: PointerEvent) {
    const element = press.currentTarget
    if (press.button !== 0 || !(element instanceof HTMLElement)) return
    void tapSound.play()
    if (item.id !== arranging.focusedId) return
    press.stopPropagation()
    // With the pointer captured, moves and the release still reach the element after the pointer
    // has left it.
    element.setPointerCapture(press.pointerId)
    drag = { item, press, box: element.getBoundingClientRect(), moved: false }
  }

  function moveBy(item: DrawnTotem, box: DOMRect, x: number, y: number) {
    const bounds = world()?.getBoundingClientRect()
    if (!bounds) return
    // In screen coordinates: a box at left 100, pressed at x 130 and dragged to x 150, is wanted
    // at left 120.
    const wanted = new DOMRect(box.left + x, box.top + y, box.width, box.height)
    room.move(item.id, draggedPosition(item, wanted, bounds, totems.sectionCount))
  }

  function dragTotem(event: PointerEvent) {
    // Once `moved` is set the drag goes on, even when the pointer returns to where it was pressed.
    if (!drag || !(drag.moved || hasLeft(drag.press, event))) return
    const { item, press, box } = drag
    drag.moved = true
    moveBy(item, box, event.clientX - press.clientX, event.clientY - press.clientY)
  }

  function moveByKey(item: DrawnTotem, event: KeyboardEvent) {
    const step = KEY_MOVES[event.key]
    const element = event.currentTarget
    if (!step || item.id !== arranging.focusedId || !(element instanceof HTMLElement)) return
    event.preventDefault()
    moveBy(item, element.getBoundingClientRect(), ...step)
    arranging.save()
  }

  function endTotemDrag() {
    // A plain press changes no position, so there is nothing to save.
    if (drag?.moved) arranging.save()
    drag = undefined
  }

  return { startTotemDrag, dragTotem, endTotemDrag, moveByKey }
}
