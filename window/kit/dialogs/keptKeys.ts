import { useEventListener } from '@vueuse/core'
import { firstField } from './firstField'

/** A field that holds what is typed until the dialog can take it. */
const PASSING = '[data-passing]'

/** Once the dialog has the focus, and its first field is there. */
function writeLater(words: string): void {
  const others = [...document.querySelectorAll('.v-dialog')]
  function write({ type, target }: Event): void {
    const dialog = (target as Element).closest('.v-dialog')
    const field = dialog && !others.includes(dialog) && firstField(dialog)
    if (field || type !== 'focusin') stop()
    if (!field || type !== 'focusin') return
    // A name that the form proposes is chosen by then, and goes.
    queueMicrotask(() => {
      if (document.activeElement === dialog.querySelector('.v-overlay__content')) field.focus()
      document.execCommand('insertText', false, words)
    })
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
    event.stopImmediatePropagation()
    // The paste itself follows.
    if ((ctrlKey || metaKey) && key.toLowerCase() === 'v') return
    event.preventDefault()
    if (isEnded || ctrlKey || altKey || metaKey) return
    if (key.length === 1) words = (words + key).trimStart()
    else if (key === 'Backspace') words = words.slice(0, -1)
    else isEnded = words !== '' && ['Tab', 'Enter'].includes(key)
  }

  function keepPasted(event: ClipboardEvent): void {
    if (event.target instanceof Element && event.target.matches(PASSING)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!isEnded) words = (words + event.clipboardData?.getData('text/plain')).trimStart()
  }

  const stops = [
    useEventListener('keydown', keep, { capture: true }),
    useEventListener('paste', keepPasted, { capture: true }),
  ]
  return loading.finally(() => {
    stops.forEach((stop) => stop())
    if (words) writeLater(words)
  })
}
