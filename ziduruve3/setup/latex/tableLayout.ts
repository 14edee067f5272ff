// How the column and row records change with their table.
import {
  boundariesOf,
  fittedBoundaries,
  rowBorders,
  ruledAnew,
  withoutRow,
  withRow,
} from '../../formats/latex/rowBoundaries'
import { type BorderLevel, type ColumnSpec, newTableColumns } from '../../formats/latex/tabular'
import { newTableRows, type RowBorder } from '../../formats/latex/tabular'

/**
 * What the commands need to know of one direction of a table. The functions return new arrays or
 * records and leave the given ones as they are.
 */
export interface Axis<Entry> {
  attribute: 'columns' | 'rows'
  countAttribute: 'colNum' | 'rowNum'
  /** A pasted table has no records, and pasted cells add rows and columns without any. */
  fitted(entries: Entry[], count: number): Entry[]
  /**
   * `isBefore` matters to rows only; columns are placed by their index alone.
   */
  withEntry(entries: Entry[], index: number, isBefore: boolean): Entry[]
  withoutEntry(entries: Entry[], index: number): Entry[]
  withBorder(entry: Entry, side: keyof Entry, level: BorderLevel): Entry
}

/** Only the last column carries the table's far rule, so it passes from one to the other. */
function withColumn(columns: ColumnSpec[], index: number): ColumnSpec[] {
  const fresh: ColumnSpec = { borderLeft: 1, textAlign: 'left' }
  if (index < columns.length) return columns.toSpliced(index, 0, fresh)
  const { borderRight = 0, ...last } = columns.at(-1)!
  // The old far rule becomes the left border of the new last column. Appending to a last column
  // with left 1 and right 2 leaves it with left 1 and adds one with left 2 and right 1.
  return [...columns.slice(0, -1), last, { ...fresh, borderLeft: borderRight, borderRight: 1 }]
}

function withoutColumn(columns: ColumnSpec[], index: number): ColumnSpec[] {
  const rest = columns.toSpliced(index, 1)
  const last = rest.at(-1)
  if (index < rest.length || !last) return rest
  // The reverse of appending: the rule between the last two columns becomes the far rule. If the
  // removed column had a left border of 2, the new last one gets a right border of 2.
  return rest.with(-1, { ...last, borderRight: columns[index]?.borderLeft ?? 0 })
}

export const COLUMNS: Axis<ColumnSpec> = {
  attribute: 'columns',
  countAttribute: 'colNum',
  // Surplus or lacking columns are taken to be at the end, so the records of the first ones keep
  // their places.
  fitted(columns, count) {
    if (columns.length === 0) return newTableColumns(count)
    let result = columns
    while (result.length < count) result = withColumn(result, result.length)
    while (result.length > count) result = withoutColumn(result, result.length - 1)
    return result
  },
  withEntry: withColumn,
  withoutEntry: withoutColumn,
  withBorder: (column, side, level) => ({ ...column, [side]: level }),
}

export const ROWS: Axis<RowBorder> = {
  attribute: 'rows',
  countAttribute: 'rowNum',
  fitted: (rows, count) =>
    rows.length === 0 ? newTableRows(count) : rowBorders(fittedBoundaries(rows, count)),
  withEntry: (rows, index, isBefore) => rowBorders(withRow(boundariesOf(rows), index, isBefore)),
  withoutEntry: (rows, index) => rowBorders(withoutRow(boundariesOf(rows), index)),
  withBorder(row, side, level) {
    // The source kept for a border must follow its level, so both are written together.
    const source = side === 'borderTop' ? 'sourceTop' : 'sourceBottom'
    return { ...row, [side]: level, [source]: ruledAnew(row[source], level) }
  },
}
