import { useEventListener } from '@vueuse/core'

/** What a click can act on. One beside a menu or a dialog closes it. */
const ACTING = 'a, button, input, textarea, select, label, summary, [tabindex], .v-overlay__scrim'

/** By then whoever clicks on and on has seen what came. */
const SEEN_AFTER_MS = 1000

/** Slower than most double clicks. A habit does not wait to see its button, and its next words need the text. */
const MEANT_AFTER_MS = 300
const HABITUAL = '[data-habitual]'

/** What took the last click that was meant, in the window or in one of its frames, and when. */
let first: WeakRef<Element> | undefined
let actedAt = 0
let isStray = false

/**
 * Whoever double-clicks where one click is enough means both for what was there first, and not for what
 * has come under the pointer since: another button, a menu, a dialog, a text that has opened, or the next
 * thing to delete.
 */
export function useSecondClick(target: Parameters<typeof useEventListener>[0]): void {
  function check(event: Event): void {
    const { type, detail, target, view } = event as MouseEvent & { target: Element; view: Window }
    if (type === 'mousedown') {
      const pressed = target.closest(ACTING) ?? target.ownerDocument.body
      const pressedAt = view.performance.timeOrigin + event.timeStamp
      const pause = pressed.matches(HABITUAL) ? MEANT_AFTER_MS : SEEN_AFTER_MS
      const isMeant = detail < 2 || pressedAt - actedAt > pause
      if (isMeant) first = new WeakRef(pressed)
      isStray = pressed !== first?.deref()
      if (!isStray) actedAt = pressedAt
      // Its button had the focus already, and may have passed it on to what it opens.
      if (detail > 1 && pressed.matches('button')) event.preventDefault()
    }
    // Keys and scripts click without a count.
    if (!isStray || detail < 2) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  useEventListener(target, ['mousedown', 'click'], check, { capture: true })
}
