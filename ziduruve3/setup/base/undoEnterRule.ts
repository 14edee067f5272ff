import { Extension } from '@tiptap/core'
import { type EditorState, TextSelection } from '@tiptap/pm/state'

/** The typing rule that the last key set off, and that key. */
export function lastRule(state: EditorState): { from: number; text: string } | undefined {
  const rules = state.plugins.filter(({ spec }) => spec.isInputRules)
  return rules.map((plugin) => plugin.getState(state)).find(Boolean)
}

/**
 * Backspace right after a typing rule takes the rule back and puts the typed character in. Where
 * that was Enter, the core would leave a line feed in the text.
 */
export const undoEnterRule = Extension.create({
  name: 'undoEnterRule',

  addKeyboardShortcuts: () => ({
    Backspace: ({ editor }) =>
      editor.commands.command(({ state, tr, commands }) => {
        const applied = lastRule(state)
        if (applied?.text !== '\n' || !commands.undoInputRule()) return false
        tr.delete(applied.from, applied.from + 1)
        tr.setSelection(TextSelection.create(tr.doc, applied.from))
        return true
      }),
  }),
})
