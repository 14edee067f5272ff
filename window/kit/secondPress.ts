import { useEventListener } from '@vueuse/core'

/** What Enter or the space bar pressed last. Any other key, a click or a typed word ends that. */
let pressed: EventTarget | null = null

/**
 * Whoever is not sure that a press was taken presses again, and by then a text may have the focus. There
 * the second press is dropped, and every other like it, if it `harms`.
 */
export function useSecondPress(
  target: Parameters<typeof useEventListener>[0],
  harms: (second: KeyboardEvent, first: EventTarget) => boolean,
): void {
  function check(event: Event): void {
    const isPress =
      event.type === 'keydown' && [' ', 'Enter'].includes((event as KeyboardEvent).key)
    if (isPress && pressed && pressed !== event.target && harms(event as KeyboardEvent, pressed)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else {
      pressed = isPress ? event.target : null
    }
  }
  useEventListener(target, ['keydown', 'pointerdown', 'input'], check, { capture: true })
}
