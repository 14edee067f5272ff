import type { EditorFrame } from './useEditorFrame'

/** A menu's own field, or the one that holds what is typed before the text is there. */
const TAKES_WORDS = '[aria-expanded="true"], :read-write'
/** What a menu of pictures holds. Nothing is pressed on it. */
export const CHOOSER = '.v-menu [role="group"]'
/** The editor's menus without a field. */
export const FIELDLESS = `${CHOOSER}, .v-menu .commandList`

/**
 * A listener for what lies around the text. A control keeps the focus when it was reached by Tab or may be pressed
 * again, such as Undo, and one that is removed leaves it to its list. Words typed there are meant for the text. A blank
 * presses a button, and on a list it begins words, unless it is pressed once more after it has removed something.
 */
export function typingBeside(
  frame: EditorFrame,
  isTaken: () => boolean,
  writeEarly: (words: string) => void,
) {
  /** Whether it was the space bar that pressed the last button. */
  let spaced = false

  return function writeOn(event: KeyboardEvent): void {
    const { key, ctrlKey, altKey, metaKey } = event
    const target = event.target as Element
    if (target.matches('button')) spaced = key === ' '
    const isPress = key === ' ' && spaced && !target.matches(CHOOSER)
    if (key.length > 1 || isPress || ctrlKey || altKey || metaKey) return
    if (isTaken() || target.matches(TAKES_WORDS)) return
    // A key stays in the document where it was pressed.
    event.preventDefault()
    if (!frame.loaded.value) return writeEarly(key)
    frame.focus()
    // The letter may have been meant to find a line of the menu, and must replace nothing.
    if (target.closest(FIELDLESS)) frame.commands.value?.endSelection()
    frame.commands.value?.typeText(key)
  }
}
