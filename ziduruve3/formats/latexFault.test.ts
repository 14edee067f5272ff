import { expect, test } from 'vitest'
import { latexFault } from './latexFault'

test.each([
  ['preamble', '\\usepackage{a}', undefined],
  ['preamble', ' ', 'Invalid preamble: Cannot be empty'],
  [
    'preamble',
    '\\begin{document}a\\end{document}',
    'Invalid preamble: Cannot have document environment',
  ],
  ['fragment', '[a]{b}', undefined],
  ['fragment', 'a', 'Invalid fragment'],
  [
    'fragment',
    '{a} b',
    'Invalid fragment: Additional content. Can only contain optional args [] and/or group args {}',
  ],
  ['commandfragment', '[a]{b}', 'Invalid commandfragment: Can only contain optional args []'],
  ['command', '\\url{a}\n', undefined],
  ['command', '\\a\\b', 'Invalid command: Additional/Empty content'],
  ['command', '{a}', 'Invalid command'],
  ['environment', '\\begin{align}a\\end{align}', undefined],
  ['environment', '\\begin{verbatim}a\\end{verbatim}', undefined],
  ['group', '{a}', undefined],
  ['group', 'a', 'Invalid group'],
])('%s %j', (kind, text, fault) => {
  expect(latexFault(text, kind)).toBe(fault)
})

test('gives up on environments that are left open many times over', () => {
  const unclosed = '\\begin{itemize}\\item a\n'.repeat(40)
  expect(() => latexFault(unclosed, 'environment')).toThrow('too tangled')
})
