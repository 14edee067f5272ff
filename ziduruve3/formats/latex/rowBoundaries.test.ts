import { expect, test } from 'vitest'
import { formatBoundary, readBoundary, withoutRow } from './rowBoundaries'

test.each([
  ['the first row', 0, ['\n\\toprule\n', '\n%x\n\\cline{1-1}\n', ' % y\n\\hline\n']],
  ['a row below the head', 1, ['\n\\toprule\n', '\n\\midrule\n%x\n', ' % y\n\\hline\n']],
  ['the last row', 2, ['\n\\toprule\n', '\n\\midrule\n', '\n%x\n% y\n\\hline\n']],
])('the rules and comments that stay without %s', (_, index, expected) => {
  const sources = ['\n\\toprule\n', '\n\\midrule\n', '\n%x\n\\cline{1-1}\n', ' % y\n\\hline\n']
  expect(withoutRow(sources.map(readBoundary), index).map(formatBoundary)).toEqual(expected)
})
