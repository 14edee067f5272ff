import type { Point } from '../../window'

/** Events do not cross frames, so each frame reports to the top page. */
export interface FrameObserver {
  onPointer(point: Point): void
  onFocusChange(): void
  onDocument(document: Document): void
  /** True when the event was meant for the desktop layer and the page must not see it. */
  onInput(event: Event): boolean
}

const INPUT_EVENTS = ['keydown', 'pointerdown', 'mousedown', 'mouseup', 'click', 'wheel']

function inTopPage({ clientX, clientY }: MouseEvent): Point {
  const point = { x: clientX, y: clientY }
  let frame = window.frameElement
  while (frame) {
    const { left, top } = frame.getBoundingClientRect()
    point.x += left
    point.y += top
    frame = frame.ownerDocument.defaultView?.frameElement ?? null
  }
  return point
}

/** Keys that the browser answers with a surface of its own, which the host could not close in time. */
function opensBrowserSurface({ key, shiftKey, ctrlKey, metaKey, target }: KeyboardEvent): boolean {
  // The task manager, which could end the window.
  if (shiftKey && key === 'Escape') return true
  // Help, the find bar, and a question about caret browsing: all take what is being written.
  if (/^F[137]$/.test(key)) return true
  const isWriting = target instanceof HTMLElement && target.isContentEditable
  return isWriting && (ctrlKey || metaKey) && key.toLowerCase() === 'g'
}

export function watchFrame(observer: FrameObserver): void {
  const trackPointer = (event: MouseEvent) => observer.onPointer(inTopPage(event))
  addEventListener('mousemove', trackPointer, true)
  addEventListener('contextmenu', trackPointer, true)
  addEventListener('focus', observer.onFocusChange)
  addEventListener('blur', observer.onFocusChange)
  addEventListener('DOMContentLoaded', () => observer.onDocument(document))

  // With Shift the browser's own menu shows: only it knows the spelling suggestions.
  addEventListener('contextmenu', (event) => {
    if (!event.shiftKey) event.preventDefault()
  })

  addEventListener('keydown', (event) => opensBrowserSurface(event) && event.preventDefault(), true)

  for (const type of INPUT_EVENTS) {
    const intercept = (event: Event) => {
      if (!observer.onInput(event)) return
      event.stopImmediatePropagation()
      // Cancelling `pointerdown` would hide the `mousedown` whose cancelling keeps the selection.
      if (type !== 'wheel' && type !== 'pointerdown') event.preventDefault()
    }
    addEventListener(type, intercept, { capture: true, passive: type === 'wheel' })
  }
}
