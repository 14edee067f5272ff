import type { Editor } from '@tiptap/core'
import { useEventListener, useIntervalFn } from '@vueuse/core'
import type { Ref } from 'vue'

const FOLLOW_MS = 50

/**
 * The editor core selects by mouse itself, but only while the mouse moves over the text. So here a
 * selection follows into the margins, and past the edges of the page it takes the page along.
 */
export function useDragging(editor: Ref<Editor | undefined>) {
  let beganInText = false
  let pointer = { clientX: 0, clientY: 0 }

  const surface = () => editor.value?.view.dom
  const isPastEdge = () => pointer.clientY <= 0 || pointer.clientY >= window.innerHeight - 1

  function nearestInText() {
    const { left, right, top, bottom } = surface()?.getBoundingClientRect() ?? new DOMRect()
    const clientX = Math.min(Math.max(pointer.clientX, left + 1), right - 1)
    const clientY = Math.min(Math.max(pointer.clientY, top + 1), bottom - 1)
    return { clientX, clientY }
  }

  const follow = () =>
    document.dispatchEvent(new MouseEvent('mousemove', { ...nearestInText(), buttons: 1 }))
  const following = useIntervalFn(follow, FOLLOW_MS, { immediate: false })

  const isInText = ({ target }: Event) => Boolean(surface()?.contains(target as Node))
  const onWindow = { capture: true, passive: true }
  useEventListener(
    window,
    'pointerdown',
    (event) => (beganInText = event.pointerType !== 'touch' && isInText(event)),
    onWindow,
  )
  useEventListener(
    window,
    'pointermove',
    (event) => {
      pointer = event
      const isOutside = beganInText && event.buttons === 1 && (isPastEdge() || !isInText(event))
      if (isOutside !== following.isActive.value) following[isOutside ? 'resume' : 'pause']()
    },
    onWindow,
  )
  useEventListener(window, ['pointerup', 'pointercancel'], following.pause, onWindow)
  // A drag that ends beside the text counts as a click there, which would move the caret.
  function onClick(event: MouseEvent) {
    const isBeside = !isInText(event) && (event.target as Node).contains(surface() ?? null)
    if (beganInText && isBeside) event.stopPropagation()
  }
  useEventListener(window, 'click', onClick, onWindow)

  return { leadsPage: () => following.isActive.value && isPastEdge() }
}
