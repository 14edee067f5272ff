import { type Command, Extension } from '@tiptap/core'
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'

interface AppliedRule {
  transform: Transaction
  from: number
  text: string
}

/** The typing rule that the last key set off, and that key. */
export function lastRule(state: EditorState): AppliedRule | undefined {
  const rules = state.plugins.filter(({ spec }) => spec.isInputRules)
  return rules.map((plugin) => plugin.getState(state)).find(Boolean)
}

/**
 * Takes the last typing rule back and puts the typed character in, with the caret behind it. The core would leave
 * the caret where the rule's element went, often in the next one, and of Enter a line feed.
 */
export const undoRule: Command = ({ state, tr, commands }) => {
  const applied = lastRule(state)
  if (!applied || !commands.undoInputRule()) return false
  const { from, text } = applied
  if (text === '\n') tr.delete(from, from + 1)
  tr.setSelection(TextSelection.create(tr.doc, text === '\n' ? from : from + text.length))
  return true
}

export const undoEnterRule = Extension.create({
  name: 'undoEnterRule',

  addKeyboardShortcuts: () => ({
    Backspace: ({ editor }) => editor.commands.command(undoRule),
  }),
})
