import type { Editor } from '@tiptap/core'

/** Words typed on a button beside the text, or on what holds it, are meant for the text. A blank presses a button. */
export function writeOn(editor: Editor | undefined, event: KeyboardEvent): void {
  const { key, target, currentTarget, ctrlKey, altKey, metaKey } = event
  const isPress = key === ' ' && target !== currentTarget
  if (key.length === 1 && !isPress && !ctrlKey && !altKey && !metaKey) editor?.view.focus()
}
