import { useEventListener } from '@vueuse/core'

/** What a click can act on. One beside a menu or a dialog closes it. */
const ACTING = 'a, button, input, textarea, select, label, summary, [tabindex], .v-overlay__scrim'

/** By then whoever clicks on and on has seen what came. */
const SEEN_AFTER_MS = 1000

/**
 * Whoever double-clicks where one click is enough means both for what was there first, and not for what
 * has come under the pointer since: another button, a menu, a dialog, or the next thing to delete.
 */
export function useSecondClick(): void {
  let first: WeakRef<Element> | undefined
  let actedAt = 0
  let isStray = false

  useEventListener(
    window,
    ['mousedown', 'click'],
    (event: MouseEvent) => {
      if (event.type === 'mousedown') {
        const pressed = (event.target as Element).closest(ACTING) ?? document.body
        const isMeant = event.detail < 2 || event.timeStamp - actedAt > SEEN_AFTER_MS
        if (isMeant) first = new WeakRef(pressed)
        isStray = pressed !== first?.deref()
        if (!isStray) actedAt = event.timeStamp
      }
      // Keys and scripts click without a count.
      if (!isStray || event.detail < 2) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
}
