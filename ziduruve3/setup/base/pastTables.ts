import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import { cellAround, CellSelection, inSameTable, nextCell } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { beginsRightToLeft } from '../../formats/textDirection'

type Side = 'up' | 'down' | 'left' | 'right'
type Box = ReturnType<EditorView['coordsAtPos']>

export function tableAround($pos: ResolvedPos): { from: number; to: number } | undefined {
  for (let depth = 1; depth <= $pos.depth; depth++) {
    const { tableRole } = $pos.node(depth).type.spec
    if (tableRole === 'table') return { from: $pos.before(depth), to: $pos.after(depth) }
  }
}

/** Whether the next step leads out of the paragraph. */
export function isAtEdge(
  view: EditorView,
  $head: ResolvedPos,
  side: Side,
  direction: number,
): boolean {
  const edge = direction < 0 ? $head.start() : $head.end()
  if (side === 'left' || side === 'right') return $head.pos === edge
  const [own, last] = [$head.pos, edge].map((position) => view.coordsAtPos(position)) as [Box, Box]
  return direction < 0 ? own.top < last.bottom : own.bottom > last.top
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
  const outside = doc.resolve(direction < 0 ? $head.before() : $head.after())
  const next = Selection.findFrom(outside, direction)?.$head ?? $head
  const table = tableAround($head) ?? tableAround(next)
  if (!table || ($anchor.pos > table.from && $anchor.pos < table.to)) return false
  if (!isAtEdge(view, $head, side, direction)) return false
  const end = doc.resolve(direction < 0 ? table.from : table.to)
  // Where the document begins or ends with the table, so does the selection.
  const beyond = Selection.findFrom(end, direction, true) ?? Selection.near(end, -direction)
  view.dispatch(tr.setSelection(TextSelection.between($anchor, beyond.$head)).scrollIntoView())
  return true
}

/** Words from one cell into another, as Ctrl+Shift+Down selects them, would take the rows' ends with them. */
function selectWholeCells({ selection, tr }: EditorState) {
  if (!(selection instanceof TextSelection)) return
  const [anchor, head] = [cellAround(selection.$anchor), cellAround(selection.$head)]
  if (!anchor || !head || anchor.pos === head.pos || !inSameTable(anchor, head)) return
  return tr.setSelection(new CellSelection(anchor, head))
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

  addProseMirrorPlugins: () => [
    new Plugin({ appendTransaction: (_changes, _before, state) => selectWholeCells(state) }),
  ],
})
