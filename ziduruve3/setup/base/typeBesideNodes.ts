import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Plugin, Selection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'

function endOfSelectedNode({ selection }: EditorState): ResolvedPos | null {
  if (selection instanceof NodeSelection) return selection.$to
  if (!(selection instanceof CellSelection)) return null
  const isWholeTable = selection.isColSelection() && selection.isRowSelection()
  return isWholeTable ? selection.$headCell.doc.resolve(selection.$headCell.after(-1)) : null
}

export function leaveNode({ state, dispatch }: EditorView): false {
  const end = endOfSelectedNode(state)
  if (end) dispatch(state.tr.setSelection(Selection.near(end)))
  return false
}

const DELETES = ['Backspace', 'Delete']

/**
 * A picture, a table or a block of code is selected by a click, after a dialog and by Backspace
 * below it. Only a key that deletes may then remove it, and not the one that is still held since it
 * selected it: what is typed or pasted comes after it.
 */
export const typeBesideNodes = Extension.create({
  name: 'typeBesideNodes',
  // Before any rule or handler sees the text.
  priority: 1000,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown: ({ state }, { key, repeat }) =>
          repeat && DELETES.includes(key) && endOfSelectedNode(state) !== null,
        handleKeyPress: leaveNode,
        // Cells that are pasted over a table are meant to replace it.
        handlePaste: (view, _event, { content }) =>
          !content.firstChild?.type.spec.tableRole && leaveNode(view),
      },
    }),
  ],
})
