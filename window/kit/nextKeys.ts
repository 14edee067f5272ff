/** The row of a cited entry is one as well. */
const BUTTON = 'button, .v-list-item'

/** A press on a button beside a text leaves the next keys to the text: their first blank would press it again. */
export function leaveKeysTo(text: { focus(): void } | null, press: MouseEvent): void {
  if (!(press.target as Element).closest(BUTTON)) return
  press.preventDefault()
  text?.focus()
}

/** Typed, pasted or deleted in no field. A blank presses what has the focus, but not the link to this page. */
export const isWord = ({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  (key.length === 1 || key === 'Backspace') &&
  (key !== ' ' || (target as Element).matches('[aria-current="page"]')) &&
  !altKey &&
  (!(ctrlKey || metaKey) || key.toLowerCase() === 'v') &&
  !(target as Element).matches(':read-write')
