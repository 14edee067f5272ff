import type { Element } from 'hast'
import { element } from '../../html/tree'
import { isBlank, isCommand, type NodeOf, sourceOf, type SyntaxNode } from '../syntaxTree'
import { withoutOuterBlanks } from '../syntaxTree'
import { readBoundary, rowBorders } from '../rowBoundaries'
import { type ColumnSpec, DEFAULT_TABULAR_COLUMNS, DEFAULT_TABULAR_SPEC } from '../tabular'
import { needsBraces, parseColumnSpec } from '../tabular'
import { convertInline } from './inlines'
import { paragraph, type Scope } from './scope'

interface Row {
  cells: SyntaxNode[][]
  /** Its `\rowcolor`. */
  color?: string
  /** The optional argument of the `\\` that ends it. */
  spacing?: string
}

const isEmpty = ({ cells }: Row) => cells.length === 1 && cells[0]?.length === 0

function readRows({ rules, content }: NodeOf<'environment'>) {
  const rows: Row[] = []
  const boundaries = [readBoundary(rules)]
  let row: Row = { cells: [[]] }
  for (const node of content) {
    if (node.kind === 'alignmentTab') row.cells.push([])
    else if (node.kind === 'linebreak' && node.name.startsWith('\\')) {
      rows.push({ ...row, spacing: node.option || undefined })
      boundaries.push(readBoundary(node.rules))
      row = { cells: [[]] }
    } else if (isEmpty(row) && isCommand(node, 'rowcolor')) row.color = node.source
    else if (!isEmpty(row) || !isBlank(node)) row.cells.at(-1)?.push(node)
  }
  if (!isEmpty(row)) {
    rows.push(row)
    boundaries.push({ level: 0 })
  }
  return { rows, boundaries }
}

/** TeX takes a `\multicolumn` only at the start of a cell, so it is a property of that. */
function readCell(cell: SyntaxNode[]) {
  const nodes = withoutOuterBlanks(cell)
  const [first] = nodes
  if (!first || !isCommand(first, 'multicolumn')) return { width: 1, nodes }
  const [count, spec, content] = first.groups
  return {
    width: /^\s*[1-9]\d*\s*$/.test(count?.inner ?? '') ? Number(count?.inner) : Infinity,
    multicolumn: spec?.inner,
    nodes: withoutOuterBlanks([...(content?.content ?? []), ...nodes.slice(1)]),
  }
}

/** The writer sets the braces again. */
function withoutBraces(nodes: SyntaxNode[], column?: ColumnSpec): SyntaxNode[] {
  const [first, ...others] = nodes
  const isWords = first?.kind === 'group' && needsBraces(first.source.slice(1, -1), column)
  return isWords && others.length === 0 ? first.content : nodes
}

/** Undefined when the row is wider than the table. */
function convertRow({ cells, color, spacing }: Row, columns: ColumnSpec[], scope: Scope) {
  const converted: Element[] = []
  let column = 0
  while (column < columns.length || converted.length < cells.length) {
    const { width, multicolumn, nodes } = readCell(cells[converted.length] ?? [])
    const [type = columns[column]] = multicolumn ? parseColumnSpec(multicolumn) : []
    const singleLine = !type?.verticalAlign
    const cellScope = { ...scope, singleLine, keepsAlignmentCommands: true }
    const content = paragraph(convertInline(withoutBraces(nodes, type), cellScope), scope)
    const colSpan = width > 1 ? width : undefined
    converted.push(element('td', { colSpan, dataMulticolumn: multicolumn }, [content]))
    column += width
  }
  if (column > columns.length) return undefined

  // A command that we do not know may span the columns that seem to be missing, and a letter that
  // we take for a column may be a rule.
  const isDoubtful =
    cells.flat().some(({ kind }) => kind === 'raw') || columns.some(({ source }) => source)
  const dataCells = isDoubtful && converted.length > cells.length ? cells.length : undefined
  return element('tr', { attribute: spacing, dataColor: color, dataCells }, converted)
}

/** Rows far shorter than the table is wide would fill the memory with empty cells. */
const MOST_MISSING = 1000

/** Undefined when the cells do not fit the columns as we read them. */
export function convertTabular(table: NodeOf<'environment'>, scope: Scope): Element[] | undefined {
  const { name, args } = table
  // The first group of `tabularx` and `tabulary` is their width.
  const spec = args.filter(({ optional }) => !optional)[name === 'tabular' ? 0 : 1]
  const specIndex = spec ? args.indexOf(spec) : args.length
  const columns = spec ? parseColumnSpec(spec.inner) : DEFAULT_TABULAR_COLUMNS

  const { rows, boundaries } = readRows(table)
  if (rows.length === 0) return table.rules.trim() ? undefined : []
  const cells = rows.reduce((sum, row) => sum + row.cells.length, 0)
  if (rows.length * columns.length > MOST_MISSING + 4 * cells) return undefined
  const converted = rows.flatMap((row) => convertRow(row, columns, scope) ?? [])
  if (converted.length < rows.length) return undefined

  const properties = {
    name,
    attribute: sourceOf(args.slice(0, specIndex)),
    rowNum: rows.length,
    rows: JSON.stringify(rowBorders(boundaries)),
    colNum: columns.length,
    columns: JSON.stringify(columns),
    dataColumnAttribute: spec?.inner ?? DEFAULT_TABULAR_SPEC,
  }
  return [element('table', properties, [element('tbody', {}, converted)])]
}
