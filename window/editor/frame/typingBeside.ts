import type { EditorFrame } from './useEditorFrame'

const OPENER = '[aria-haspopup]'

/**
 * Listeners for what lies around the text. A control that may be pressed again, such as Undo, keeps the
 * focus, and one that is removed leaves it to its list. Enter does so; words typed there are meant for
 * the text, and so is a blank, unless it is the first press of a button.
 */
export function typingBeside(frame: EditorFrame, isTaken = () => false) {
  let pressed = false

  function writeOn(event: KeyboardEvent): void {
    const { key, ctrlKey, altKey, metaKey } = event
    const target = event.target as Element
    const isPress = key === ' ' && !pressed && target.matches('button')
    if (key.length > 1 || isPress || ctrlKey || altKey || metaKey) return
    if (isTaken() || target.matches(OPENER)) return
    // A key stays in the document where it was pressed.
    event.preventDefault()
    frame.focus()
    frame.commands.value?.typeText(key)
  }

  return {
    focusin: () => void (pressed = false),
    click: () => void (pressed = true),
    keydown: writeOn,
  }
}
