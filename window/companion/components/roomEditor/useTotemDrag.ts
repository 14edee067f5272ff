import { useCompanion } from '../../page/useCompanion'
import { hasLeft } from '../../room/canvasScroll'
import type { DrawnTotem } from '../../room/roomRecords'
import { draggedPosition } from '../../roomEditor/placement'

/** Moves the focused totem with the pointer. A press on any other is left to pan the preview. */
export function useTotemDrag(world: () => HTMLElement | null) {
  const { totems, room, arranging, tapSound } = useCompanion()
  let drag: { item: DrawnTotem; press: PointerEvent; box: DOMRect; moved: boolean } | undefined

  function startTotemDrag(item: DrawnTotem, press: PointerEvent) {
    const element = press.currentTarget
    if (press.button !== 0 || !(element instanceof HTMLElement)) return
    void tapSound.play()
    if (item.id !== arranging.focusedId) return
    press.stopPropagation()
    element.setPointerCapture(press.pointerId)
    drag = { item, press, box: element.getBoundingClientRect(), moved: false }
  }

  function dragTotem(event: PointerEvent) {
    const bounds = drag && world()?.getBoundingClientRect()
    if (!drag || !bounds || !(drag.moved || hasLeft(drag.press, event))) return
    const { item, press, box } = drag
    drag.moved = true
    const left = box.left + event.clientX - press.clientX
    const top = box.top + event.clientY - press.clientY
    const wanted = new DOMRect(left, top, box.width, box.height)
    room.move(item.id, draggedPosition(item, wanted, bounds, totems.sectionCount))
  }

  function endTotemDrag() {
    if (drag?.moved) arranging.save()
    drag = undefined
  }

  return { startTotemDrag, dragTotem, endTotemDrag }
}
