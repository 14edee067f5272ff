import type { Editor } from '@tiptap/core'
import { useEventListener, useIntervalFn } from '@vueuse/core'
import type { Ref } from 'vue'

const FOLLOW_MS = 50

/** A click is seldom quite still. */
const DRAG_STARTS_PX = 8

/**
 * The editor core selects by mouse itself, but only while the mouse moves over the text. So here a
 * selection begins in the margins, too, and follows into them. Past the edges of the page it takes the page along.
 */
export function useDragging(editor: Ref<Editor | undefined>) {
  let beganInText = false
  let pressedBeside: MouseEvent | undefined
  let pointer = { clientX: 0, clientY: 0 }

  const surface = () => editor.value?.view.dom
  const isPastEdge = () => pointer.clientY <= 0 || pointer.clientY >= window.innerHeight - 1

  function nearestInText(point: { clientX: number; clientY: number }) {
    const { left, right, top, bottom } = surface()?.getBoundingClientRect() ?? new DOMRect()
    const clientX = Math.min(Math.max(point.clientX, left + 1), right - 1)
    const clientY = Math.min(Math.max(point.clientY, top + 1), bottom - 1)
    return { clientX, clientY }
  }

  const follow = () =>
    document.dispatchEvent(new MouseEvent('mousemove', { ...nearestInText(pointer), buttons: 1 }))
  const following = useIntervalFn(follow, FOLLOW_MS, { immediate: false })

  const isInText = ({ target }: Event) => Boolean(surface()?.contains(target as Node))
  const isBesideText = (event: Event) =>
    !isInText(event) && (event.target as Node).contains(surface() ?? null)
  const onWindow = { capture: true, passive: true }
  useEventListener(
    window,
    'pointerdown',
    (event) => {
      const isMouse = event.pointerType !== 'touch'
      beganInText = isMouse && isInText(event)
      const isBeside = isMouse && editor.value?.isEditable && isBesideText(event)
      pressedBeside = isBeside ? event : undefined
    },
    onWindow,
  )
  // The browser would select from the margin past the core.
  useEventListener(
    window,
    'selectstart',
    (event) => pressedBeside && isBesideText(event) && event.preventDefault(),
    { capture: true },
  )

  /** The core takes the press for one on the nearest line. */
  function beginBeside({ clientX, clientY, buttons }: MouseEvent) {
    if (!pressedBeside || buttons !== 1) return
    const way = Math.hypot(clientX - pressedBeside.clientX, clientY - pressedBeside.clientY)
    if (way < DRAG_STARTS_PX) return
    const press = { bubbles: true, cancelable: true, buttons: 1, ...nearestInText(pressedBeside) }
    surface()?.dispatchEvent(new MouseEvent('mousedown', press))
    pressedBeside = undefined
    beganInText = true
  }
  useEventListener(
    window,
    'pointermove',
    (event) => {
      pointer = event
      beginBeside(event)
      const isOutside = beganInText && event.buttons === 1 && (isPastEdge() || !isInText(event))
      if (isOutside !== following.isActive.value) following[isOutside ? 'resume' : 'pause']()
    },
    onWindow,
  )
  useEventListener(window, ['pointerup', 'pointercancel'], following.pause, onWindow)
  // A drag that ends beside the text counts as a click there, which would move the caret.
  function onClick(event: MouseEvent) {
    if (beganInText && isBesideText(event)) event.stopPropagation()
  }
  useEventListener(window, 'click', onClick, onWindow)

  /** Words that are dropped beside the text go to the nearest line, as the caret does. Files are the host's. */
  function dropBeside(event: DragEvent) {
    const { dataTransfer, ctrlKey, altKey } = event
    const isFile = dataTransfer?.types.includes('Files') && !editor.value?.view.dragging
    if (!editor.value?.isEditable || isFile || !isBesideText(event)) return
    event.preventDefault()
    // The host refuses what is dropped where no text is.
    event.stopPropagation()
    if (event.type !== 'drop') return
    const keys = { bubbles: true, cancelable: true, dataTransfer, ctrlKey, altKey }
    surface()?.dispatchEvent(new DragEvent('drop', { ...keys, ...nearestInText(event) }))
  }
  useEventListener(window, ['dragover', 'drop'], dropBeside, { capture: true })

  return { leadsPage: () => following.isActive.value && isPastEdge() }
}
