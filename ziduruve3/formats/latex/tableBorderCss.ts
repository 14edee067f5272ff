import { partialRules } from './rowBoundaries'
import type { ColumnSpec, RowBorder } from './tabular'

const GUIDE_LINE = '2px dotted rgba(var(--text-color), 0.4)'

function line(level?: number): string {
  if (level === 2) return 'double'
  return level === 1 ? '1px solid' : GUIDE_LINE
}

/** The records may come from pasted HTML: only known values reach the style sheet. */
function alignment({ textAlign, verticalAlign }: ColumnSpec): string {
  const known = ['left', 'center', 'right'].find((value) => value === textAlign)
  if (known) return `text-align:${known};`
  return verticalAlign === 'top' ? 'vertical-align:top;' : ''
}

/** The rules for the cells of the rows that `row` selects, given how many columns each covers. */
function cellRules(row: string, columns: ColumnSpec[], spans: number[]): string[] {
  let next = 0
  return spans.flatMap((span, index) => {
    const column = columns[next]
    next += span
    if (!column) return []
    const right = next >= columns.length ? `border-right:${line(columns.at(-1)?.borderRight)};` : ''
    const declarations = `border-left:${line(column.borderLeft)};${alignment(column)}${right}`
    return `${row}>td:nth-child(${index + 1}){${declarations}}`
  })
}

/** The rules above some cells of a row, beside which the guide line goes on. */
function partialRuleCss(row: string, { sourceTop }: RowBorder, spans: number[]): string[] {
  const rules = partialRules(sourceTop)
  if (rules.length === 0) return []
  let column = 0
  const cells = spans.map((span, index) => {
    const [first, last] = [column + 1, (column += span)]
    const isRuled = rules.some(([from, to]) => from <= last && first <= to)
    return `${row}>td:nth-child(${index + 1}){border-top:${line(Number(isRuled))};}`
  })
  return [`${row}{border-top:none;}`, ...cells]
}

/**
 * The style rules that draw the borders and alignments of the table with that `data-id`.
 * `spans` holds the `colspan` of every cell, row by row.
 */
export function tableBorderCss(
  columns: ColumnSpec[],
  rows: RowBorder[],
  id: string,
  spans: number[][] = [],
): string {
  const table = `table[data-id="${id}"]`
  const singleCells = columns.map(() => 1)
  // Beside a wide cell, a cell's place in its row is no longer that of its column.
  const columnRules = spans.flat().some((span) => span > 1)
    ? spans.flatMap((cells, row) => cellRules(`${table}>tr:nth-child(${row + 1})`, columns, cells))
    : cellRules(`${table}>tr`, columns, singleCells)
  const rowRules = rows.flatMap((row, index) => {
    const selector = `${table}>tr:nth-child(${index + 1})`
    const bottom = row === rows.at(-1) ? `border-bottom:${line(row.borderBottom)};` : ''
    const partial = row.borderTop ? [] : partialRuleCss(selector, row, spans[index] ?? singleCells)
    return [`${selector}{border-top:${line(row.borderTop)};${bottom}}`, ...partial]
  })
  return [...columnRules, ...rowRules].join('\n')
}
