import { promiseTimeout, useEventListener } from '@vueuse/core'
import { computed, ref, shallowReactive } from 'vue'

const STOP = 'a[href], button, input, textarea, select, summary, iframe, [tabindex]'
const PRESSED = { Enter: 'a, button', ' ': 'button' }

/** What was pressed before the place was there that it is meant for. */
const waiting = shallowReactive<KeyboardEvent[]>([])
const pressing = ref(false)

export const isAnyWaiting = computed(() => waiting.length > 0 || pressing.value)

/**
 * Takes the key from where it was pressed. Shortcuts are for what is there now, and so is Escape, unless it follows
 * keys that wait.
 */
export function letWait(event: KeyboardEvent): void {
  const { key, isTrusted, isComposing, ctrlKey, altKey, metaKey } = event
  if (!isTrusted || isComposing || ctrlKey || altKey || metaKey) return
  if (key === 'Escape' && !isAnyWaiting.value) return
  event.preventDefault()
  event.stopImmediatePropagation()
  waiting.push(event)
}

export function dropWaiting(): void {
  waiting.length = 0
}

function goOn(isBackwards: boolean): void {
  const from = document.activeElement ?? document.body
  const side = isBackwards ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const stops = [...document.querySelectorAll<HTMLElement>(STOP)].filter(
    (stop) =>
      stop.tabIndex >= 0 &&
      from.compareDocumentPosition(stop) & side &&
      !stop.matches(':disabled, [inert] *') &&
      stop.checkVisibility({ visibilityProperty: true }),
  )
  stops.at(isBackwards ? -1 : 0)?.focus()
}

/** Does what the browser itself does only for its user. */
function press(event: KeyboardEvent): void {
  const { key, shiftKey } = event
  const target = document.activeElement ?? document.body
  if (!target.dispatchEvent(new KeyboardEvent('keydown', event))) return
  if (key === 'Tab') goOn(shiftKey)
  else if (key in PRESSED && target.matches(PRESSED[key as keyof typeof PRESSED]))
    (target as HTMLElement).click()
  else if (key.length === 1) document.execCommand('insertText', false, key)
}

/** In their order, each where the one before has led. */
export async function pressWaiting(): Promise<void> {
  if (pressing.value || waiting.length === 0) return
  pressing.value = true
  const stop = useEventListener('keydown', letWait, { capture: true })
  for (let event = waiting.shift(); event; event = waiting.shift()) {
    press(event)
    // What it opens takes the focus. Between two letters, their field could give way to another.
    const isWritten = event.key.length === 1 && document.activeElement?.matches(':read-write')
    if (!isWritten) await promiseTimeout(0)
  }
  stop()
  pressing.value = false
}
