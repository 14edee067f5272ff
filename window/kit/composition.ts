import { promiseTimeout, until, useEventListener } from '@vueuse/core'
import { ref, type MaybeRef } from 'vue'

/** What dead keys show before their letter comes, and the same mark above or below a letter. */
const MARKS = new Map([
  ['`', '\u0300'],
  ['´', '\u0301'],
  ['^', '\u0302'],
  ['~', '\u0303'],
  ['¯', '\u0304'],
  ['˘', '\u0306'],
  ['˙', '\u0307'],
  ['¨', '\u0308'],
  ['°', '\u030a'],
  ['˝', '\u030b'],
  ['ˇ', '\u030c'],
  ['¸', '\u0327'],
  ['˛', '\u0328'],
])

/** What a dead key or an input method is putting together. */
const begun = ref('')

function accented(accent: string, letter: string): string {
  const whole = `${letter}${MARKS.get(accent)}`.normalize('NFC')
  return whole.length === 1 ? whole : accent + letter.trim()
}

/**
 * The browser forgets a dead key that was pressed before it heard that the focus has moved, but the page does not.
 * The letter then comes alone, and what is put together next would stand where the accent was.
 */
function addAccent(event: InputEvent): void {
  const { inputType, data } = event
  const accent = begun.value
  if (inputType !== 'insertText' || !data || !MARKS.has(accent)) return
  event.preventDefault()
  const target = event.target as Element
  const { ownerDocument } = target
  ownerDocument.getSelection()!.modify('extend', 'backward', 'character')
  // Nothing else writes in a field and in an editor as the keyboard does.
  ownerDocument.execCommand('insertText', false, accented(accent, data))
  target.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
}

/** Follows what is put together in a page. */
export function useComposition(page: MaybeRef<Document | undefined>): void {
  const begin = ({ data }: CompositionEvent) => void (begun.value = data)
  const end = () => void (begun.value = '')
  const endByLetter = ({ inputType }: InputEvent) => inputType === 'insertText' && end()
  useEventListener(page, 'compositionupdate', begin, true)
  useEventListener(page, ['compositionend', 'blur'], end, true)
  useEventListener(page, 'beforeinput', addAccent, true)
  // It forgets words of an input method, too.
  useEventListener(page, 'input', endByLetter, true)
}

/** Before the focus is moved: what is only half put together would be written as it stands. */
export async function composed(): Promise<void> {
  // The keys that came while the page was busy are taken first.
  await promiseTimeout(0)
  await until(begun).toBe('')
}
