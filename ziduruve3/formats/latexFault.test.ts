/*
 * Pins the verdict on a piece of LaTeX for each kind of content: undefined where the text fits,
 * the exact message where it does not, and an exception where the braces do not pair. Braces are
 * checked before the kind is looked at, so returned faults and thrown ones have a table each.
 */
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
  ['environment', '\\be\na_1\n\\ee', undefined],
  ['environment', '\\begin{itemize}\\item a', 'Invalid environment'],
  ['command', `\\a{${'Let $x \\in [0,1)$ be. '.repeat(40)}}`, undefined],
  ['preamble', '\\newcommand{\\be}{\\begin{equation}}', undefined],
  ['group', '{a}', undefined],
  ['group', 'a', 'Invalid group'],
])('%s %j', (kind, text, fault) => {
  expect(latexFault(text, kind)).toBe(fault)
})

// The last text has its environment in order but opens one brace more than it closes, so counting
// `\begin` and `\end` would not find it.
test.each(['{a', 'a}', '\\a{\\begin{b}{\\end{b}}'])('refuses the loose brace in %s', (text) => {
  expect(() => latexFault(text, 'group')).toThrow('brace')
})
