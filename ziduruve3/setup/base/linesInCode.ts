import { type Command, Extension } from '@tiptap/core'

const beginLine: Command = ({ state, tr }) => {
  if (!state.selection.$from.parent.type.spec.code) return false
  tr.insertText('\n').scrollIntoView()
  return true
}

/**
 * Shift+Enter begins a line of code, as Enter does: the library would take the next words out of the
 * code. Enter replaces what is selected, also where that ends below the code, which cannot be split.
 */
export const linesInCode = Extension.create({
  name: 'linesInCode',
  // Before the keys of a line break.
  priority: 200,

  addKeyboardShortcuts: () => ({
    'Shift-Enter': ({ editor }) => editor.commands.command(beginLine),
    Enter: ({ editor }) => !editor.state.selection.empty && editor.commands.command(beginLine),
  }),
})
