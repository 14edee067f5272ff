import type { Element } from 'hast'
import { withoutRowSpans } from '../../html/repair/tableGrid'
import { attribute } from '../../html/tree'
import { type ColumnSpec, DEFAULT_TABULAR_SPEC, formatColumnSpec } from '../tabular'
import { parseColumnSpec, readRecords, type RowBorder } from '../tabular'
import { childElements, environment } from './environment'
import { formatLine, formatOption } from './inlines'
import type { Preamble } from './preamble'

const MULTICOLUMN = /(\\multicolumn\s*\{)\s*\d+\s*(?=\})/
const FULL_RULE = /\\(?:hline|hdashline|(?:top|mid|bottom)rule|addlinespace)\b(?:\[[^\]]*\])?/
const RULE_WITH_GROUPS =
  /\\(?:(?:c|hh|cdash|Xh)line|(?:cmid|special)rule|noalign)\s*(?:\[[^\]]*\])?(?:\(\w*\))?(?:\{(?:[^{}]|\{[^{}]*\})*\})+/
/** Rules that the editor does not model stand at the start of a cell. */
const LEADING_RULES = new RegExp(`^(?:(?:${FULL_RULE.source}|${RULE_WITH_GROUPS.source})\\s*)+`)

const rules = (level?: number) => Array<string>(level === 2 ? 2 : +(level === 1)).fill('\\hline')
const rowsOf = (table: Element) => withoutRowSpans(childElements(childElements(table)[0]))
const columnsOf = (cell: Element) => Math.max(parseInt(attribute(cell, 'colSpan'), 10) || 1, 1)

/** The count of a `\multicolumn` follows its cell as columns come and go. */
function formatTableCell(cell: Element, preamble: Preamble): string[] {
  const [paragraph] = childElements(cell)
  const text = paragraph ? formatLine(paragraph, preamble) : ''
  const width = columnsOf(cell)
  if (MULTICOLUMN.test(text)) return [text.replace(MULTICOLUMN, (_, head) => `${head}${width}`)]
  return [text, ...Array<string>(width - 1).fill('')]
}

/** A row that may have been padded in error keeps the cells of its source, and those in use. */
function withoutPadding(row: Element, sources: string[]): string[] {
  const given = Number(attribute(row, 'dataCells')) || sources.length
  return sources.slice(0, Math.max(given, sources.findLastIndex(Boolean) + 1))
}

function formatTableRow(row: Element, border: RowBorder, isLast: boolean, preamble: Preamble) {
  const padded = childElements(row).flatMap((cell) => formatTableCell(cell, preamble))
  const sources = withoutPadding(row, padded)
  // TeX takes a rule only at the start of a row, also when a new column has moved its cell.
  const ownRules = sources.flatMap((source) => LEADING_RULES.exec(source)?.[0].trimEnd() ?? [])
  const cells = sources.map((source) => source.replace(LEADING_RULES, ''))
  const above = [...rules(border.borderTop), ...ownRules]
  const below = rules(border.borderBottom)
  if (isLast && ownRules.length > 0 && !cells.join('')) return [...above, ...below]

  const spacing = formatOption(row)
  const end = !isLast || spacing || below.length > 0 ? `\\\\${spacing}` : ''
  return [...above, cells.join(' & ') + end, ...below]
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
  const borders = readRecords<RowBorder>(attribute(table, 'rows'))
  const rows = rowsOf(table)
  const lines = rows.flatMap((row, index) =>
    formatTableRow(row, borders[index] ?? { borderTop: 1 }, index === rows.length - 1, preamble),
  )
  const args = `${attribute(table, 'attribute')}{${columnSpecOf(table, rows)}}`
  return environment(attribute(table, 'name') || 'tabular', args, lines.join('\n'))
}

/** The alignment in force around a table is recorded on the paragraphs of its cells. */
export function tableStyle(table: Element): string {
  const paragraphs = rowsOf(table).flatMap(childElements).flatMap(childElements)
  return paragraphs.map((paragraph) => attribute(paragraph, 'style')).find(Boolean) ?? ''
}
