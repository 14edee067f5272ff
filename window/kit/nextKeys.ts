/** The row of a cited entry is one as well. */
const BUTTON = 'button, .v-list-item'

/** A press on a button beside a text leaves the next keys to the text: their first blank would press it again. */
export function leaveKeysTo(text: { focus(): void } | null, press: MouseEvent): void {
  if (!(press.target as Element).closest(BUTTON)) return
  press.preventDefault()
  text?.focus()
}

/** A press by key keeps the focus, for the next one. Words that are typed there are meant for the text. */
export function leaveWordsTo(text: { focus(): void } | null, event: KeyboardEvent): void {
  const { key, target, ctrlKey, altKey, metaKey } = event
  const isWord = key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey
  if (isWord && (target as Element).closest(BUTTON)) text?.focus()
}
