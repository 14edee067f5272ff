import type { Locator } from '@playwright/test'
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import type { LatexActiveStates } from '@shared/frames/latex'
import { pasteInto } from '../frames/framePage'
import { expect, test } from './latexPage'

const tex = String.raw
const lines = (...texts: string[]) => texts.join('\n')
const inEnvironment = (name: string, ...body: string[]) =>
  lines(`\\begin{${name}}`, ...body, `\\end{${name}}`)

const copyFrom = (surface: Locator) =>
  surface.evaluate((element) => {
    const clipboardData = new DataTransfer()
    element.dispatchEvent(new ClipboardEvent('copy', { clipboardData }))
    return clipboardData.getData('text/html')
  })

test('each toggle formats the selected line', async ({ editor }) => {
  const cases: [string[], string][] = [
    [['B', 'u'], tex`\textbf{\underline{a}}`],
    [['texttt', 'textrm'], tex`\textrm{a}`],
    [['textsf', 'textsf'], 'a'],
    [['color #ff0000'], tex`\textcolor[RGB]{255, 0, 0}{a}`],
    [['highlight #ff0000'], tex`\qkcolorboxrgb{255, 0, 0}{a}`],
    [['subscript', 'superscript'], tex`\textsuperscript{a}`],
    [['verb', 'verbstarred'], tex`\verb*|a|`],
    [['verbatim', 'verbatimstarred'], inEnvironment('verbatim*', 'a')],
    [['a https://b.example'], tex`\href{https://b.example}{a}`],
    [['h2', 'numbered'], tex`\subsection*{a}`],
    [['chapter', 'part'], tex`\part{a}`],
    [['latexparagraph', 'latexsubparagraph'], tex`\subparagraph{a}`],
    [['latexparagraph', 'p'], 'a'],
    [['center'], '\\Centering\na'],
    [['right', 'right'], 'a'],
    [['h1', 'center', 'ul', 'right'], inEnvironment('itemize', '\\item a')],
    [['ol', 'descriptionlist'], inEnvironment('description', '\\item a')],
    [['ol', 'ol'], 'a'],
    [['TextAlignEnv', 'rightenv'], inEnvironment('FlushRight', 'a')],
  ]
  for (const [toggles, expected] of cases) {
    await editor.load('a')
    await editor.surface.evaluate((surface) =>
      (surface as TiptapEditorHTMLElement).editor!.commands.setTextSelection({ from: 1, to: 2 }),
    )
    for (const [id = '', value] of toggles.map((toggle) => toggle.split(' '))) {
      await editor.frame.call('toggle', id, value)
    }
    expect.soft(await editor.body(), toggles.join(', ')).toBe(expected)
  }
})

test('a line that becomes verbatim keeps its formulas and footnotes', async ({ editor }) => {
  await editor.load(tex`a $x$\footnote{b} c`)
  await editor.frame.call('toggle', 'verbatim')
  expect(await editor.body()).toBe(inEnvironment('verbatim', tex`a $x$\footnote{b} c`))

  await editor.load(tex`a\label{b}`)
  await editor.frame.call('toggle', 'verbatim')
  expect(await editor.body()).toBe(lines(inEnvironment('verbatim', 'a'), tex`\label{b}`))
})

test('Backspace below code takes no line into it, where its formulas would go', async ({
  editor,
}) => {
  const body = lines(inEnvironment('verbatim', 'a'), tex`b $x$\footnote{c}`)
  await editor.load(body)
  for (const key of ['Home', 'Backspace']) await editor.frame.page.keyboard.press(key)
  expect(await editor.body()).toBe(body)

  await editor.frame.call('requestFocusAt', 'end')
  await pasteInto(editor.surface, { 'text/html': '<pre><code>d</code></pre>' })
  expect(await editor.body()).toBe(`${body}d`)
})

test('a list counts on below an item that leaves it, and two that are opened stay two', async ({
  editor,
}) => {
  const list = (...items: string[]) =>
    inEnvironment('enumerate', ...items.map((item) => (item[0] === '\\' ? item : `\\item ${item}`)))
  await editor.load(list('a', 'b', list('c'), 'd'))
  await editor.frame.call('requestFocusAt', 'start')
  for (const key of ['ArrowDown', 'Shift+Tab']) await editor.frame.page.keyboard.press(key)
  expect(await editor.body()).toBe(lines(list('a'), 'b', list('c', 'd')))

  await editor.load(lines(list('a'), list('b')))
  await editor.frame.page.keyboard.type('!')
  expect(await editor.body()).toBe(lines(list('a'), list('b'), '!'))
})

test('Backspace and Delete select a formula or a listing before they delete it', async ({
  editor,
}) => {
  const { keyboard } = editor.frame.page
  for (const block of [tex`\[x^2\]`, inEnvironment('lstlisting', 'x = 1')]) {
    for (const [place, key] of [
      ['start', 'Delete'],
      ['end', 'Backspace'],
    ] as const) {
      await editor.load(lines('a', block, 'b'))
      await editor.frame.call('requestFocusAt', place)
      await keyboard.press(place === 'start' ? 'End' : 'Home')
      for (let held = 0; held < 3; held++) await keyboard.down(key)
      await keyboard.up(key)
      expect.soft(await editor.body()).toBe(lines('a', block, 'b'))
      await keyboard.press(key)
      expect.soft(await editor.body()).toBe(lines('a\\\\', 'b'))
    }
  }
})

test('a picture below a caption is no part of it', async ({ editor }) => {
  const body = inEnvironment('figure', tex`\caption{a}`, tex`\includegraphics{b}`)
  const [END_OF_CAPTION, BELOW] = [3, 5]
  for (const [caret, key] of [
    [BELOW, 'Backspace'],
    [END_OF_CAPTION, 'Delete'],
  ] as const) {
    await editor.load(body)
    await editor.frame.call('requestFocusAt', caret)
    for (const pressed of [key, '!']) await editor.frame.page.keyboard.press(pressed)
    expect.soft((await editor.body()).replace('!', ''), key).toBe(body)
  }
})

test('the second part of a divided title is none of its own', async ({ editor, page }) => {
  for (const [title, parts] of [
    [tex`\section[s]{ab}`, lines(tex`\section[s]{a}`, '', tex`\section{b}`)],
    [tex`\paragraph{ab}`, lines(tex`\paragraph{a}`, 'b')],
  ] as const) {
    await editor.load(title)
    await editor.frame.call('requestFocusAt', 2)
    await page.keyboard.press('Enter')
    expect.soft(await editor.body()).toBe(parts)
  }
})

test('a caption stays whole around a citation and a broken line', async ({ editor, page }) => {
  await editor.load(inEnvironment('figure', tex`\caption{ab}`))
  await editor.surface.locator('figcaption').click()
  for (const key of ['End', 'ArrowLeft', 'Shift+Enter']) await page.keyboard.press(key)
  await editor.frame.call('insert', 'citation', 'cite', '{"id":"k"}')
  expect(await editor.body()).toBe(inEnvironment('figure', tex`\caption{a \cite{k}b}`))
})

test('other programs get the sources and terms of a copied text', async ({ editor, page }) => {
  const listing = inEnvironment('lstlisting', 'code')
  const body = lines(tex`$x$ \cite{k}`, inEnvironment('description', tex`\item[T] a`), listing)
  await editor.load(body)
  await page.keyboard.press('Control+A')
  const copied = await copyFrom(editor.surface)
  expect(copied.replace(/<[^>]+>/g, '')).toBe('$x$ [@k]T acode')

  await pasteInto(editor.surface, { 'text/html': copied })
  expect(await editor.body()).toBe(body)
})

test('lines that are copied within a letter or a command leave it behind', async ({ editor }) => {
  const { keyboard } = editor.frame.page
  const [once, twice] = ['a\\\\\nb', 'a\\\\\nb\\\\\na\\\\\nb']
  const boxes = [
    (text: string) => `\\begin{letter}{You}\n${text}\n\\end{letter}`,
    (text: string) => inEnvironment('questions', text),
    (text: string) => `\\opening{${text}}`,
  ]
  for (const box of boxes) {
    await editor.load(box(once))
    await editor.surface.getByText('a', { exact: true }).click()
    const keys = 'Home Shift+ArrowDown Shift+End Control+C ArrowRight Enter Control+V'
    for (const key of keys.split(' ')) await keyboard.press(key)
    expect.soft(await editor.body()).toBe(box(twice))
  }
})

test('a slide or a figure that lands in another goes beside it', async ({ editor, page }) => {
  const boxes = (name: string, ...texts: string[]) =>
    lines(...texts.map((text) => inEnvironment(name, text)))
  const text = (words: string) => editor.surface.getByText(words, { exact: true })
  const handle = (index: number) => editor.surface.locator('[data-drag-handle]').nth(index)
  const above = { targetPosition: { x: 9, y: 1 } }

  await editor.load('')
  for (const words of ['a', 'b', 'c']) {
    await editor.frame.call('insert', 'fragment', 'environment', 'frame')
    await page.keyboard.type(words)
  }
  expect(await editor.body()).toBe(boxes('frame', 'a', 'b', 'c'))
  await handle(2).dragTo(text('b'), above)
  expect(await editor.body()).toBe(boxes('frame', 'a', 'c', 'b'))
  await handle(0).dragTo(editor.button('Add a line').nth(2))
  await page.keyboard.type('!')
  expect(await editor.body()).toBe(boxes('frame', 'c', 'b', 'a!'))

  await text('c').click()
  await page.keyboard.press('Home')
  await text('b').click({ modifiers: ['Shift'] })
  for (const key of ['Shift+End', 'ControlOrMeta+c']) await page.keyboard.press(key)
  await text('a!').click()
  await page.keyboard.press('ControlOrMeta+v')
  expect(await editor.body()).toBe(boxes('frame', 'c', 'b', 'a!', 'c', 'b'))

  await editor.load(lines(boxes('figure', 'a'), boxes('table', 'b')))
  await handle(1).dragTo(text('a'), above)
  expect(await editor.body()).toBe(lines(boxes('table', 'b'), boxes('figure', 'a')))
})

test('words go on below a formula that is pasted as the last line of a box or list', async ({
  editor,
  page,
}) => {
  const formula = '\\[x\\]'
  const cases = [
    [inEnvironment('quote', 'a'), inEnvironment('quote', 'a', formula, 'b')],
    [
      inEnvironment('itemize', '\\item a'),
      inEnvironment('itemize', '\\item a', '\\item ', formula, 'b'),
    ],
  ] as const
  for (const [box, pasted] of cases) {
    await editor.load(lines(formula, box, 'end'))
    await editor.surface.locator('.katex').click()
    await page.keyboard.press('ControlOrMeta+c')
    await editor.surface.getByText('a', { exact: true }).click()
    for (const key of ['End', 'Enter', 'ControlOrMeta+v', 'b']) await page.keyboard.press(key)
    expect.soft(await editor.body()).toBe(lines(formula, pasted, 'end'))
  }
})

test('pasted quotation marks are no umlauts of a language package', async ({ editor, page }) => {
  const open = async () => {
    const text = `\\usepackage[ngerman]{babel}\n${inEnvironment('document', '"Ubel')}`
    await editor.frame.call('setupText', text, 'latex')
    await editor.frame.call('requestFocusAt', 'end')
  }
  await open()
  await page.keyboard.press('Control+A')
  const cases = [
    ['text/html', '<p>"a" "<b>b</b>"</p>', "``a'' ``\\textbf{b}''"],
    ['text/html', await copyFrom(editor.surface), '"Ubel'],
    ['text/plain', '"a"', "``a''"],
  ] as const
  for (const [type, pasted, expected] of cases) {
    await open()
    await pasteInto(editor.surface, { [type]: pasted })
    expect.soft(await editor.body(), pasted).toBe(`"Ubel${expected}`)
  }
  await editor.frame.call('startFind', 'bel', false, false)
  await editor.frame.call('replace', '"also"', true)
  expect.soft(await editor.body()).toBe("\"U``also''``a''")
})

test('a term stays before its words when they leave the description list', async ({ editor }) => {
  const list = (...items: string[]) => inEnvironment('description', ...items)
  const START = 3
  const cases: [string, number, string, string][] = [
    [list(tex`\item[B] b`), START, 'Backspace', tex`\textbf{B} !b`],
    [list(tex`\item[$x$] b`), START, 'Shift+Tab', tex`{\bfseries $x$} !b`],
    [list(tex`\item[B] b`), START, 'Shift+End', list(tex`\item[B] !`)],
    [list(tex`\item[B] b`), START, 'Home', list(tex`\item[B] !b`)],
    [
      list(tex`\item[A] a`, tex`\item[B] b`),
      START + 1,
      'Delete',
      list(tex`\item[A] a!\textbf{B} b`),
    ],
  ]
  for (const [body, caret, key, expected] of cases) {
    await editor.load(body)
    await editor.frame.call('requestFocusAt', caret)
    for (const pressed of [key, '!']) await editor.frame.page.keyboard.press(pressed)
    expect.soft(await editor.body(), key).toBe(expected)
  }

  await editor.load(list(tex`\item[$x$] b`))
  await editor.frame.call('requestFocusAt', START)
  await editor.frame.call('toggle', 'verbatim')
  expect(await editor.body()).toBe(inEnvironment('verbatim', '$x$ b'))

  const { keyboard } = editor.frame.page
  const body = `${list(tex`\item[B] b`)}\nc`
  const lists = {
    ul: inEnvironment('itemize', tex`\item \textbf{B} b`, tex`\item c`),
    descriptionlist: list(tex`\item[B] b`, tex`\item c`),
  }
  for (const [toggled, expected] of Object.entries(lists)) {
    await editor.load(body)
    await keyboard.press('Control+A')
    await editor.frame.call('toggle', toggled)
    expect.soft(await editor.body(), toggled).toBe(expected)
  }

  await editor.load(body)
  await editor.frame.call('requestFocusAt', START)
  for (const key of ['Shift+End', 'Control+X', 'Control+V']) await keyboard.press(key)
  expect(await editor.body()).toBe(body)

  const above = lines('ab', list(tex`\item[B] b`))
  await editor.load(above)
  await editor.frame.call('requestFocusAt', 2)
  const keys = ['Shift+ArrowRight', 'Shift+ArrowRight', 'Control+X']
  for (const key of keys) await keyboard.press(key)
  expect(await editor.body()).toBe(tex`a\textbf{B} b`)
  await keyboard.press('Control+V')
  expect(await editor.body()).toBe(above)

  await editor.load(lines(list(tex`\item[A] a`, tex`\item[B] b`), 'cd'))
  await editor.frame.call('requestFocusAt', START)
  const moveIntoLine = 'Shift+ArrowDown Shift+End Control+X Control+End ArrowLeft Control+V'
  for (const key of moveIntoLine.split(' ')) await keyboard.press(key)
  expect(await editor.body()).toBe(lines(list(tex`\item[A] `), tex`ca\\`, tex`\textbf{B} bd`))

  // The words of an item are in a line above the list, too.
  const whole = lines('15 $x$', list(tex`\item[A] 5`, tex`\item[B] $y$`))
  await editor.load(whole)
  for (const key of ['Control+A', 'Control+X', 'Control+V']) await keyboard.press(key)
  expect(await editor.body()).toBe(whole)
})

test('each insertion gives its source', async ({ editor }) => {
  const cases: [[string, string?, string?], string][] = [
    [['maketitle'], tex`\maketitle`],
    [['newpage'], tex`\newpage`],
    [['pagebreak'], tex`\pagebreak`],
    [['command'], tex`\footnote{}`],
    [['environment'], inEnvironment('quotation', '')],
    [['label', 'eqref'], tex`\eqref{fig:image_label}`],
    [['label', 'cite'], ''],
    [['vskip', '12'], tex`\vskip 12 pt`],
    [['img', 'https://content.rideva.invalid/a.png'], tex`\includegraphics{qka://a.png}`],
    [['citation', 'citep', '{"id":"k","prefix":"see"}'], tex`\citep[see][]{k}`],
    [['citation', 'citep', '{'], ''],
    [['fragment', 'command', '{"argNum":9}'], tex`\closing{}{}{}{}{}{}`],
    [['fragment', 'environment'], '\\begin{letter}{}\n\n\\end{letter}'],
    [['fragment', 'environment', 'minipage'], '\\begin{minipage}{\\linewidth}\n\n\\end{minipage}'],
    [['minted', 'a', 'c'], '\\begin{minted}{c}\na\n\\end{minted}'],
    [
      ['table', 'tabularx', '{"row":1,"col":2}'],
      lines(
        tex`\begin{tabularx}{\linewidth}{|l|l|}`,
        '\\hline',
        ' & \\\\',
        '\\hline',
        '\\end{tabularx}',
      ),
    ],
    [
      ['figure'],
      lines(
        '\\begin{figure}[h]',
        '',
        '\\Centering',
        '\\includegraphics{image path}',
        '\\caption{Image caption ...}',
        '\\label{fig:image_label}',
        '\\end{figure}',
      ),
    ],
  ]
  for (const [values, expected] of cases) {
    await editor.load('')
    await editor.frame.call('insert', ...values)
    expect.soft(await editor.body(), values.join(', ')).toBe(expected)
  }
})

test('inserted blocks outlast the next insertion and what is typed', async ({ editor, page }) => {
  const blocks: [string, string?][] = [['maketitle'], ['tableofcontents'], ['blocktex', 'x']]
  const sources = ['\\maketitle', '\\tableofcontents', '\\[x\\]']
  for (const before of ['', '\\newpage', 'a\n\\[y\\]']) {
    await editor.load(before)
    for (const block of [...blocks, ['lstlisting', 'b'], ['minted', 'c']] as typeof blocks) {
      await editor.frame.call('insert', ...block)
    }
    await page.keyboard.type('word')
    const body = await editor.body()
    expect(body.startsWith(before)).toBe(true)
    expect(body).toContain(lines(...sources, '\\begin{lstlisting}'))
    expect(body).toMatch(/\\end\{minted\}\nword$/)
  }
  for (const next of ['\\[y\\]', 'b']) {
    await editor.load(lines('a', next))
    await editor.frame.call('requestFocusAt', 2)
    await editor.frame.call('insert', 'maketitle')
    await page.keyboard.type('word')
    const typed = next === 'b' ? 'word\\\\' : 'word'
    expect(await editor.body()).toBe(lines('a', '\\maketitle', typed, next))
  }
})

test('a chip that is clicked before the text gets the next key', async ({ editor, page }) => {
  await editor.frame.call('setupText', inEnvironment('document', tex`a\foo{b}`), 'latex')
  await editor.button('foo').click()
  await expect(editor.surface.locator('.ProseMirror-selectednode')).toBeVisible()
  await page.keyboard.press('Delete')
  expect(await editor.body()).toBe('a')
})

test('an edited footnote, formula or listing outlasts the next insertion', async ({ editor }) => {
  const insertions: [string, string?, string?][] = [
    ['label', 'ref', 'k'],
    ['tex', 'y'],
    ['a', 'https://b.example'],
    ['table'],
    ['figure'],
    ['content', 'd'],
  ]
  for (const [body, key] of [
    [tex`\foo{a} b`, 'command'],
    [tex`\[a\]`, 'blocktex'],
    [inEnvironment('lstlisting', 'a'), 'lstlisting'],
  ] as const) {
    for (const insertion of insertions) {
      await editor.load(body)
      await editor.surface.evaluate((surface) =>
        (surface as TiptapEditorHTMLElement).editor!.commands.setNodeSelection(
          surface.querySelector('p [data-node-view-wrapper]') ? 1 : 0,
        ),
      )
      await editor.frame.call('update', key, key === 'command' ? tex`\foo{c}` : 'c')
      await editor.frame.call('insert', ...insertion)
      const kept = key === 'command' ? tex`\foo{c}` : body.replace('a', 'c')
      expect.soft((await editor.body()).indexOf(kept), `${key}, ${insertion[0]}`).toBe(0)
    }
  }
})

test('a block from a menu that took the focus leaves the caret below it', async ({
  editor,
  page,
}) => {
  await editor.load('')
  await editor.surface.blur()
  await editor.frame.call('insert', 'maketitle')
  await expect(editor.surface).toBeFocused()
  await page.keyboard.type('word')
  expect(await editor.body()).toBe(lines('\\maketitle', 'word'))
})

test('a document that is selected whole outlasts the keys that leave the selection', async ({
  editor,
  page,
}) => {
  for (const key of ['ArrowRight', 'Control+ArrowLeft', 'End', 'Control+End', 'PageDown']) {
    await editor.load('\\maketitle\na\nb')
    await page.keyboard.press('Control+a')
    await page.keyboard.press(key)
    await page.keyboard.type('!')
    expect.soft((await editor.body()).replace('!', ''), key).toBe('\\maketitle\na\\\\\nb')
  }
})

test('typing rules', async ({ editor, page }) => {
  await editor.load('')
  await page.keyboard.type('## A\n"b" _c_ *d* (c) --- \\latex $x$ `e`\n- f\ng')
  expect(await editor.body()).toBe(
    lines(
      '\\subsection{A}',
      "``b'' " + tex`\underline{c} \textit{d} \copyright ---\LaTeX{}$x$ \verb|e|`,
      inEnvironment('itemize', '\\item f', '\\item g'),
    ),
  )
  expect(await editor.frame.last('liftSink')).toEqual({ canLift: true, canSink: true })
})

test('a new item has no label, and the states follow the caret', async ({ editor, page }) => {
  const states = async () => (await editor.frame.last<LatexActiveStates>('activeStates'))!
  await editor.load(inEnvironment('description', tex`\item[Term] \textsf{a}`))
  await editor.frame.call('requestFocusAt', 4)
  expect(await states()).toMatchObject({
    descriptionList: { active: true, title: 'Term' },
    fontFamily: 'sans-serif',
  })
  await page.keyboard.press('Enter')
  expect((await states()).descriptionList).toEqual({ active: true, title: '' })
})

test('each chip and box asks for its dialog and takes the answer', async ({ editor }) => {
  const cases: [string, string, object, [string, string, string?], string][] = [
    [
      tex`\foo{a}`,
      'foo',
      { what: 'command', val: tex`\foo{a}` },
      ['command', tex`\bar{}`],
      tex`\bar{}`,
    ],
    [
      tex`\ref{a}`,
      'a',
      { what: 'label', val: 'a', name: 'ref' },
      ['label', 'b', 'eqref'],
      tex`\eqref{b}`,
    ],
    [
      tex`\vspace{2em}`,
      'vspace: 2 em',
      { what: 'vskip', sizing: '2', unit: 'em' },
      ['vskip', '3'],
      tex`\vspace{3 pt}`,
    ],
    [
      tex`\def\a{b}`,
      'def: a',
      { what: 'def', token: '\\a', raw: '{b}' },
      ['def', '\\c', '{d}'],
      tex`\def\c{d}`,
    ],
    [
      tex`\cite[p]{k}`,
      'cite: k',
      { what: 'citation', name: 'cite', opt: '{"id":"k","prefix":"","suffix":"p"}' },
      ['citation', 'citet', '{"id":"l"}'],
      tex`\citet{l}`,
    ],
    [
      '\\begin{minted}{c}\na\n\\end{minted}',
      'minted c',
      { what: 'minted', content: 'a', language: 'c' },
      ['minted', 'b', 'Go'],
      '\\begin{minted}{go}\nb\n\\end{minted}',
    ],
    [
      tex`\closing[a]{b}`,
      'closing',
      { what: 'commandfragment', val: '[a]' },
      ['commandfragment', ''],
      tex`\closing{b}`,
    ],
    [
      tex`\section{a\protect\footnote{b}}`,
      'footnote',
      { what: 'command', val: tex`\protect\footnote{b}` },
      ['command', tex`\protect\footnote{c}`],
      tex`\section{a\protect\footnote{c}}`,
    ],
    [
      inEnvironment('figure', inEnvironment('quote', 'a')),
      'figure',
      { what: 'fragment', val: '' },
      ['fragment', '[h]'],
      lines('\\begin{figure}[h]', inEnvironment('quote', 'a'), '\\end{figure}'),
    ],
  ]
  for (const [body, label, request, answer, expected] of cases) {
    await editor.load(body)
    await editor.button(label).click()
    expect(await editor.frame.last('open')).toEqual(request)
    // The view selects its node only once the click is over.
    await editor.frame.page.evaluate(() => new Promise((resolve) => setTimeout(resolve)))
    await editor.frame.call('update', ...answer)
    expect.soft(await editor.body()).toBe(expected)
  }
})

test('a formula is edited, labelled and deleted through its menu', async ({ editor }) => {
  await editor.load('a\n\\[x^2\\]')
  const formula = editor.surface.locator('[data-type="block-tex"]')
  await formula.locator('.katex-html').click()
  await editor.button('Edit').click()
  expect(await editor.frame.last('open')).toEqual({ what: 'blocktex', val: 'x^2' })
  await editor.frame.call('update', 'blocktex', '\\frac{1')
  await expect(formula.locator('.katex-error')).toBeVisible()

  await editor.frame.call('update', 'blocktex', 'y')
  await editor.button('Label').click()
  expect(await editor.frame.last('open')).toEqual({ what: 'mathlabel', val: '' })
  await editor.frame.call('update', 'mathlabel', 'eq:y')
  await expect(formula).toContainText('eq:y')
  expect(await editor.body()).toBe(lines('a', inEnvironment('equation', 'y \\label{eq:y}')))

  await editor.button('Delete').click()
  expect(await editor.body()).toBe('a')
})

test('a table keeps its specification until its columns change', async ({ editor, page }) => {
  const table = (spec: string, ...rows: string[]) =>
    lines(`\\begin{tabular}{${spec}}`, ...rows, '\\end{tabular}')
  const cell = (text: string) => editor.surface.getByRole('cell', { name: text, exact: true })
  const fromMenu = (name: string) =>
    expect(async () => {
      if (await editor.button('Table options').isVisible())
        await editor.button('Table options').click()
      await editor.button(name).click({ timeout: 2500 })
    }).toPass()
  await editor.load(table('@{}m{2cm}c|', 'a & b'))

  await editor.button('1').click()
  await editor.button('Bottom: Double').click()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.type('c')
  const rows = ['a & b\\\\', '\\hline', '\\hline', 'c & \\\\', '\\hline']
  expect(await editor.body()).toBe(table('@{}m{2cm}c|', ...rows))

  await editor.button('B').click()
  await editor.button('Left: Double').click()
  await expect(cell('b')).toHaveCSS('border-left-style', 'double')
  await editor.frame.call('toggle', 'right')
  expect(await editor.body()).toBe(table('r||c|', ...rows))

  await page.keyboard.press('Tab')
  await fromMenu('Insert column after')
  await fromMenu('Delete column')
  await fromMenu('Delete row')
  expect(await editor.body()).toBe(table('r|l|', '\\hline', '\\hline', 'c & \\\\', '\\hline'))
})

test('words that follow a deleted element are none of the heading below', async ({
  editor,
  page,
}) => {
  const deleted: [element: string, label: string][] = [
    [inEnvironment('tabular', 'one'), 'Delete row'],
    [inEnvironment('letter', 'one'), 'Delete letter'],
  ]
  for (const [element, label] of deleted) {
    await editor.load(lines(tex`\section{a}`, element, tex`\section{b}`))
    await editor.surface.getByText('one').click()
    await expect(async () => {
      if (await editor.button('Table options').isVisible())
        await editor.button('Table options').click()
      await editor.button(label).click({ timeout: 2500 })
    }).toPass()
    await page.keyboard.type('word')
    expect(await editor.body()).toMatch(/^\\section\{a\}\s+word\s+\\section\{b\}$/)
  }
})

test('a box that is deleted before anything else comes back by a key', async ({ editor, page }) => {
  const body = inEnvironment('letter', 'a')
  await editor.frame.call('setupText', inEnvironment('document', body), 'latex')
  await editor.button('Delete letter').click()
  await expect(editor.surface).toBeFocused()
  await page.keyboard.press('ControlOrMeta+z')
  expect(await editor.body()).toBe(body)
})

test('the rules of a table stay between its rows', async ({ editor, page }) => {
  const cell = (text: string) => editor.surface.getByRole('cell', { name: text, exact: true })
  const fromMenu = async (name: string) => {
    if (await editor.button('Table options').isVisible())
      await editor.button('Table options').click()
    await editor.button(name).click()
  }
  const rows = (...body: string[]) =>
    lines('\\begin{tabular}{lr}', '\\toprule', ...body, '\\bottomrule', '\\end{tabular}')
  await editor.load(rows('Lake & m\\\\', '\\midrule', 'Como & 1\\\\ % deep', 'Iseo & 2\\\\'))

  await cell('Lake').click()
  await page.keyboard.press('Home')
  await page.keyboard.type('Big ')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.type('Garda')
  await cell('2').click()
  await page.keyboard.press('Tab')
  await page.keyboard.type('Orta')
  const head = ['Big Lake & m\\\\', '\\midrule']
  expect(await editor.body()).toBe(
    rows(...head, 'Garda & 1\\\\ % deep', 'Iseo & 2\\\\', 'Orta & \\\\'),
  )

  await fromMenu('Delete row')
  await cell('Garda').click()
  await fromMenu('Insert row above')
  await fromMenu('Delete row')
  await cell('Iseo').click()
  await fromMenu('Delete row')
  expect(await editor.body()).toBe(rows(...head, ' & \\\\ % deep'))
  await cell('Big Lake').click()
  await fromMenu('Delete row')
  expect(await editor.body()).toBe(rows(' & \\\\ % deep'))
  await editor.button('1').click()
  await editor.button('Bottom: Double').click()
  expect(await editor.body()).toContain('% deep\n\\hline\n\\hline\n\\end')

  await editor.load(rows('\\cline{2-2}', 'a & b\\\\'))
  await cell('a').click()
  await fromMenu('Delete column')
  expect(await editor.body()).toContain('\\cline{1-1}\nb')
})

test('copied cells take their rules and columns along', async ({ editor, page }) => {
  const cell = (text: string) => editor.surface.getByRole('cell', { name: text, exact: true })
  const table = (spec: string, ...rows: string[]) =>
    lines(`\\begin{tabular}{${spec}}`, ...rows, '\\end{tabular}')
  const rows = ['\\midrule', 'd & e & f\\\\', '\\cmidrule(r){2-3}', 'g & h & i\\\\', '\\bottomrule']
  const source = table('l|rc', '\\toprule', 'a & b & c\\\\', ...rows)
  await editor.load(`${source}\nend`)
  await cell('e').dragTo(cell('i'))
  await page.keyboard.press('ControlOrMeta+c')
  await editor.surface.getByText('end').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.keyboard.press('ControlOrMeta+v')
  const copied = ['\\midrule', 'e & f\\\\', '\\cmidrule(r){1-2}', 'h & i\\\\', '\\bottomrule']
  expect(await editor.body()).toBe(lines(source, 'end', table('|rc', ...copied)))
})

test('Enter in a cell keeps two words apart', async ({ editor, page }) => {
  await editor.load(tex`\begin{tabular}{l} a \end{tabular}`)
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('End')
  await page.keyboard.type('\nb')
  expect(await editor.body()).toContain('a b')
})

test('what is pasted into a cell takes no word and fits the columns', async ({ editor }) => {
  const cells = '<table><tr><td>x<td>y</table>'
  const listing = '<div data-type="lstlisting" content="y"></div>'
  const cases: [copied: Record<string, string>, spec: string, row: string][] = [
    [{ 'text/plain': 'x\ny' }, 'c|c', 'a & bx y'],
    [{ 'text/html': '<p>x</p><p>y</p>' }, 'c|c', 'a & bx y'],
    [{ 'text/html': `<p>x</p>${listing}` }, 'c|c', 'a & bx y'],
    [{ 'text/html': cells }, 'c|c|c', 'a & x & y'],
  ]
  for (const [copied, spec, row] of cases) {
    await editor.load(lines(tex`\begin{tabular}{c|c}`, 'a & b', tex`\end{tabular}`))
    await editor.surface.getByRole('cell', { name: 'b', exact: true }).click()
    await editor.frame.page.keyboard.press('End')
    const caret = () =>
      editor.surface.evaluate(
        (surface) =>
          (surface as TiptapEditorHTMLElement).editor!.state.selection.$from.parentOffset,
      )
    await expect.poll(caret).toBe(1)
    await pasteInto(editor.surface, copied)
    const table = lines(`\\begin{tabular}{${spec}}`, row, '\\end{tabular}')
    expect.soft(await editor.body(), JSON.stringify(copied)).toBe(table)
  }
})

test('a list with a broken line is pasted into a caption', async ({ editor, page }) => {
  await editor.load(inEnvironment('figure', tex`\caption{Caption}`))
  await editor.surface.locator('figcaption').click()
  await page.keyboard.press('Home')
  await pasteInto(editor.surface, { 'text/html': '<ul><li>a</li><li>b<br>c</li></ul>' })
  await expect(editor.surface.getByRole('listitem')).toHaveText(['a', /^bc/])
  await expect(editor.surface).toContainText('Caption')
})

test('words that are copied with a blank are pasted with it', async ({ editor, page }) => {
  await editor.load('She leaves.')
  await editor.surface.locator('p').first().click()
  await page.keyboard.press('End')
  await pasteInto(editor.surface, { 'text/html': '<span><span>&nbsp;</span>Now.</span>' })
  expect(await editor.body()).toBe('She leaves. Now.')
})

test('headings that are pasted are sections', async ({ editor }) => {
  await editor.load('')
  await pasteInto(editor.surface, { 'text/html': '<h1>a</h1><p>b</p><h2>c</h2><p>d</p>' })
  expect(await editor.body()).toBe(lines(tex`\section{a}`, 'b', '', tex`\subsection{c}`, 'd'))
})

test('a cell that is aligned in a page aligns no table around it', async ({ editor }) => {
  await editor.load('')
  const cells = '<td><p>a</p></td><td><p style="text-align: right">5</p></td>'
  await pasteInto(editor.surface, { 'text/html': `<table><tr>${cells}</tr></table>` })
  expect(await editor.body()).not.toContain('RaggedLeft')
})

test('citations and the names of notes are pasted from a page as from an editor', async ({
  editor,
}) => {
  const atom = (type: string, name: string) =>
    `<span data-type="${type}" name="${name}">${name}</span>`
  await editor.load('')
  await pasteInto(editor.surface, {
    'text/html': `<p>a${atom('reference', '1')} ${atom('citation', '@b')}</p>`,
  })
  expect(await editor.body()).toBe(tex`a[\textasciicircum 1] \cite{b}`)
})

test('lines come after a table that is selected whole', async ({ editor }) => {
  const table = lines(tex`\begin{tabular}{c|c}`, 'a & b', tex`\end{tabular}`)
  await editor.load(table)
  const cell = (name: string) => editor.surface.getByRole('cell', { name, exact: true })
  await cell('a').dragTo(cell('b'))
  await pasteInto(editor.surface, { 'text/plain': 'x\ny' })
  expect(await editor.body()).toBe(lines(table, '', 'x\\\\', 'y'))
})

test('the columns after Z have two letters', async ({ editor }) => {
  await editor.frame.call('insert', 'table', '', '{"row":1,"col":27}')
  await expect(editor.surface.locator('.columnButtons button').last()).toHaveText('AA')
})

test('a wide cell is written in, and keeps to its columns', async ({ editor, page }) => {
  await editor.load(tex`\begin{tabular}{ll||r|} \multicolumn{2}{c}{a} & b \end{tabular}`)
  const cell = editor.surface.getByRole('cell', { name: 'b', exact: true })
  await expect(cell).toHaveCSS('border-left-style', 'double')
  await expect(cell).toHaveCSS('border-right-style', 'solid')
  await expect(cell).toHaveCSS('text-align', 'right')

  await editor.surface.getByRole('cell', { name: 'a', exact: true }).click()
  await page.keyboard.press('Home')
  await page.keyboard.type('new ')
  expect(await editor.body()).toContain('\\multicolumn{2}{c}{new a} & b')
})

test('an equation that is cut from others comes back to its place, and words come between them', async ({
  editor,
  page,
}) => {
  const formulas = page.locator('[data-type="block-tex"]')
  for (const [at, keys, left] of [
    [0, ['ControlOrMeta+x', 'ControlOrMeta+v'], ['\\[a\\]', '\\[b\\]', '\\[c\\]']],
    [0, ['x'], ['\\[a\\]', 'x', '\\[b\\]', '\\[c\\]']],
    [1, ['ControlOrMeta+x'], ['\\[a\\]', '\\[c\\]']],
    [1, ['x'], ['\\[a\\]', '\\[b\\]', 'x', '\\[c\\]']],
  ] as const) {
    await editor.load(lines('start', '\\[a\\]', '\\[b\\]', '\\[c\\]', 'end'))
    await formulas.nth(at).click()
    for (const key of keys) await page.keyboard.press(key)
    expect(await editor.body()).toBe(lines('start', ...left, 'end'))
  }
})
