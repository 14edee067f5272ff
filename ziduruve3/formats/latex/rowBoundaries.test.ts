/*
 * Runs boundary strings through readBoundary, one row edit and formatBoundary, so blanks and
 * comments must come out exact; column moves work on row records instead.
 */
import { expect, test } from 'vitest'
import { formatBoundary, readBoundary, withColumnsMoved } from './rowBoundaries'
import { withoutRow, withRow } from './rowBoundaries'

test.each([
  ['the first row', 0, ['\n\\toprule\n', '\n%x\n\\cline{1-1}\n', ' % y\n\\hline\n']],
  ['a row below the head', 1, ['\n\\toprule\n', '\n\\midrule\n%x\n', ' % y\n\\hline\n']],
  ['the last row', 2, ['\n\\toprule\n', '\n\\midrule\n', '\n%x\n% y\n\\hline\n']],
])('the rules and comments that stay without %s', (_, index, expected) => {
  // Four boundaries enclose three rows. At index 1, \midrule (level 1) outweighs \cline (level 0),
  // whose %x moves behind it.
  const sources = ['\n\\toprule\n', '\n\\midrule\n', '\n%x\n\\cline{1-1}\n', ' % y\n\\hline\n']
  expect(withoutRow(sources.map(readBoundary), index).map(formatBoundary)).toEqual(expected)
})

// Inserting at 2 moves only the end of {2-3}, giving {2-4}. Removing two columns at 1 brings both
// its edges to 1, so that rule vanishes.
test.each([
  [0, 1, '\\hline\\cmidrule(l{1pt}r){3-4} \\cline{5-5}\n'],
  [2, 1, '\\hline\\cmidrule(l{1pt}r){2-4} \\cline{5-5}\n'],
  [3, 1, '\\hline\\cmidrule(l{1pt}r){2-3} \\cline{5-5}\n'],
  [1, -1, '\\hline\\cmidrule(l{1pt}r){2-2} \\cline{3-3}\n'],
  [1, -2, '\\hline \\cline{2-2}\n'],
])('rules below columns when at %d there are %d more', (index, count, sourceTop) => {
  const source = '\\hline\\cmidrule(l{1pt}r){2-3} \\cline{4-4}\n'
  const rows = withColumnsMoved([{ borderTop: 1, sourceTop: source }], index, count)
  // The result also has an undefined sourceBottom, which toEqual ignores.
  expect(rows).toEqual([{ borderTop: 1, sourceTop }])
})

// A grid's new last row brings its own \hline; otherwise a bare boundary goes in before the
// closing rule.
test.each([
  [
    'a grid',
    ['\n\\hline\n', '\n\\cline{1-1}\n'],
    ['\n\\hline\n', '\n\\cline{1-1}\n', '\n\\hline\n'],
  ],
  ['other rules', ['\n\\toprule\n', '\n\\hline\n'], ['\n\\toprule\n', '\n', '\n\\hline\n']],
])('a row that is added at the end of a table with %s', (_, sources, expected) => {
  expect(withRow(sources.map(readBoundary), 1).map(formatBoundary)).toEqual(expected)
})
