// What stands between the rows of a table: one boundary above each row, and one below the last.
import { withoutComments } from './sourceText'
import { type BorderLevel, borderLevel, type RowBorder, rowBordersFromLevels } from './tabular'

export interface Boundary {
  level: BorderLevel
  /** With the blanks around it, unless it is the level's `\hline` on lines of their own. */
  source?: string
}

const FULL_RULE = /\\(?!c(?:line|midrule|dashline)|Xcline)[a-zA-Z]*(?:line|rule)(?![a-zA-Z@])/g
const OTHER_RULE = /\\(?![ch]line(?![a-zA-Z@]))[a-zA-Z]/

/** `source` is all between the `\\` of one row and the first cell of the next. */
export function readBoundary(source: string): Boundary {
  const level = borderLevel(withoutComments(source).match(FULL_RULE)?.length ?? 0)
  if (source === formatBoundary({ level })) return { level }
  // The cell may come to begin with a letter.
  return { level, source: /\s$/.test(source) ? source : `${source}\n` }
}

export function formatBoundary({ level, source }: Boundary): string {
  return source ?? `\n${'\\hline\n'.repeat(level)}`
}

function boundary(level?: BorderLevel, source?: string): Boundary {
  return { level: level === 1 || level === 2 ? level : 0, source: source || undefined }
}

export function boundariesOf(rows: RowBorder[]): Boundary[] {
  const last = rows.at(-1)
  return [
    ...rows.map(({ borderTop, sourceTop }) => boundary(borderTop, sourceTop)),
    boundary(last?.borderBottom, last?.sourceBottom),
  ]
}

export function rowBorders(boundaries: Boundary[]): RowBorder[] {
  return rowBordersFromLevels(
    boundaries.map(({ level }) => level),
    boundaries.map(({ source }) => source),
  )
}

/**
 * Rows of a grid are parted by a line. Where a table has other rules, these stay in their place, and
 * a new row stands on the same side of them as the one beside which it was added.
 */
export function withRow(boundaries: Boundary[], index: number, isAbove = false): Boundary[] {
  const isGrid = !boundaries.some(({ source = '' }) => OTHER_RULE.test(withoutComments(source)))
  if (!isGrid) return boundaries.toSpliced(isAbove ? index + 1 : index, 0, { level: 0 })
  const isLast = index === boundaries.length - 1
  return boundaries.toSpliced(isLast ? index + 1 : index, 0, { level: 1 })
}

const strength = ({ level, source }: Boundary) => level + (source?.trim() ? 0.5 : 0)
const commentsOf = (source = '') => source.match(/\n?[ \t]*%.*/g)?.join('') ?? ''

/** The source of a boundary whose rules someone has chosen anew. */
export function ruledAnew(source: string | undefined, level: BorderLevel): string | undefined {
  const comments = commentsOf(source)
  return comments ? comments + formatBoundary({ level }) : undefined
}

/** Of the rules around the row, the table's outer ones stay, or else the stronger ones. Every comment stays. */
export function withoutRow(boundaries: Boundary[], index: number): Boundary[] {
  const [above, below] = boundaries.slice(index, index + 2) as [Boundary, Boundary]
  const isLast = index === boundaries.length - 2
  const outer = index === 0 ? above : below
  const isEdge = (index === 0 || isLast) && strength(outer) > 0
  const kept = isEdge ? outer : strength(above) > strength(below) ? above : below
  const comments = commentsOf((kept === above ? below : above).source)
  const rules = formatBoundary(kept)
  const source =
    kept === above
      ? `${rules.trimEnd()}${comments}\n`
      : `${comments}${rules.replace(/^[ \t]*(?=\S)/, '\n')}`
  return boundaries.toSpliced(index, 2, comments ? { level: kept.level, source } : kept)
}

/** Pasted cells add rows without records, and a pasted table has none at all. */
export function fittedBoundaries(rows: RowBorder[], count: number): Boundary[] {
  if (rows.length === 0) return [...Array<Boundary>(count).fill({ level: 1 }), { level: 0 }]
  let boundaries = boundariesOf(rows)
  while (boundaries.length <= count) boundaries = withRow(boundaries, boundaries.length - 1)
  while (boundaries.length > count + 1) boundaries = withoutRow(boundaries, boundaries.length - 2)
  return boundaries
}

const PARTIAL_RULE =
  /\s*\\(?:c(?:line|midrule|dashline)|Xcline)(?:\[[^\]]*\])?(?:\([^()]*\))?\{(\d+)-(\d+)\}(?:\[[^\]]*\]|\{[^{}]*\})?/g

/** The columns below which rules stand, each from the first to the last. */
export function partialRules(source = ''): [number, number][] {
  const rules = withoutComments(source).matchAll(PARTIAL_RULE)
  return Array.from(rules, ([, first, last]) => [Number(first), Number(last)])
}

/** A rule below some columns follows them. A negative `count` of columns has gone. */
export function withColumnsMoved(rows: RowBorder[], index: number, count: number): RowBorder[] {
  const moved = (edge: number) => Math.max(index, edge + count)
  const follow = (source?: string) =>
    source?.replace(PARTIAL_RULE, (rule, first: string, last: string) => {
      const [start, end] = [Number(first) - 1, Number(last)]
      const from = start >= index ? moved(start) : start
      const to = end > index ? moved(end) : end
      return from < to ? rule.replace(`{${first}-${last}}`, `{${from + 1}-${to}}`) : ''
    })
  return rows.map((row) => ({
    ...row,
    sourceTop: follow(row.sourceTop),
    sourceBottom: follow(row.sourceBottom),
  }))
}
