import { expect, test } from 'vitest'
import type { Nodes } from 'hast'
import { attribute, isTag, parseHtml } from '../html/tree'
import { LatexConverter } from './converter'
import { LatexFormatter } from './formatter'
import { LatexParser } from './parser'
import { RandomSource } from './randomSource'
import { RandomWriting } from './randomWriting'
import { withLigatures } from './vocabulary'

const tex = String.raw
const inEnvironment = (name: string, body: string, args = '') =>
  `\\begin{${name}}${args}\n${body}\n\\end{${name}}`
const item = (body: string) => inEnvironment('itemize', `\\item ${body}`)
const table = (spec: string, body: string) => inEnvironment('tabular', body, `{${spec}}`)

function toHtml(source: string): { html: string; preamble: string } {
  const { metadata, root } = new LatexParser().parse(source)
  const converter = new LatexConverter((name) => (name === 'red' ? '#ff0000' : undefined))
  return { html: converter.convert(root), preamble: metadata }
}

function reload(source: string): string {
  const { html, preamble } = toHtml(source)
  return new LatexFormatter().format(html, preamble)
}

const saved = (body: string) =>
  /\\begin\{document\}\n(.*)\n\\end\{document\}$/s.exec(
    reload(inEnvironment('document', body)),
  )![1]!

test.each([
  tex`a \textbf{b \& c} \texttt{d} \textsf{e}\textsuperscript{f} \S{} 5\% \LaTeX{} x~y --- z`,
  tex`Dr.\ No \space\space a\;b \'e \"{o} \textasciicircum{} R \foo[a,b  c]{d}`,
  'one\\\\\ntwo\\\\[2mm]\nthree\n\nfour',
  'one\\\\\n\\leavevmode\\\\\nthree',
  'one\\newline\\leavevmode\\\\\nthree',
  '\\opening{one\\\\\n\\leavevmode\\\\\nthree}',
  `a\n${table('c', 'b')}\nc`,
  inEnvironment('itemize', `\\item a\n${table('c', 'b')}`),
  '\\label{a}\ntext',
  '{\\Large Title}\\\\\ntext',
  '\\fbox{a}\n{\\centering b\\par}\nc\\\\\n{\\obeylines d\ne\n}\nf',
  `a {\\small\n${inEnvironment('verbatim', 'b')}}\nc {\\small d\\vskip1em}\ne`,
  tex`\section{\texttt{a--b "c" 'd'}}`,
  tex`\texttt{“a” — \textbf{’b’}} ---`,
  tex`\section*[Short]{Long $x$ \verb|y|}`,
  tex`\chapter[Short]{Long\footnote{a}}`,
  tex`\section{Long\protect\footnote[3]{a} title}`,
  tex`\maketitle[3]`,
  tex`\paragraph[Short]{Long}`,
  tex`\caption[Short]{See \cite[p.~5]{k} and \LaTeX{} {\small x}}`,
  tex`{\def\a#1{b} $x \label{l}$ \href[o]{u}{t} \linebreak[2]}`,
  tex`\def\pair#1#2{(#1, #2)}`,
  tex`\citep[see][]{k} \cite[p. 5]{k} \citet*[a][b]{k,l}`,
  tex`\textcolor{own}{a} \textcolor{red!50}{b} \colorbox[rgb]{1,0,0}{c}`,
  tex`\vspace{\fill} \vskip 12 pt \vspace{-2\baselineskip}`,
  tex`\textbf{a} {\it b} \textit{c} [1, 2 3] \S {3}`,
  tex`\url{https://a.example/b} \href{https://a.example/#c}{d} \includegraphics[width=2cm]{a_b}`,
  tex`\texttt*-form \foo* a`,
  tex`a\string_b \string^c`,
  '\\input part_1\n\\input "part _2"\nb',
  tex`\verb*+a|b+ \only <2>{c} \lstinline|a_b % c| d`,
  '\\[a % why\n\\]',
  inEnvironment('equation', tex`\frac{a}{b} \label{e}`),
  inEnvironment('equation', 'a'),
  inEnvironment('equation', 'a % why'),
  inEnvironment('align*', '  a &= b \\label{x} \\\\ % c\n  d'),
  inEnvironment('theorem', inEnvironment('lstlisting', 'a % b', '[language=C]'), '[Name]'),
  inEnvironment('comment', 'not { balanced'),
  inEnvironment('verbatim', '  indented\u00a0line\n\n\\x'),
  inEnvironment('lstlisting', '[1, 2]'),
  inEnvironment('lstlisting', 'int a;', '[numbers=left, language=C]'),
  inEnvironment('minted', '{"a": 1}', '[linenos]{json}'),
  inEnvironment('minted', 'a', '{c}'),
  inEnvironment('minted', '{"a": 1}', '{json}'),
  inEnvironment('Center', 'a\\\\\nb'),
  inEnvironment('letter', '\n{\\bf a} b\n\\closing{c\\\\\nd}', '{To}'),
  inEnvironment('letter', '\\opening{a}\nb', '[fontsize=14pt]{To}'),
  'a\n\\ifdraft b\n\\fi',
  'a\n\\printbibliography\n\n\\nocite{*}\n\\printbibliography',
  inEnvironment('frame', 'a', '<2>{Title}'),
  inEnvironment('description', '\\setlength{\\itemsep}{0pt}\n\\item[a, b] c'),
  item('{[}a] b\\\\\n{[}c]'),
  item('{\\bf a} b'),
  item('{\\color{red} one} two'),
  item(`a\n${inEnvironment('theorem', 'b')}\nc`),
  tex`\frametitle<presentation>{a}${'\n'}\only<handout:0>{b} \textbf<2>{c} \lstinline{d$e} f`,
  tex`\item <1-| alert@1>a`,
  inEnvironment('alltt', 'a $ {b'),
  'a\\\\\n' + inEnvironment('theorem', 'b'),
  '\\unitlength .5cm\n\\ifnum\\value{page}>1 a\\else b\\fi',
  '\\numberoflabels=18\na',
  '\\parskip 6pt plus 1pt\na\n\\hrule height 1pt\nb \\vskip 3 pt\nc',
  item(`a\n\\[x\\]\nb\n${inEnvironment('verbatim', 'c')}\n${table('l', 'd')}\n\\newpage\ne`),
  table('@{}>{\\centering}m{2cm}*{2}{|c}', '\\hline\n\\hline\na & b & c\\\\[1ex]\n\\hline'),
  table('lll', '\\multicolumn{2}{c}{a} & b\\\\\n\\multicolumn{3}{c}{c}\\\\\n\\bottomrule'),
  table('p{2cm}l', tex`\centering \[x\] \caption{c} & ` + table('c', 'a \\\\ b')),
  table('ll', '\\toprule\na & b\\\\\n\\noalign{\\vspace{1pt}}\\hline'),
  table('l', '\\underline{Total}\\\\\n\\hline'),
  table(
    'S[table-format=1.1]S',
    '{Length in $m$} & {12}\\\\\n1.5e3 & {\\bf a}\\\\\n-0.5(1) & \\textbf{7}',
  ),
  table(
    'll',
    tex`  \toprule[1pt] % head
  a & b\\ \midrule \cmidrule(lr){2-2}
  %c & d\\
  \addlinespace {\bf e} & f\\[2pt] % note

  \hline\hline\hline
  \rowcolor[gray]{.9} {\bf g} & \multicolumn{1}{c|}{\textbf{h} i}\\ \specialrule{1pt}{2pt}{3pt}\botrule`,
  ),
  tex`\begin{tabular}{l} \toprule \bottomrule \end{tabular}`,
  table('ll', 'a & b\\\\\n    & c\\\\\n\\hline\n & d'),
  table('l', 'too & wide'),
  table('ll', '\\multicolumn{-1}{c}{a} & b'),
  table('V{2.7}c|cV{2.7}', 'a & b\\\\\nc & d'),
  table('lll', '\\wide{2}{a} & b\\\\\n\\multicolumn 2c{c} & \\\\\nd & e & f'),
  inEnvironment('tabularx', 'a & b\\newline \nc', '{\\textwidth}{lX}'),
  inEnvironment('frame', '\\tableofcontents[currentsection]'),
  inEnvironment('thebibliography', '\\bibitem{a} A.\n\\bibitem{b} B.', '{9}'),
  inEnvironment('parts', '\\part[5] a\n\\part b'),
  inEnvironment('checkboxes', '\\choice a\n\\CorrectChoice b'),
  `${inEnvironment('minipage', 'a', '{5cm}')}%\n${inEnvironment('minipage', 'b', '{5cm}')}`,
])('keeps %j as it is', (body) => {
  expect(saved(body)).toBe(body)
})

test.each([
  ['a\nb % comment\n\n\n\nc', 'a\\\\\nb\n\nc'],
  [tex`\emph{a \emph{b}} \textbf{\emph{c} d}`, tex`\textit{a }b \textbf{\textit{c}}\textbf{ d}`],
  [tex`\vspace{1.5cm} \vskip -.5em a`, tex`\vspace{1.5 cm} \vskip -.5 em a`],
  [tex`\textcolor{red}{a}`, tex`\textcolor[HTML]{ff0000}{a}`],
  [
    tex`\colorbox[RGB]{255, 0, 16}{a} \qkcolorboxhtml{ff0010}{b} \colorbox{red}{c}`,
    tex`\qkcolorboxhtml{ff0010}{a b} \qkcolorboxhtml{ff0000}{c}`,
  ],
  [
    inEnvironment('figure', `\\centering\n${inEnvironment('subfigure', 'a', '{2cm}')}`),
    inEnvironment('figure', `\n\\Centering\n\n${inEnvironment('subfigure', 'a', '{2cm}')}`),
  ],
  [
    '\\url{http://a/%\n  b%c\nd} \\href{http://a/%\nb}{c}',
    '\\url{http://a/b%cd} \\href{http://a/b}{c}',
  ],
  [tex`\centering{\Large a} b`, '\\Centering\n{\\Large a} b'],
  [`\\centering\n${table('l', 'a')}`, `\\Centering\n${table('l', 'a')}`],
  [tex`$a \label{l} \frac{b}{c}$ \(d\)`, tex`$a  \frac{b}{c}$ $d$`],
  [
    inEnvironment('equation', tex`\label{e} \frac{a}{b}`),
    inEnvironment('equation', tex`\frac{a}{b} \label{e}`),
  ],
  [inEnvironment('equation*', 'a'), tex`\[a\]`],
  [tex`\section{A\footnote{b}} \caption{c}`, '\\section{A\\protect\\footnote{b}}\n\\caption{c}'],
  [inEnvironment('center', '{\\Large A}\\\\\nb'), inEnvironment('Center', '\n{\\Large A}\\\\\nb')],
  [item('{a} b\n\nc\\\\'), item('a b\\\\\nc')],
  [table('ll', 'a \\newline b \\\\\n\n\\hline c & d'), table('ll', 'a b & \\\\\n\n\\hline c & d')],
  [
    inEnvironment('frame', tex`\verb|a|`, '[t]{T}'),
    inEnvironment('frame', tex`\verb|a|`, '[fragile,t]{T}'),
  ],
  [tex`\quillx{1}{2}{3}{4}{5}{6}{7}`, '\\quillx{1}{2}{3}{4}{5}{6}\n{7}'],
])('saves %j as %j, and that again unchanged', (body, expected) => {
  expect(saved(body)).toBe(expected)
  expect(saved(expected)).toBe(expected)
})

test('a line keeps its own alignment in an environment with another', () => {
  const line = '<p style="text-align: right">a <strong>b</strong></p>'
  const html = `<div data-type="text-align-env" data-text-align="center">${line}<p>c</p></div>`
  expect(toHtml(new LatexFormatter().format(html, '')).html).toBe(html)
})

test.each([
  tex`\section{\href{https://a.example/b\%20c\#d}{e}}`,
  inEnvironment('frame', tex`\href{https://a.example/b\%20c\#d}{e}`),
])('the link in %j has escapes in the source, and none in its address', (source) => {
  expect(toHtml(source).html).toContain('href="https://a.example/b%20c#d"')
  expect(saved(source)).toBe(source)
})

test('the address of a picture is read as it was before its signs were escaped', () => {
  const picture = '<p><img src="a%20{b.png" attribute=""> c</p>'
  expect(toHtml(new LatexFormatter().format(picture, '')).html).toBe(picture)
})

test('blank lines beside a section go, and what is modelled becomes rich text', () => {
  const { html } = toHtml(inEnvironment('document', "a\n\n\\section{B}\n\n``c'' \\cite[d]{e}"))
  expect(html).toBe(
    '<p>a</p><h1 data-type="section" numbered="true">B</h1>' +
      '<p>“c” <span data-type="citation" name="cite" id="e" prefix="" suffix="d"></span></p>',
  )
})

test('verbatim text that the document declares is not read', () => {
  const body = inEnvironment('document', '|a_b$| c\n' + inEnvironment('code', '$ {d'))
  const preamble = '\\MakeShortVerb{\\|}\\lstnewenvironment{code}{}{}\n'
  expect(reload(preamble + body)).toContain('\\verb|a_b$| c\n' + inEnvironment('code', '$ {d'))
})

test("what stands between the document's own commands for a formula is not text", () => {
  const preamble = tex`\newcommand{\be}{\begin{equation}}\newcommand\ee{\end{equation}}
\def\bea{\begin{eqnarray}}\def\eea{\end{eqnarray}}`
  const body = inEnvironment(
    'document',
    tex`a
\be
x_1^2 < |y| \label{b}
\ee
c
\bea x_1 &=& y \\ &=& z \eea`,
  )
  expect(reload(preamble + body)).toContain(body)
})

test("no line is ended beside the document's own commands that end a paragraph", () => {
  const preamble = tex`\newcommand{\gap}[1]{\par\vspace{#1}}\def\entry#1{\textbf{#1}\par}` + '\n'
  const body = inEnvironment('document', 'a \\gap{1cm}\nb\n\\entry{c}\nd\\\\\ne')
  expect(reload(preamble + body)).toContain(body)
})

test('what a language package makes of signs stays', () => {
  const body = inEnvironment('document', 'F"ur "`Stra"se"\' Auf"|lage << oui >> >\'eqoi a^c')
  expect(reload('\\usepackage[ngerman]{babel}\n' + body)).toContain(body)
})

test('a table that would be mostly empty cells stays its source', () => {
  const body = inEnvironment('document', table('l'.repeat(3000), 'a\\\\\n'.repeat(3000)))
  expect(toHtml(body).html).not.toContain('<td')
  expect(reload(body)).toContain(body)
})

test('a colour that the document defines is not taken for the web colour', () => {
  const body = inEnvironment('document', tex`\textcolor{red}{a}`)
  expect(reload(tex`\definecolor{red}{gray}{0.5}` + body)).toContain(tex`\textcolor{red}{a}`)
})

test.each([
  ['\r\n a\r\nb\r', 'a\nb'],
  ['a\n\n', 'a\n'],
  ['% \\begin{document}\n', '% \\begin{document}'],
  ['\\usepackage{x}', '\\usepackage{x}'],
  ['\\def\\p{\\%} ', '\\def\\p{\\%} '],
])('the text %j before the document is the preamble %j', (before, preamble) => {
  const source = `${before}\\begin{document}b\\end{document} after`
  expect(toHtml(source)).toEqual({ html: '<p>b</p>', preamble })
})

test.each([
  ['a \\textbf{b', 'a \\textbf{b'],
  ['costs $5 or\n\na_b', 'costs $5 or\n\na\\_b'],
  [tex`half $\frac{1$ a_b\\c_d`, `half $\\frac{1$ a_b\\\\\nc\\_d`],
  ['a } b \\end{c}', 'a } b \\end{c}'],
  ['{a % b\n\nc', '{a\n\nc'],
  [tex`\begin{itemize} \item a_b`, tex`\begin{itemize} \item a_b`],
])('what %j leaves open travels as source', (body, expected) => {
  expect(saved(body)).toBe(expected)
  expect(saved(expected)).toBe(expected)
})

test.each(['a_b', '\\begin{document}a_b', '\\begin{document}a_b\\end{document} c'])(
  'reads as much of a document as there is in %j',
  (source) => expect(toHtml(source).html).toBe('<p>a_b</p>'),
)

const nested = (opener: string, closer: string, levels: number) =>
  `${opener.repeat(levels)}a${closer.repeat(levels)}`

test.each([
  nested('{', '}', 50_000),
  nested('\\textbf{', '}', 11_000),
  nested('\\begin{itemize}\\item ', '\\end{itemize}', 2900),
  nested('\\begin{tabular}{l}', '\\end{tabular}', 3200),
  ...[
    '}',
    '&',
    '& ',
    '{',
    '\\url{',
    '\\lstinline[',
    '\\textbf{',
    '$a$',
    '\\a',
    '\\begin{verbatim}',
  ],
  ...['\\item<all', '\\newcommand', '\\usepackage{', '\\verb|', '$\\frac{', '\\\\', '#\n\n', 'a\n'],
  ...['a\n\n', '\\\\\n', '\\section{a}\n', '\\begin{frame}\na\n\\end{frame}\n', '$a$ b '],
])('100 KB of %.9j… are drawn as few pieces, and a second save equals the first', (piece) => {
  const body = piece.length > 99 ? piece : piece.repeat(100_000 / piece.length)
  const first = saved(body)
  const { html } = toHtml(inEnvironment('document', body))
  expect(html.split('<span data-type').length).toBeLessThan(8000)
  expect(html.split('</').length).toBeLessThan(34_000)
  expect(saved(first)).toBe(first)
})

test('a table that would hold up the window stands as its source among the text', () => {
  const rows = table('ll', 'a & b\\\\\n'.repeat(8000))
  const { html } = toHtml(inEnvironment('document', `one\n${rows}\ntwo`))
  expect(html).toMatch(/^<p>one<\/p>[^]*<p>two<\/p>$/)
  expect(html).not.toContain('<td')
  expect(saved(`one\n${rows}\ntwo`)).toContain(rows)
})

/** The words as TeX prints them, with a blank wherever they are apart. */
function printed(source: string): string {
  return source
    .replace(/(?<!\\)%.*\n\s*|\\(?:begin|end)\{math\}/g, '')
    .replace(/\\(S|LaTeX)(?:\{\}|\s*)/g, '$1')
    .replace(/\\begin\{(?:tabular|minipage)\}\{(?:\{3cm\}|[^{}])*\}/g, ' ')
    .replace(/\\(?:begin|end)\{\w+\}|\\\\(?:\[2mm\])?|\\(?:item|section|hline|par|[[\]])|&/g, ' ')
    .replace(/\\[a-zA-Z]+\s*|\\[()@]|[{}$]/g, '')
    .replace(/(\d) pt/g, '$1pt')
    .replace(/\s+/g, ' ')
    .trim()
}

/** What an editor shows, without blanks, and with the marks that TeX makes of those on the keyboard. */
function shown(node: Nodes): string {
  if (node.type === 'text')
    return withLigatures(node.value).replace(/\s/g, '').replace(/[“”]/g, '"')
  if (!('children' in node)) return ''
  const tex = node.type === 'element' && attribute(node, 'tex').replace(/\s/g, '')
  if (!tex) return node.children.map(shown).join('')
  return isTag(node, 'div') ? `\\[${tex}\\]` : `$${tex}$`
}

test('a list item may hold a whole book', () => {
  const lines = Array.from({ length: 150_000 }, () => 'word')
  for (const book of [lines.join(' '), lines.slice(0, 40_000).join('\n\n')]) {
    expect(printed(saved(item(book)))).toBe(printed(item(book)))
  }
})

test('what was written in the editor is read back, and a second save equals the first', () => {
  for (let seed = 1; seed <= 500; seed++) {
    const { html } = new RandomWriting(seed)
    const first = new LatexFormatter().format(html, '\\documentclass{article}')
    const loaded = toHtml(first)
    expect.soft(shown(parseHtml(loaded.html)), `seed ${seed}`).toBe(shown(parseHtml(html)))
    const second = new LatexFormatter().format(loaded.html, loaded.preamble)
    expect.soft(second, `seed ${seed}`).toBe(first)
  }
})

test('words keep their boundaries in any source, and a second save equals the first', () => {
  for (let seed = 1; seed <= 500; seed++) {
    const { body } = new RandomSource(seed)
    const first = saved(body)
    expect.soft(printed(first), `seed ${seed}`).toBe(printed(body))
    expect.soft(saved(first), `seed ${seed}`).toBe(first)
  }
})
