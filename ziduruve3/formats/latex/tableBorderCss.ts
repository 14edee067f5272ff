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

/** The style rules that draw the borders and alignments of the table with that `data-id`. */
export function tableBorderCss(columns: ColumnSpec[], rows: RowBorder[], id: string): string {
  const table = `table[data-id="${id}"]`
  const columnRules = columns.map((column, index) => {
    const right = column === columns.at(-1) ? `border-right:${line(column.borderRight)};` : ''
    const declarations = `border-left:${line(column.borderLeft)};${alignment(column)}${right}`
    return `${table}>tr>td:nth-child(${index + 1}){${declarations}}`
  })
  const rowRules = rows.map((row, index) => {
    const bottom = row === rows.at(-1) ? `border-bottom:${line(row.borderBottom)};` : ''
    return `${table}>tr:nth-child(${index + 1}){border-top:${line(row.borderTop)};${bottom}}`
  })
  return [...columnRules, ...rowRules].join('\n')
}
