import { expect, test } from 'vitest'
import { LatexFormatter } from './formatter'
import { DEFAULT_PREAMBLE } from './writer/preamble'

const tex = String.raw

function format(html: string, preamble = '') {
  const source = new LatexFormatter().format(html, preamble)
  const [head = '', body = ''] = source.split(/\n\\(?:begin|end)\{document\}\n?/)
  return { added: head.slice(preamble.length), head, body }
}

const centred = (text: string) => `<p style="text-align: center">${text}</p>`
const formula = (source: string) => `<p><span data-type="inline-tex" tex="${source}"></span></p>`
const listing = (options: string, language: string) =>
  `<div data-type="lstlisting" attribute="${options}" language="${language}" content="a"></div>`

test.each([
  [
    '<p>\\a \\ ~ x^2   b\u2007</p>',
    tex`\textbackslash a \textbackslash{} \textasciitilde{} x\textasciicircum 2 \space\space b\ `,
  ],
  ['<p>    a<br>  b</p>', tex`\space\space\space\space a` + '\\\\\n\\space\\space b'],
  ...[
    ['closing', 'a\\\\\n\\leavevmode\\\\\nb\\\\\nc'],
    ['frametitle', 'a\n\nb\\\\\nc'],
    ['cvitem', 'a\\newline\n\\leavevmode\\newline\nb\\newline\nc'],
  ].map(([name, text]) => [
    `<div data-type="command-fragment" name="${name}"><div data-type="command-fragment-arg"><p>a</p><p></p><p>b</p><p>c</p></div></div>`,
    `\\${name}{${text}}`,
  ]),
  ['<p>a<br><br>b</p>', 'a\\\\\n\\leavevmode\\\\\nb'],
  ['<p>a<br name="newline"></p><p>b</p>', 'a\\newline\\leavevmode\\\\\nb'],
  [
    '<p><strong>a<br name="newline"></strong></p><p>b</p>',
    '\\textbf{a\\newline \n}\\leavevmode\\\\\nb',
  ],
  ['<p>„Komm!“ „Warum?“ ‚Oh!‘ ¿Qué?</p>', '„Komm!{``} „Warum?{``} ‚Oh!{`} ?`Qué?'],
  ['<p>“a ‘b’” –— "c" 5"</p>', "``a `b{'}{''} {--}{---} ``c'' 5''"],
  [
    '<p>a "<em>b</em>" (<em>"c"</em>)</p><p>"<code>d</code>"</p>',
    "a ``\\textit{b}'' (\\textit{``c''})\\\\\n``\\verb|d|''",
  ],
  [
    '<table data-column-attribute="lSS"><tbody><tr><td><p>fehlt</p></td><td><p>fehlt in %</p></td><td><p>-1,5</p></td></tr></tbody></table>',
    '\\begin{tabular}{lSS}\n\\hline\nfehlt & {fehlt in \\%} & -1,5\n\\end{tabular}',
  ],
  ['<p><a href="u}">a </a>b</p>', tex`\href{u%7D}{a }b`],
  ['<p><a href="file:///C:\\a\\b.pdf">a</a></p>', tex`\href{file:///C:/a/b.pdf}{a}`],
  [formula('\\frac{1') + formula('a\n\nb'), tex`\$\textbackslash frac\{1\$` + '\\\\\n$a\nb$'],
  [tex`<div data-type="block-tex" tex="x \eqno(1)"></div>`, tex`$$x \eqno(1)$$`],
  [
    `<pre><code>\\end{verbatim}</code></pre>${'<p>50%</p>'}`,
    '\\begin{verbatim}\n\\end{verbatim }\n\\end{verbatim}\n50\\%',
  ],
  ['<p>a</p><p>[b]</p><p></p><p>c</p>', 'a\\\\\n{[}b]\n\nc'],
  [`${centred('A')}${centred('B')}<p>C</p>`, '\\Centering\nA\\\\\nB\\\\\n\n\\RaggedRight\nC'],
  ['<p><code escape="|">a|b!</code></p>', tex`\verb+a|b!+`],
  [
    '<pre><code>\u2007a</code></pre><p><code>b\u2007c</code></p>',
    '\\begin{verbatim}\n a\n\\end{verbatim}\n\\verb|b c|',
  ],
  [
    '<h1 data-type="section" numbered="true">A <code>b_--c"</code></h1><pre><code>d</code></pre>',
    '\\section{A \\texttt{b\\_--c"}}\n\\begin{verbatim}\nd\n\\end{verbatim}',
  ],
  ['<p><code>a<span data-type="inline-tex" tex="x"></span></code></p>', tex`\verb|a|$x$`],
  ['<p><span data-type="environment" environment="\\be x \\ee"></span>a</p>', tex`\be x \ee a`],
  [
    '<p><strong><em>a<span data-type="group" group="{b\\par}"></span>c</em>d</strong></p>',
    tex`\textbf{\textit{a}}{b\par}\textbf{\textit{c}d}`,
  ],
  [
    '<p><em><span data-type="command" command="\\bibitem{a}"></span> b</em></p>',
    tex`\bibitem{a}\textit{ b}`,
  ],
  [
    tex`<p><u>a<span data-type="command" command="\footnote{b}"></span></u></p>`,
    tex`\underline{a}\footnote{b}`,
  ],
  ...[tex`\task`, tex`\vfill`].map((command) => [
    `<p><u><span data-type="command" command="${command}"></span>a</u></p>`,
    tex`${command} \underline{a}`,
  ]),
  [
    '<p>a<span style="color: rgb(1, 2, 3);">  b</span><span style="color: red;"> </span>c</p>',
    tex`a \space \textcolor[RGB]{1, 2, 3}{b} c`,
  ],
  ['<p><u>a<br name="newline">b</u></p>', '\\underline{a}\\newline \n\\underline{b}'],
  [
    `<p><mark>a <strong>b <em>c</em></strong></mark><mark> ${'d'.repeat(28)}</mark> <u>e f</u></p>`,
    [tex`a`, tex`\textbf{b}`, tex`\textbf{\textit{c}}`, 'd'.repeat(28)]
      .map((word) => tex`\qkcolorboxhtml{ffe066}{${word}} `)
      .join('') + tex`\underline{e f}`,
  ],
  [
    '<ul><li attribute="a"><p>b<strong><span data-type="command" command="<2->"></span>c</strong></p></li></ul>' +
      '<p><span data-type="command" command="<3->"></span><br>d</p>',
    '\\begin{itemize}\n\\item<2->[a] b\\textbf{c}\n\\end{itemize}\n\\leavevmode\\\\\nd',
  ],
  [
    tex`<p><strong><span data-type="environment" environment="\begin{comment}\end{comment}"></span>a</strong></p>`,
    tex`\begin{comment}\end{comment}` + '\n\\textbf{a}',
  ],
  ...['proof', 'tabular'].map((name) => {
    const source = tex`\begin{${name}}\end{${name}}`
    const piece = `<span data-type="environment" environment="${source}"></span>`
    return [`<p><u>${piece}</u></p>`, name === 'proof' ? source : tex`\underline{${source}}`]
  }),
  [
    '<p><span style="color: rgb(1, 2, 3);">a</span><mark>b</mark></p>',
    tex`\textcolor[RGB]{1, 2, 3}{a}\qkcolorboxhtml{ffe066}{b}`,
  ],
  [
    '<dl><li attribute="a]"><p>b</p><p>c</p></li></dl>',
    '\\begin{description}\n\\item[{a]}] b\n\\\\c\n\\end{description}',
  ],
  [
    '<dl><li attribute="R&D_1, up 5%"><p>a</p></li><li attribute="$3 {"><p>b</p></li></dl>',
    '\\begin{description}\n\\item[R\\&D\\_1, up 5\\%] a\n\\item[\\$3 \\{] b\n\\end{description}',
  ],
  [
    '<p><span data-type="command" command="\\x{5%}"></span><span data-type="command" command="\\url{a%20}"></span></p>',
    tex`\x{5\%}\url{a%20}`,
  ],
  [
    '<p><span data-type="def" token="\\a"></span><span data-type="def" token="\\b" raw="#1{c}"></span> d</p>',
    tex`\def\a{}\def\b#1{c} d`,
  ],
  [
    `<div data-type="text-align-env">${centred('a')}</div>`,
    '\\begin{FlushLeft}\n\n{\\Centering a\\par}\n\\end{FlushLeft}',
  ],
  [
    '<div data-type="fragment" name="frame" attribute="<2>"><pre><code>a</code></pre></div>',
    '\\begin{frame}[fragile]\n\\begin{verbatim}\na\n\\end{verbatim}\n\\end{frame}',
  ],
  [listing('[language=C,a=b]', 'Go'), '\\begin{lstlisting}[language=Go,a=b]\na\n\\end{lstlisting}'],
  [listing('[language=C]', 'Text'), '\\begin{lstlisting}\na\n\\end{lstlisting}'],
  [
    '<table rows="{"><tbody><tr><td colspan="2"><p>a</p></td></tr></tbody></table>',
    '\\begin{tabular}{c|c|c}\n\\hline\na & \n\\end{tabular}',
  ],
  [
    '<table data-column-attribute="c|c|"><tbody><tr><td rowspan="2"><p>a</p></td><td><p>b</p></td><td><p>c</p></td></tr><tr><td><p>d</p></td><td><p>e</p></td></tr></tbody></table>',
    '\\begin{tabular}{c|c|c|}\n\\hline\na & b & c\\\\\n\\hline\n & d & e\n\\end{tabular}',
  ],
  [
    '<table data-column-attribute="lp{2cm}" rows="[{}]"><tbody><tr><td><p>a<br>b</p></td><td><p>c<br name="\\">d<br name="newline">e</p></td></tr></tbody></table>',
    '\\begin{tabular}{lp{2cm}}\na b & c\\newline \nd\\newline \ne\n\\end{tabular}',
  ],
  [
    '<p>a</p><table data-column-attribute="c" rows="[{}]"><tbody><tr><td><p>b</p></td></tr></tbody></table><p>c</p>',
    'a\n\n\\begin{tabular}{c}\nb\n\\end{tabular}\n\nc',
  ],
])('writes %s', (html, body) => {
  expect(format(html).body).toBe(body)
})

const colored = '<p><span style="color: #f00">a</span></p>'
const RAGGED = '\n\\usepackage{ragged2e}'

test.each([
  [colored, '', `\n\\usepackage[dvipsnames,svgnames]{xcolor}${RAGGED}`],
  [colored, tex`\usepackage[table]{graphicx, xcolor}`, RAGGED],
  [
    colored,
    tex`\documentclass{beamer}`,
    `\n\\PassOptionsToPackage{dvipsnames,svgnames}{xcolor}\n\\usepackage{xcolor}${RAGGED}`,
  ],
  ['<p></p>', tex`\usepackage{ragged2e}`, ''],
  [
    '<p><span data-type="label" name="autoref" raw="a"></span></p>',
    '',
    `${RAGGED}\n\\usepackage{hyperref}`,
  ],
  ['<p></p>', tex`\relax % \usepackage{ragged2e}`, RAGGED],
  ['<p><a href="u">v</a></p>', tex`\documentclass[11pt]{moderncv}`, RAGGED],
])('for %s, the preamble %j gains %j', (html, preamble, added) => {
  expect(format(html, preamble).added).toBe(added)
})

const use = (...names: string[]) => names.map((name) => `\\usepackage{${name}}\n`).join('')
const WRITTEN_FILE = tex`\RequirePackage{hyperref}\end{filecontents}\documentclass{article}`
const formulaAndLink = '<p><span data-type="inline-tex" tex="x"></span> <a href="u">v</a></p>'

test.each([
  [use('hyperref', 'cleveref'), use('amsmath', 'amssymb', 'ragged2e', 'hyperref', 'cleveref')],
  [use('cleveref'), use('amsmath', 'amssymb', 'ragged2e', 'hyperref', 'cleveref')],
  [
    '% \\usepackage{hyperref}\n',
    `% \\usepackage{hyperref}\n\n${use('amsmath', 'amssymb', 'ragged2e', 'hyperref')}`,
  ],
  [
    `${use('hyperref')}\\usepackage[fleqn]{amsmath}`,
    `${use('amssymb', 'ragged2e', 'hyperref')}\\usepackage[fleqn]{amsmath}\n${use('amsmath')}`,
  ],
  [
    use('array', 'newtxmath'),
    `${use('array', 'amsmath', 'amssymb', 'newtxmath')}\n${use('ragged2e', 'hyperref')}`,
  ],
  [
    `${use('bm')}\\renewcommand{\\vec}{\\bm}`,
    `${use('bm', 'amsmath', 'amssymb')}\\renewcommand{\\vec}{\\bm}\n${use('ragged2e', 'hyperref')}`,
  ],
  [WRITTEN_FILE, `${WRITTEN_FILE}\n${use('amsmath', 'amssymb', 'ragged2e', 'hyperref')}`],
])('in %j, packages are added before what must come after them', (preamble, expected) => {
  expect(format(formulaAndLink, preamble).head.trimEnd()).toBe(expected.trimEnd())
})

test('own commands that hold an entry or open a list stand in no mark and no title', () => {
  const command = tex`<span data-type="command" command="\x{a}"></span>`
  const html = `<h1 numbered="true">b${command}</h1><p><em>${command}c</em></p>`
  const written = (body: string) => format(html, tex`\newcommand{\x}[1]{${body}}`).body
  for (const body of [tex`\item #1`, tex`\section{#1}`, tex`\begin{list}{}{#1}`, tex`\end{list}`])
    expect(written(body)).toBe('\\section{b}\n\\x{a}\n\\x{a}\\textit{c}')
  expect(written('[#1]')).toBe('\\section{b\\x{a}}\n\\textit{\\x{a}c}')
})

test.each([
  tex`\title{a}`,
  tex`\pagestyle{plain}`,
  tex`\renewcommand{\a}{b}`,
  tex`\input{a}`,
  tex`\iftrue{}`,
  tex`\column{2cm}`,
  tex`\epigraph{a}{b}`,
])('%s stands in no mark, where it would be refused or forgotten', (command) => {
  const html = `<p><em><span data-type="command" command="${command}"></span>c</em></p>`
  expect(format(html).body).toBe(`${command}\\textit{c}`)
})

test('a list of terms stands in no box', () => {
  const command = tex`\printglossaries{}`
  const html = `<p><u>a<span data-type="command" command="${command}"></span></u></p>`
  expect(format(html).body).toBe(`\\underline{a}${command}`)
})

test('a link goes around an environment', () => {
  const theorem = tex`\begin{theorem}a\end{theorem}`
  const html = `<p><a href="u">b<span data-type="environment" environment="${theorem}"></span></a></p>`
  expect(format(html).body).toBe(`\\href{u}{b}${theorem}`)
})

test('a document without a class of its own becomes a report when it gets chapters', () => {
  const html = '<div data-type="chapter">a</div>'
  expect(format(html, `${DEFAULT_PREAMBLE}\n${use('url')}`).head).toContain('{report}')
  expect(format('<p>a</p>', DEFAULT_PREAMBLE).head).toContain('{article}')
  expect(format(html, tex`\documentclass{article}\newcommand\chapter{}`).head).toContain(
    '{article}',
  )
})

test('a formula that came with the preamble adds no package', () => {
  const formulas = (...tex: string[]) =>
    tex.map((it) => `<p><span data-type="inline-tex" tex="${it}"></span></p>`).join('')
  const save = (html: string) => new LatexFormatter().format(html, '', new Set(['x']))
  expect(save(formulas('x'))).not.toContain('ams')
  expect(save(formulas('x', 'y'))).toContain(use('amsmath', 'amssymb'))
})

test('the highlight commands are defined once, clear of a comment', () => {
  const html = '<p><mark>a</mark> <mark>b</mark></p>'
  const { head } = format(html, '\\usepackage{xcolor} % a\u00a0b')
  expect(head).toMatch(/% a\u00a0b\n\\newcommand\{\\qkcolorboxrgb/)
  expect(head.match(/newcommand/g)).toHaveLength(2)
  expect(format(html, head).added).toBe('')
})
