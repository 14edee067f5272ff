// The columns and rules of a table, and their form in a column specification.
import { closingDelimiter, withoutComments } from './sourceText'

/** No rule, a single one or a double one. */
export type BorderLevel = 0 | 1 | 2
export type ColumnAlign = 'left' | 'center' | 'right'

export interface ColumnSpec {
  borderLeft: BorderLevel
  textAlign?: ColumnAlign
  verticalAlign?: 'top'
  width?: string
  /** A type from a package or the preamble, such as X, with its arguments. */
  source?: string
  /** What is printed between it and the column before, such as the point of `r@{.}l`. */
  sourceBetween?: string
  /** Its `>{}` and `<{}`. */
  sourceBefore?: string
  sourceAfter?: string
  /** Only on the last column. */
  borderRight?: BorderLevel
}

export interface RowBorder {
  borderTop: BorderLevel
  /** What stands above the row in the source, if it is more than the level tells. */
  sourceTop?: string
  /** Only on the last row. */
  borderBottom?: BorderLevel
  sourceBottom?: string
}

/** A column, or as text a rule or what `@`, `!`, `>` and `<` add to the cells. */
type Token = string | Omit<ColumnSpec, 'borderLeft'>

const ALIGNMENTS: Record<string, ColumnAlign> = { l: 'left', c: 'center', r: 'right' }
const MOST_COLUMNS = 500

export const DEFAULT_TABULAR_SPEC = 'c|c|c'
export const DEFAULT_TABULAR_COLUMNS = parseColumnSpec(DEFAULT_TABULAR_SPEC)

export function borderLevel(count: number): BorderLevel {
  return Math.min(count, 2) as BorderLevel
}

function scan(spec: string): Token[] {
  const tokens: Token[] = []
  let position = 0

  function group(): string {
    while (/\s/.test(spec.charAt(position))) position++
    if (spec[position] !== '{') throw new Error('Missing open bracket {')
    const start = position + 1
    position = closingDelimiter(spec, position) + 1
    if (position === 0) throw new Error('Missing close bracket }')
    return spec.slice(start, position - 1)
  }

  function foreignType(start: number): string {
    if (spec[position] === '[') position = spec.indexOf(']', position) + 1 || spec.length
    while (spec[position] === '{') group()
    return spec.slice(start, position)
  }

  while (position < spec.length) {
    const character = spec.charAt(position++)
    if (character === '|') tokens.push('|')
    else if ('lcr'.includes(character)) tokens.push({ textAlign: ALIGNMENTS[character] })
    else if ('pmb'.includes(character)) {
      tokens.push({ verticalAlign: 'top', width: group() || '0pt' })
    } else if ('@!<>'.includes(character)) tokens.push(`${character}{${group()}}`)
    else if (character === '*') {
      const [count, repeated] = [Number(group()), scan(group())]
      if (count * Math.max(repeated.length, 1) > MOST_COLUMNS) throw new Error('Too many columns')
      for (let round = 0; round < count; round++) tokens.push(...repeated)
    } else if (/[a-z]/i.test(character)) {
      tokens.push({ verticalAlign: 'top', source: foreignType(position - 1) })
    }
  }
  return tokens
}

/** A specification that cannot be read gives the default columns. */
export function parseColumnSpec(spec: string): ColumnSpec[] {
  let tokens: Token[]
  try {
    tokens = scan(withoutComments(spec))
  } catch {
    tokens = scan(DEFAULT_TABULAR_SPEC)
  }

  const columns: ColumnSpec[] = []
  let rules = 0
  let [between, before] = ['', '']
  for (const token of tokens) {
    const last = columns.at(-1)
    if (typeof token !== 'string') {
      // At the table's edge it only sets the space, which would be wrong behind another column.
      const sourceBetween = last && between ? between : undefined
      const sourceBefore = before || undefined
      columns.push({ borderLeft: borderLevel(rules), ...token, sourceBetween, sourceBefore })
      rules = 0
      between = before = ''
    } else if (token === '|') rules++
    else if (token.startsWith('>')) before += token
    else if (!token.startsWith('<')) between += token
    else if (last) last.sourceAfter = (last.sourceAfter ?? '') + token
  }
  const last = columns.at(-1)
  if (last && rules > 0) last.borderRight = borderLevel(rules)
  return columns
}

const PLAIN_WORDS = /^(?! )(?:[^\\{}$]|\\[^a-z]|\$[^$]+\$)+(?<! )$/i
const NUMBER = /^(?=.*\d)[\d\s.,()+\-<>=~±x*/ed]+$/i

/** The S columns of siunitx take words for a number and print none of them, unless they stand in braces. */
export function needsBraces(source: string, column?: ColumnSpec): boolean {
  return /^S(?:\[|$)/.test(column?.source ?? '') && PLAIN_WORDS.test(source) && !NUMBER.test(source)
}

function columnType({ source, verticalAlign, width, textAlign }: ColumnSpec): string {
  return source ?? (verticalAlign ? `p{${width}}` : (textAlign ?? 'left').charAt(0))
}

export function formatColumnSpec(columns: ColumnSpec[]): string {
  const rules = (level = 0) => '|'.repeat(level === 1 || level === 2 ? level : 0)
  const written = columns.map((column, index) => {
    const { sourceBetween = '', sourceBefore = '', sourceAfter = '' } = column
    const left = rules(column.borderLeft) + (index > 0 ? sourceBetween : '') + sourceBefore
    return left + columnType(column) + sourceAfter + rules(column.borderRight)
  })
  return written.join('')
}

/** The last level and source are those below the table. */
export function rowBordersFromLevels(
  levels: BorderLevel[],
  sources: (string | undefined)[] = [],
): RowBorder[] {
  const rows = levels.slice(0, -1)
  return rows.map((borderTop, index) => {
    const row = { borderTop, sourceTop: sources[index] }
    if (index < rows.length - 1) return row
    return { ...row, borderBottom: levels.at(-1), sourceBottom: sources[rows.length] }
  })
}

export function newTableColumns(count: number): ColumnSpec[] {
  return parseColumnSpec(`${'|l'.repeat(count)}|`)
}

export function newTableRows(count: number): RowBorder[] {
  return rowBordersFromLevels(Array<BorderLevel>(count + 1).fill(1))
}

/** The records in a table's `columns` or `rows` attribute; none when it holds no JSON list. */
export function readRecords<Entry extends ColumnSpec | RowBorder>(json: unknown): Entry[] {
  try {
    const asText = (name: string, value: unknown) =>
      name.startsWith('source') ? String(value) : value
    const list: unknown = JSON.parse(String(json), asText)
    return Array.isArray(list) ? list.map((entry) => ({ ...entry })) : []
  } catch {
    return []
  }
}
