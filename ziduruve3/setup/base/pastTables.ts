import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection, nextCell } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { beginsRightToLeft } from '../../formats/textDirection'

type Side = 'up' | 'down' | 'left' | 'right'

function tableAround($pos: ResolvedPos): { from: number; to: number } | undefined {
  for (let depth = 1; depth <= $pos.depth; depth++) {
    const { tableRole } = $pos.node(depth).type.spec
    if (tableRole === 'table') return { from: $pos.before(depth), to: $pos.after(depth) }
  }
}

function extend(view: EditorView, side: Side): boolean {
  const { doc, selection, tr } = view.state
  const back = beginsRightToLeft(selection.$head.parent.textContent) ? 'right' : 'left'
  const direction = side === 'up' || side === back ? -1 : 1
  if (selection instanceof CellSelection) {
    const axis = side === 'up' || side === 'down' ? 'vert' : 'horiz'
    return !nextCell(selection.$headCell, axis, direction)
  }
  if (!(selection instanceof TextSelection)) return false

  const { $anchor, $head } = selection
  const caret = view.state.apply(tr.setSelection(TextSelection.create(doc, $head.pos)))
  if (!view.endOfTextblock(side, caret)) return false
  const beyond = (from: number) => Selection.findFrom(doc.resolve(from), direction)?.$head ?? $head
  const next = beyond(direction < 0 ? $head.before() : $head.after())
  const table = tableAround($head) ?? tableAround(next)
  if (!table || ($anchor.pos > table.from && $anchor.pos < table.to)) return false
  const head = beyond(direction < 0 ? table.from : table.to)
  view.dispatch(view.state.tr.setSelection(TextSelection.between($anchor, head)).scrollIntoView())
  return true
}

/**
 * A selection that is led into a table by key takes it in as a whole, and one of cells ends with the table.
 * The table's own keys would begin anew at one cell and drop the words before it.
 */
export const pastTables = Extension.create({
  name: 'pastTables',
  priority: 1000,

  addKeyboardShortcuts() {
    const by = (side: Side) => () => extend(this.editor.view, side)
    return {
      'Shift-ArrowUp': by('up'),
      'Shift-ArrowDown': by('down'),
      'Shift-ArrowLeft': by('left'),
      'Shift-ArrowRight': by('right'),
    }
  },
})
