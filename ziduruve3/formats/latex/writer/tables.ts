import type { Element } from 'hast'
import { withoutRowSpans } from '../../html/repair/tableGrid'
import { attribute, element, isTag, rewriteElements, text } from '../../html/tree'
import { fittedBoundaries, formatBoundary } from '../rowBoundaries'
import { type ColumnSpec, DEFAULT_TABULAR_SPEC, formatColumnSpec } from '../tabular'
import { needsBraces, parseColumnSpec, readRecords, type RowBorder } from '../tabular'
import { childElements } from './environment'
import { formatLine, formatOption } from './inlines'
import type { Preamble } from './preamble'

const rowsOf = (table: Element) => withoutRowSpans(childElements(childElements(table)[0]))
const columnsOf = (cell: Element) => Math.max(parseInt(attribute(cell, 'colSpan'), 10) || 1, 1)

/** TeX breaks no line in an l, c or r column: the words would touch. Elsewhere, `\\` would end the row. */
function adaptBreaks(cell: Element, column?: ColumnSpec): void {
  rewriteElements(cell, (node) => {
    if (!isTag(node, 'br')) return
    if (!column?.verticalAlign) return element('span', {}, [text(' ')])
    if (attribute(node, 'name') !== 'linebreak') return element('br', { name: 'newline' })
  })
}

function formatTableCell(cell: Element, column: ColumnSpec | undefined, preamble: Preamble) {
  const spec = attribute(cell, 'dataMulticolumn')
  const type = spec ? parseColumnSpec(spec)[0] : column
  adaptBreaks(cell, type)
  const [paragraph] = childElements(cell)
  const line = paragraph ? formatLine(paragraph, preamble) : ''
  const content = needsBraces(line, type) ? `{${line}}` : line
  const width = columnsOf(cell)
  if (spec) return [`\\multicolumn{${width}}{${spec}}{${content}}`]
  return [content, ...Array<string>(width - 1).fill('')]
}

/** A row that may have been padded in error keeps the cells of its source, and those in use. */
function withoutPadding(row: Element, sources: string[]): string[] {
  const given = Number(attribute(row, 'dataCells')) || sources.length
  return sources.slice(0, Math.max(given, sources.findLastIndex(Boolean) + 1))
}

function formatTableRow(row: Element, columns: ColumnSpec[], preamble: Preamble): string {
  let next = 0
  const padded = childElements(row).flatMap((cell) => {
    const column = columns[next]
    next += columnsOf(cell)
    return formatTableCell(cell, column, preamble)
  })
  const cells = withoutPadding(row, padded).join(' & ')
  const color = attribute(row, 'dataColor')
  return color ? `${color} ${cells}` : cells
}

function storedColumnSpec(table: Element): string {
  const columns = readRecords<ColumnSpec>(attribute(table, 'columns'))
  if (attribute(table, 'dirty') === 'true' && columns.length > 0) return formatColumnSpec(columns)
  return attribute(table, 'dataColumnAttribute') || DEFAULT_TABULAR_SPEC
}

/** Pasted cells can widen a table, and TeX refuses a row that is longer than its column specification. */
function columnSpecOf(table: Element, rows: Element[]): string {
  const spec = storedColumnSpec(table)
  const widths = rows.map((row) =>
    childElements(row).reduce((width, cell) => width + columnsOf(cell), 0),
  )
  const width = widths.reduce((widest, next) => Math.max(widest, next), 0)
  const missing = Math.max(width - parseColumnSpec(spec).length, 0)
  return spec + (spec.endsWith('|') ? 'c|' : '|c').repeat(missing)
}

export function formatTable(table: Element, preamble: Preamble): string {
  const rows = rowsOf(table)
  const records = readRecords<RowBorder>(attribute(table, 'rows'))
  const between = fittedBoundaries(records, rows.length).map(formatBoundary)
  const spec = columnSpecOf(table, rows)
  const columns = parseColumnSpec(spec)
  const lines = rows.map((row, index) => {
    const [above = '', below = ''] = between.slice(index, index + 2)
    const cells = formatTableRow(row, columns, preamble)
    // In front of an `&` there is one blank, also after many a save.
    const line = /[ \t]$/.test(above) ? cells.replace(/^ /, '') : cells
    const spacing = formatOption(row)
    const isOpen = index === rows.length - 1 && !spacing && !below.trim()
    return `${line}${isOpen ? '' : `\\\\${spacing}`}${below}`
  })
  const args = `${attribute(table, 'attribute')}{${spec}}`
  const name = attribute(table, 'name') || 'tabular'
  return `\\begin{${name}}${args}${between[0]}${lines.join('')}\\end{${name}}`
}

/** The alignment in force around a table is recorded on the paragraphs of its cells. */
export function tableStyle(table: Element): string {
  const paragraphs = rowsOf(table).flatMap(childElements).flatMap(childElements)
  return paragraphs.map((paragraph) => attribute(paragraph, 'style')).find(Boolean) ?? ''
}
