import type { Element } from 'hast'
import { withoutRowSpans } from '../../html/repair/tableGrid'
import { attribute } from '../../html/tree'
import { fittedBoundaries, formatBoundary } from '../rowBoundaries'
import { type ColumnSpec, DEFAULT_TABULAR_SPEC, formatColumnSpec } from '../tabular'
import { parseColumnSpec, readRecords } from '../tabular'
import { childElements } from './environment'
import { formatLine, formatOption } from './inlines'
import type { Preamble } from './preamble'

const rowsOf = (table: Element) => withoutRowSpans(childElements(childElements(table)[0]))
const columnsOf = (cell: Element) => Math.max(parseInt(attribute(cell, 'colSpan'), 10) || 1, 1)

function formatTableCell(cell: Element, preamble: Preamble): string[] {
  const [paragraph] = childElements(cell)
  const text = paragraph ? formatLine(paragraph, preamble) : ''
  const width = columnsOf(cell)
  const spec = attribute(cell, 'dataMulticolumn')
  if (spec) return [`\\multicolumn{${width}}{${spec}}{${text}}`]
  return [text, ...Array<string>(width - 1).fill('')]
}

/** A row that may have been padded in error keeps the cells of its source, and those in use. */
function withoutPadding(row: Element, sources: string[]): string[] {
  const given = Number(attribute(row, 'dataCells')) || sources.length
  return sources.slice(0, Math.max(given, sources.findLastIndex(Boolean) + 1))
}

function formatTableRow(row: Element, preamble: Preamble): string {
  const padded = childElements(row).flatMap((cell) => formatTableCell(cell, preamble))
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
  const boundaries = fittedBoundaries(readRecords(attribute(table, 'rows')), rows.length)
  const [above = '', ...below] = boundaries.map(formatBoundary)
  const lines = rows.map((row, index) => {
    const spacing = formatOption(row)
    const isOpen = index === rows.length - 1 && !spacing && !below[index]?.trim()
    return `${formatTableRow(row, preamble)}${isOpen ? '' : `\\\\${spacing}`}${below[index]}`
  })
  const name = attribute(table, 'name') || 'tabular'
  const args = `${attribute(table, 'attribute')}{${columnSpecOf(table, rows)}}`
  return `\\begin{${name}}${args}${above}${lines.join('')}\\end{${name}}`
}

/** The alignment in force around a table is recorded on the paragraphs of its cells. */
export function tableStyle(table: Element): string {
  const paragraphs = rowsOf(table).flatMap(childElements).flatMap(childElements)
  return paragraphs.map((paragraph) => attribute(paragraph, 'style')).find(Boolean) ?? ''
}
