/*
 * Checks the first label and the number of completions at the end of short documents. The counts
 * follow the lists in the tested module and change with them.
 */
import { Text } from '@codemirror/state'
import { expect, test } from 'vitest'
import { completionsAt } from './frontMatterCompletion'

test.each([
  [['title: A', ''], 'documentClass', 44],
  [['title: A', 'documentClass: '], 'apa7', 8],
  [['bib:', '  - id: a', '', '    '], 'id', 22],
  [['bib:', '  - type: '], 'article', 13],
  [['bib:', '  - title: '], undefined, 0],
])('at the end of %j', (lines, first, count) => {
  const text = Text.of(lines)
  const options = completionsAt(text, text.length)
  expect([options[0]?.label, options.length]).toEqual([first, count])
})
