import { useEventListener } from '@vueuse/core'

/** By then whoever presses has seen where the focus went. */
export const SEEN_AFTER_MS = 2000
/** Slower than a key that bounces, or a hand that presses twice to be sure. */
export const TWICE_WITHIN_MS = 500
/** What the browser or the kit presses by these keys. */
const PRESSED = 'a, button, .v-list-item, .v-chip'

/**
 * What Enter or the space bar pressed last, and when, or when it last moved the focus. Any other key, a
 * click or a typed word ends that.
 */
let pressed: EventTarget | null = null
let pressedAt = 0

/**
 * Whoever is not sure that a press was taken presses again, and by then a text may have the focus. There
 * each further press is dropped, if it `harms`, but only for a while: one that comes later is meant.
 * What a key repeats while it is held is never meant for what has the focus by then, nor for a button, which
 * may already stop what it has started. It goes on only in a text.
 */
export function useSecondPress(
  target: Parameters<typeof useEventListener>[0],
  meantAfter: (second: KeyboardEvent, first: EventTarget) => number,
): void {
  // On a slow computer a form or a text takes the focus long after the press.
  function follow(): void {
    pressedAt = performance.now()
  }

  function isStray(press: KeyboardEvent, now: number): boolean {
    const isElsewhere = pressed !== null && pressed !== press.target
    if (press.repeat) return isElsewhere || (press.target as Element).matches(PRESSED)
    return isElsewhere && now - pressedAt < meantAfter(press, pressed!)
  }

  function check(event: Event): void {
    const press = event as KeyboardEvent
    const isPress = event.type === 'keydown' && [' ', 'Enter'].includes(press.key)
    // An event's own time counts from the beginning of its frame.
    const now = performance.now()
    if (isPress && isStray(press, now)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else {
      pressed = isPress ? event.target : null
      pressedAt = now
    }
  }
  useEventListener(target, 'focusin', follow, { capture: true })
  useEventListener(target, ['keydown', 'pointerdown', 'input'], check, { capture: true })
}
