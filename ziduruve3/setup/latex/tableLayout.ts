// How the column and row records change with their table. Only the last record carries the
// table's far rule, so it passes from one to the other.
import type { BorderLevel, ColumnSpec, RowBorder } from '../../formats/latex/tabular'

export interface Axis<Entry> {
  attribute: 'columns' | 'rows'
  countAttribute: 'colNum' | 'rowNum'
  near: keyof Entry
  far: keyof Entry
  fresh: Entry
}

export const COLUMNS: Axis<ColumnSpec> = {
  attribute: 'columns',
  countAttribute: 'colNum',
  near: 'borderLeft',
  far: 'borderRight',
  fresh: { borderLeft: 1, textAlign: 'left' },
}

export const ROWS: Axis<RowBorder> = {
  attribute: 'rows',
  countAttribute: 'rowNum',
  near: 'borderTop',
  far: 'borderBottom',
  fresh: { borderTop: 1 },
}

/** A pasted table has no records, and pasted cells add rows and columns without any. */
export function fitted<Entry>(axis: Axis<Entry>, entries: Entry[], count: number): Entry[] {
  let result = entries
  while (result.length < count) result = withEntry(axis, result, result.length)
  while (result.length > count) result = withoutEntry(axis, result, result.length - 1)
  return result
}

export function withEntry<Entry>(axis: Axis<Entry>, entries: Entry[], index: number): Entry[] {
  const { near, far, fresh } = axis
  if (index < entries.length) return entries.toSpliced(index, 0, fresh)
  const last = entries.at(-1)
  if (!last) return [{ ...fresh, [far]: 1 }]
  const added = { ...fresh, [near]: last[far] ?? 0, [far]: 1 }
  return [...entries.with(-1, { ...last, [far]: undefined }), added]
}

export function withoutEntry<Entry>(axis: Axis<Entry>, entries: Entry[], index: number): Entry[] {
  const rest = entries.toSpliced(index, 1)
  const last = rest.at(-1)
  if (index < rest.length || !last) return rest
  return rest.with(-1, { ...last, [axis.far]: entries[index]?.[axis.near] ?? 0 })
}

export function withBorderToggled<Entry>(entry: Entry, side: keyof Entry, level: BorderLevel) {
  return { ...entry, [side]: entry[side] === level ? 0 : level }
}
