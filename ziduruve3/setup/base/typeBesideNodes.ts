import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'

function endOfSelectedNode(selection: Selection): ResolvedPos | null {
  if (selection instanceof NodeSelection) return selection.$to
  if (!(selection instanceof CellSelection)) return null
  const isWholeTable = selection.isColSelection() && selection.isRowSelection()
  return isWholeTable ? selection.$headCell.doc.resolve(selection.$headCell.after(-1)) : null
}

/** Puts the caret behind a selected node, which would be replaced by what comes. */
export function leaveNode(tr: Transaction): Transaction {
  const end = endOfSelectedNode(tr.selection)
  if (!end) return tr
  const line = end.parent.contentMatchAt(end.index()).defaultType
  // The next one of its kind would be selected in its place.
  if (Selection.near(end) instanceof NodeSelection && line) tr.insert(end.pos, line.create())
  return tr.setSelection(Selection.near(tr.doc.resolve(end.pos)))
}

function moveBehindNode({ state, dispatch }: EditorView): false {
  const tr = leaveNode(state.tr)
  if (tr.selectionSet) dispatch(tr)
  return false
}

/** What is written over some cells stands in the first of them. The core would write it into the last. */
export function makeRoomForText(view: EditorView): false {
  const { selection, tr } = view.state
  if (selection instanceof CellSelection && !endOfSelectedNode(view.state.selection)) {
    const first = Math.min(...selection.ranges.map(({ $from }) => $from.pos))
    tr.deleteSelection()
    view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(first))))
  }
  return moveBehindNode(view)
}

const DELETES = ['Backspace', 'Delete']

/** Selects the formula or listing beside the caret's line. The core would delete it at once, which it does to a rule. */
function selectBeside({ state, dispatch }: EditorView, key: string): boolean {
  const { $from, empty } = state.selection
  const isBackward = key === 'Backspace'
  const { content, isTextblock } = $from.parent
  const edge = isBackward ? 0 : content.size
  if (!empty || !isTextblock || !content.size || $from.parentOffset !== edge) return false
  const $edge = state.doc.resolve(isBackward ? $from.before() : $from.after())
  const node = isBackward ? $edge.nodeBefore : $edge.nodeAfter
  if (!node?.isAtom || !Object.values(node.attrs).some(Boolean)) return false
  const place = isBackward ? $edge.pos - node.nodeSize : $edge.pos
  dispatch(state.tr.setSelection(NodeSelection.create(state.doc, place)).scrollIntoView())
  return true
}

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
      // The core would choose the next one of its kind, and what was cut would come back behind that.
      appendTransaction([change], before, { selection, doc, tr }) {
        const { selection: deleted } = before
        const isNextChosen =
          change?.docChanged &&
          deleted instanceof NodeSelection &&
          selection instanceof NodeSelection &&
          deleted.from === selection.from &&
          before.tr.deleteSelection().doc.eq(doc)
        return isNextChosen ? tr.setSelection(Selection.near(doc.resolve(deleted.from), -1)) : null
      },
      props: {
        handleKeyDown(view, { key, repeat }) {
          const { selection } = view.state
          // The core would begin the line above a picture.
          if (key === 'Enter' && selection instanceof NodeSelection && selection.node.isInline)
            return moveBehindNode(view)
          if (!DELETES.includes(key)) return false
          return (
            selectBeside(view, key) || (repeat && endOfSelectedNode(view.state.selection) !== null)
          )
        },
        handleKeyPress: makeRoomForText,
        // Cells that are pasted over a table are meant to replace it.
        handlePaste: (view, _event, { content }) =>
          !content.firstChild?.type.spec.tableRole && moveBehindNode(view),
      },
    }),
  ],
})
