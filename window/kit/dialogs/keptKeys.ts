import { useEventListener } from '@vueuse/core'

/** A field that holds what is typed until the dialog can take it. */
const PASSING = '[data-passing]'
const FIELD = '.v-dialog :read-write'

/** Once the dialog's first field has the focus. A name that it proposes is chosen by then, and goes. */
function writeLater(words: string): void {
  function write({ type, target }: Event): void {
    const isField = type === 'focusin' && (target as Element).matches(FIELD)
    if (isField) queueMicrotask(() => document.execCommand('insertText', false, words))
    // The dialog as a whole may have the focus before its field is there.
    if (isField || type !== 'focusin') stop()
  }
  const stop = useEventListener(document, ['focusin', 'keydown', 'pointerdown'], write, true)
}

/**
 * What is pressed while a dialog loads is meant for it, and would act on what lies behind. Words are written into
 * its first field, up to the Tab or Enter that ends them there.
 */
export async function keepKeysFor<Loaded>(loading: Promise<Loaded>): Promise<Loaded> {
  let words = ''
  let isEnded = false

  function keep(event: KeyboardEvent): void {
    const { key, target, ctrlKey, altKey, metaKey } = event
    if (target instanceof Element && target.matches(PASSING)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (isEnded || ctrlKey || altKey || metaKey) return
    if (key.length === 1) words = (words + key).trimStart()
    else if (key === 'Backspace') words = words.slice(0, -1)
    else isEnded = words !== '' && ['Tab', 'Enter'].includes(key)
  }

  const stop = useEventListener('keydown', keep, { capture: true })
  return loading.finally(() => {
    stop()
    if (words) writeLater(words)
  })
}
