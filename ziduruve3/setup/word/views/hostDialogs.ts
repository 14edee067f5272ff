import type { NodeViewProps } from '@tiptap/core'
import type { WordFrameCommands } from '@shared/frames/word'

/** The dialogs are the host's: a view only asks for one. */
export function wordCommands(): WordFrameCommands | undefined {
  return window.commands as WordFrameCommands | undefined
}

/** The dialog's outcome is applied to the selection, so the node must be in it. */
export function selectAfterClick({ editor, getPos }: NodeViewProps): void {
  // A button's press moves no focus, and the next key belongs to the node. Later, it would be the dialog's.
  editor.view.focus()
  setTimeout(() => {
    const position = getPos()
    if (position !== undefined) editor.commands.setNodeSelection(position)
  })
}
