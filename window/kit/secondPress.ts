import { useEventListener } from '@vueuse/core'

/** By then whoever presses has seen where the focus is. */
const SEEN_AFTER_MS = 2000

/** What Enter or the space bar pressed last, and when. Any other key, a click or a typed word ends that. */
let pressed: EventTarget | null = null
let pressedAt = 0

/**
 * Whoever is not sure that a press was taken presses again, and by then a text may have the focus. There
 * each further press is dropped, if it `harms`, but only for a while: one that comes later is meant.
 */
export function useSecondPress(
  target: Parameters<typeof useEventListener>[0],
  harms: (second: KeyboardEvent, first: EventTarget) => boolean,
): void {
  function check(event: Event): void {
    const { key, repeat } = event as KeyboardEvent
    const isPress = event.type === 'keydown' && [' ', 'Enter'].includes(key)
    // An event's own time counts from the beginning of its frame.
    const now = performance.now()
    const isSoon = repeat || now - pressedAt < SEEN_AFTER_MS
    const isSecond = isPress && isSoon && pressed !== null && pressed !== event.target
    if (isSecond && harms(event as KeyboardEvent, pressed!)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else {
      pressed = isPress ? event.target : null
      pressedAt = now
    }
  }
  useEventListener(target, ['keydown', 'pointerdown', 'input'], check, { capture: true })
}
