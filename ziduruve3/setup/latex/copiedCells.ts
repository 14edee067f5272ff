/*
 * Wraps copied table rows in a table node of their own, so that the rules and column settings of
 * the selected part travel with them. The selected rectangle yields the row borders and the
 * columns, which replace those of the whole table in a copy of its attributes.
 */
import { Extension } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { CellSelection, selectedRect, type TableRect } from '@tiptap/pm/tables'
import { boundariesOf, rowBorders, withColumnsMoved } from '../../formats/latex/rowBoundaries'
import { entriesOf } from './tableCommands'
import { COLUMNS, ROWS } from './tableLayout'

function rowsIn({ table, map, left, right, top, bottom }: TableRect) {
  // Rows have one boundary more than their number: rows 1 and 2, with top 1 and bottom 3, take the
  // boundaries 1, 2 and 3.
  const boundaries = boundariesOf(entriesOf(ROWS, table)).slice(top, bottom + 1)
  const withoutRight = withColumnsMoved(rowBorders(boundaries), right, right - map.width)
  return withColumnsMoved(withoutRight, 0, -left)
}

function columnsIn({ table, map, left, right }: TableRect) {
  // At full width the columns of the table hold as they are.
  if (right - left === map.width) return {}
  const columns = entriesOf(COLUMNS, table)
  // The rule right of the last copied column may be kept as the left border of its neighbour,
  // which is not copied.
  const borderRight = columns[right]?.borderLeft ?? columns.at(-1)?.borderRight
  const copied = columns.slice(left, right).with(-1, { ...columns[right - 1]!, borderRight })
  return { columns: JSON.stringify(copied), colNum: String(copied.length), dirty: 'true' }
}

/** Some cells of a table take their rules and columns along, as a whole table does. */
export const copiedCells = Extension.create({
  name: 'copiedCells',

  addProseMirrorPlugins() {
    const transformCopied = (slice: Slice, { state }: EditorView) => {
      const isPart = slice.content.firstChild?.type.spec.tableRole === 'row'
      if (!isPart || !(state.selection instanceof CellSelection)) return slice
      const rect = selectedRect(state)
      const rows = rowsIn(rect)
      const attributes = {
        ...rect.table.attrs,
        ...columnsIn(rect),
        rows: JSON.stringify(rows),
        rowNum: String(rows.length),
      }
      const table = rect.table.type.create(attributes, slice.content)
      return new Slice(Fragment.from(table), slice.openStart, slice.openEnd)
    }
    return [new Plugin({ props: { transformCopied } })]
  },
})
