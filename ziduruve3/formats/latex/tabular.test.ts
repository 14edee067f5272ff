/*
 * Checks that column specifications come back from parsing in a normal form, and that column and
 * row records turn into the expected border rules.
 */
import { expect, test } from 'vitest'
import { tableBorderCss } from './tableBorderCss'
import { formatColumnSpec, newTableColumns, newTableRows } from './tabular'
import { parseColumnSpec, readRecords } from './tabular'

// Three bars become two because a level stops at 2, and `||` comes back empty because rules are
// kept only on a column. A missing brace, or a repeat beyond 500 columns, gives the default
// `c|c|c`.
test.each([
  [' |l|c|r| ', '|l|c|r|'],
  ['|||c|||', '||c||'],
  ['p{}m{2cm}b{\\dimexpr{1cm}}', 'p{0pt}p{2cm}p{\\dimexpr{1cm}}'],
  ['@{}>{\\centering}p{2cm}<{\\%}!{c}', '>{\\centering}p{2cm}<{\\%}'],
  ['l r @{.} l|@{}', 'lr@{.}l|'],
  ['*{3}{c|}', 'c|c|c|'],
  ['X|S[table-format=1.2]D{.}{.}{2}', 'X|S[table-format=1.2]D{.}{.}{2}'],
  ['p3cm', 'c|c|c'],
  ['p{3cm', 'c|c|c'],
  ['*{999999999}{c}', 'c|c|c'],
  ['||', ''],
])('the columns %j are written back as %j', (spec, written) => {
  expect(formatColumnSpec(parseColumnSpec(spec))).toBe(written)
})

// The dashes are stored on the `l` column but written only when another column precedes it, so
// either slice drops them.
test('what stands between two columns goes with either', () => {
  const columns = parseColumnSpec('r@{ -- }l<{\\%}')
  expect(formatColumnSpec(columns.slice(0, 1))).toBe('r')
  expect(formatColumnSpec(columns.slice(1))).toBe('l<{\\%}')
})

test('draws the rules of a table', () => {
  expect(tableBorderCss(newTableColumns(1), newTableRows(1), 'x')).toBe(
    'table[data-id="x"]>tr>td:nth-child(1){border-left:1px solid;text-align:left;border-right:1px solid;}\n' +
      'table[data-id="x"]>tr:nth-child(1){border-top:1px solid;border-bottom:1px solid;}',
  )
})

// With spans 1, 2, 1 the cells cover columns 1, 2-3 and 4, so only the second meets the rule 2-3.
test('draws a rule above the cells that it covers', () => {
  const rows = [{ borderTop: 0 as const, sourceTop: '\\cmidrule(lr){2-3}\n' }]
  const css = tableBorderCss(newTableColumns(4), rows, 'x', [[1, 2, 1]])
  const cells = [...css.matchAll(/td:nth-child\((\d)\)\{border-top:(\S+ \w+)/g)]
  expect(cells.map(([, cell, look]) => [cell, look])).toEqual([
    ['1', '2px dotted'],
    ['2', '1px solid'],
    ['3', '2px dotted'],
  ])
})

// The `null` entry is read as an empty record.
test('no value of a record reaches the style sheet unchecked', () => {
  const evil = '}body{display:none}'
  const json = JSON.stringify([
    { sourceTop: 1, borderLeft: evil, textAlign: evil, verticalAlign: evil },
    null,
  ])
  expect(tableBorderCss(readRecords(json), readRecords(json), 'x')).not.toContain('body')
})
