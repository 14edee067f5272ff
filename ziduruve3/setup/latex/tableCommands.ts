/*
 * Adds the editor commands that insert a LaTeX table and change its columns, rows, alignments and
 * borders. A table node carries JSON records beside its cells, one per column and one per row, and
 * both must stay in step. For that, changeAtCaret reads the fitted records, alters them, runs the
 * library's cell command and stores the outcome in the same transaction. The border commands take
 * a document position and an index instead of the caret. What differs between columns and rows
 * lies in the Axis passed in.
 */
import { type Command, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { findTable, isInTable, selectedRect, TableMap } from '@tiptap/pm/tables'
import { withColumnsMoved } from '../../formats/latex/rowBoundaries'
import { type BorderLevel, type ColumnAlign, type ColumnSpec } from '../../formats/latex/tabular'
import { formatColumnSpec, newTableColumns, newTableRows } from '../../formats/latex/tabular'
import { readRecords, type RowBorder } from '../../formats/latex/tabular'
import { removeTable } from '../shared/removeElement'
import { type Axis, COLUMNS, ROWS } from './tableLayout'

type Entry = ColumnSpec | RowBorder
/**
 * `index` counts columns or rows within the table, while `position` is a place in the document
 * from which the table is found.
 */
type BorderCommand<Result> = (level: BorderLevel, index: number, position: number) => Result

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    latexTable: {
      insertLatexTable(options?: { row?: number; col?: number; name?: string }): ReturnType
      addLatexColumnBefore(): ReturnType
      addLatexColumnAfter(): ReturnType
      deleteLatexColumn(): ReturnType
      addLatexRowBefore(): ReturnType
      addLatexRowAfter(): ReturnType
      deleteLatexRow(): ReturnType
      toggleColumnTextAlign(align: ColumnAlign): ReturnType
      toggleColumnBorderLeft: BorderCommand<ReturnType>
      toggleColumnBorderRight: BorderCommand<ReturnType>
      toggleRowBorderTop: BorderCommand<ReturnType>
      toggleRowBorderBottom: BorderCommand<ReturnType>
    }
  }
}

export function entriesOf<E extends Entry>(axis: Axis<E>, table: Node): E[] {
  const { width, height } = TableMap.get(table)
  // The stored records may be fewer or more than the table has columns, so callers get them
  // fitted: two records in a table four columns wide come back as four.
  const stored = readRecords<E>(table.attrs[axis.attribute])
  return axis.fitted(stored, axis.attribute === 'columns' ? width : height)
}

/** The source's own column specification holds until the columns change. */
function store<E extends Entry>(tr: Transaction, position: number, axis: Axis<E>, entries: E[]) {
  // `position` is that of the table node itself. Setting attributes moves nothing, so it stays
  // valid from one step to the next.
  tr.setNodeAttribute(position, axis.attribute, JSON.stringify(entries))
  tr.setNodeAttribute(position, axis.countAttribute, String(entries.length))
  if (axis.attribute === 'columns') tr.setNodeAttribute(position, 'dirty', 'true')
}

/**
 * Changes the records together with the cells. `from` and `to` are the columns or rows that
 * the selected cells cover.
 */
function changeAtCaret<E extends Entry>(
  axis: Axis<E>,
  change: (entries: E[], from: number, to: number) => E[],
  cells?: `add${'Column' | 'Row'}${'Before' | 'After'}` | `delete${'Column' | 'Row'}`,
): Command {
  return (props) => {
    const { state, tr, commands, dispatch } = props
    if (!isInTable(state)) return false
    // A dry run ends here: being in a table is enough for the command to count as possible.
    if (!dispatch) return true
    const { table, tableStart, left, right, top, bottom } = selectedRect(state)
    const [from, to] = axis.attribute === 'columns' ? [left, right] : [top, bottom]
    const given = entriesOf(axis, table)
    const entries = change(given, from, to)
    // The library's own delete commands refuse to take every column or row, so a change that
    // leaves no record removes the whole table.
    if (entries.length === 0) return removeTable(props)
    // This works on the same transaction, inside the table, so the table still starts at
    // `tableStart - 1` afterwards. `table` remains the node from before the change.
    if (cells) commands[cells]()
    store(tr, tableStart - 1, axis, entries)
    if (axis.attribute === 'columns') {
      // With columns 1 and 2 selected, `from` is 1 and `to` is 3. Adding after gives index 3 and a
      // count of 1, deleting gives index 1 and a count of -2, and a new alignment moves nothing,
      // with a count of 0.
      const index = cells?.endsWith('After') ? to : from
      const rows = readRecords<RowBorder>(table.attrs.rows)
      const moved = withColumnsMoved(rows, index, entries.length - given.length)
      tr.setNodeAttribute(tableStart - 1, 'rows', JSON.stringify(moved))
    }
    return true
  }
}

function add<E extends Entry>(axis: Axis<E>, kind: 'Column' | 'Row', side: 'Before' | 'After') {
  const change = (entries: E[], from: number, to: number) =>
    side === 'Before' ? axis.withEntry(entries, from, true) : axis.withEntry(entries, to, false)
  return () => changeAtCaret(axis, change, `add${kind}${side}`)
}

function remove<E extends Entry>(axis: Axis<E>, kind: 'Column' | 'Row') {
  // Goes from the last selected entry to the first, so the indexes still to come hold. For `from`
  // 1 and `to` 3 it takes out entry 2, then entry 1.
  function change(entries: E[], from: number, to: number): E[] {
    return from < to ? change(axis.withoutEntry(entries, to - 1), from, to - 1) : entries
  }
  return () => changeAtCaret(axis, change, `delete${kind}`)
}

function toggleBorder<E extends Entry>(axis: Axis<E>, side: keyof E): BorderCommand<Command> {
  return (level, index, position) =>
    ({ tr, dispatch }) => {
      const table = findTable(tr.doc.resolve(position))
      const entries = table ? entriesOf(axis, table.node) : []
      const entry = entries[index]
      // An index beyond the records has no entry, and is refused like a level other than 0, 1 or
      // 2.
      if (!dispatch || !table || !entry || ![0, 1, 2].includes(level)) return false
      tr.setSelection(Selection.near(tr.doc.resolve(table.start)))
      // Asking for the level that is already there clears the border: 1 on 1 gives 0, while 2 on 1
      // gives 2.
      const toggled = axis.withBorder(entry, side, entry[side] === level ? 0 : level)
      store(tr, table.pos, axis, entries.with(index, toggled))
      return true
    }
}

function withAlignmentToggled(column: ColumnSpec, align: ColumnAlign): ColumnSpec {
  // Choosing the present alignment again falls back to left. The keys set to undefined vanish when
  // the record is stored, since JSON leaves them out.
  const textAlign = column.textAlign === align ? 'left' : align
  return { ...column, textAlign, verticalAlign: undefined, width: undefined, source: undefined }
}

export const tableCommands = Extension.create({
  name: 'tableCommands',

  addCommands: () => ({
    insertLatexTable:
      ({ row = 3, col = 3, name = 'tabular' } = {}) =>
      ({ state, chain }) => {
        if (isInTable(state)) return false
        const columns = newTableColumns(col)
        const attributes = {
          name,
          // These two do not compile without a width.
          attribute: /^tabular[xy]$/.test(name) ? '{\\linewidth}' : null,
          colNum: String(col),
          columns: JSON.stringify(columns),
          rowNum: String(row),
          rows: JSON.stringify(newTableRows(row)),
          'data-column-attribute': formatColumnSpec(columns),
        }
        // The insertion leaves the caret in the new table, which is how `updateAttributes` finds
        // it. The records must therefore come second.
        return chain()
          .insertTable({ rows: row, cols: col, withHeaderRow: false })
          .updateAttributes('table', attributes)
          .run()
      },
    addLatexColumnBefore: add(COLUMNS, 'Column', 'Before'),
    addLatexColumnAfter: add(COLUMNS, 'Column', 'After'),
    deleteLatexColumn: remove(COLUMNS, 'Column'),
    addLatexRowBefore: add(ROWS, 'Row', 'Before'),
    addLatexRowAfter: add(ROWS, 'Row', 'After'),
    deleteLatexRow: remove(ROWS, 'Row'),
    // `at` is the first selected column, and only that one changes, however many are selected.
    toggleColumnTextAlign: (align) =>
      changeAtCaret(COLUMNS, (columns, at) =>
        columns.map((column, index) =>
          index === at ? withAlignmentToggled(column, align) : column,
        ),
      ),
    toggleColumnBorderLeft: toggleBorder(COLUMNS, 'borderLeft'),
    toggleColumnBorderRight: toggleBorder(COLUMNS, 'borderRight'),
    toggleRowBorderTop: toggleBorder(ROWS, 'borderTop'),
    toggleRowBorderBottom: toggleBorder(ROWS, 'borderBottom'),
  }),
})
