/*
 * Checks what the editor saves after text was loaded, inserted, typed or pasted. Most of it runs
 * over pairs of given markup and the exact HTML expected back from `stored`, with the document
 * emptied or replaced before each pair. Copying is checked through `copyAs`, which reads what the
 * editor puts on a clipboard event. The last tests turn to failing loads, pictures still being
 * read, scripts in an entry and what a plain entry requests.
 */
import { readFile } from 'node:fs/promises'
import {
  caretAfter,
  expect,
  p,
  paste,
  pasteHtml,
  stored,
  test,
  type WordFrame,
  type WordTestCommands,
} from '../frames/wordPage'

/**
 * Found from this file's own place, whatever directory the tests are started in.
 */
const sample = (name: string) =>
  readFile(new URL(`../../ziduruve3/samples/${name}`, import.meta.url), 'utf8')

const cell = (html: string) => `<td colspan="1" rowspan="1"><p>${html}</p></td>`
const quote = (html: string) => `<blockquote>${p(html)}</blockquote>`

for (const format of ['html', 'md'] as const) {
  test(`an untouched ${format} document is saved as it was`, async ({ openWord }) => {
    const word = await openWord('', format)
    await word.call('testText', `tour.${format}`)
    expect((await stored(word, format)).trim()).toBe((await sample(`tour.${format}`)).trim())
  })
}

test('markup from elsewhere keeps its words and their order', async ({ openWord }) => {
  const word = await openWord()
  // Blanks beside words stay, but line feeds between tags shrink to one blank or vanish. A list
  // inside a cell becomes lines with a bullet, as `b` turns into `• b`. Two colours on one span
  // become two spans, the text colour outside. Headings and lists leave a quotation, which is
  // split around them: the last case gives a heading, a quotation with `b`, a list, and a
  // quotation with `d`.
  const cases: [given: string, saved: string][] = [
    ['<p>  two  blanks </p>', p('  two  blanks ')],
    ['<p>\n  <b>a</b>\n<i>b</i>\n</p>\n', p('<strong>a</strong> <em>b</em>')],
    ['<pre><code>\n  a\n</code></pre>', '<pre><code>\n  a\n</code></pre>'],
    [
      '<table><tr><td align="CENTER"><p>a</p><ul><li>b</li></ul></td><td>c</td></tr></table>',
      `<table><tbody><tr>${cell('a<br>• b')}${cell('c')}</tr></tbody></table>`,
    ],
    [
      '<span style="color: red; background-color: blue">a</span>',
      p('<span style="color: red;"><span style="background-color: blue;">a</span></span>'),
    ],
    [
      '<span style="background: yellow">a</span><b style="background: none">b</b>',
      p('<span style="background-color: yellow;">a</span><strong>b</strong>'),
    ],
    ['<span style="font-size: 9px">a</span>', p('a')],
    ['10<sup>5</sup> H<sub>2</sub>O', p('10<sup>5</sup> H<sub>2</sub>O')],
    ['<font color="red" size="2">a</font>', p('<span style="color: red;">a</span>')],
    ['<font style="color: red">a</font>', p('<span style="color: red;">a</span>')],
    ['<b style="color: red">a</b>', p('<span style="color: red;"><strong>a</strong></span>')],
    ['<a href="/a"><b><code>b</code></b></a>', p('<a href="/a"><code>b</code></a>')],
    ['<pre data-meta="m">a</pre>', '<pre meta="m"><code>a</code></pre>'],
    ['<picture><img src="/a.png"></picture>', p('<img src="/a.png">')],
    // To draw thousands of accents on one letter takes minutes.
    [`u${'\u0308'.repeat(9000)}b`, p(`u${'\u0308'.repeat(20)}b`)],
    [
      '<blockquote>\n<h2>a</h2>\n<p>b</p><blockquote><p></p><ul><li>c</li></ul></blockquote>d</blockquote>',
      `<h2>a</h2>${quote('b')}<ul><li>c</li></ul>${quote('d')}`,
    ],
  ]
  for (const [given, saved] of cases) {
    await word.call('setupText', given, 'html')
    expect.soft(await stored(word)).toBe(saved)
    // The saved form must itself survive being read, or a document would change a little with
    // every save.
    await word.call('testIO', 'html')
    expect.soft(await stored(word), 'the second save').toBe(saved)
  }
})

test('a text of some thousand cells, pictures or formulas is opened and saved', async ({
  openWord,
}) => {
  test.slow()
  // The markup leaves its tags open, so the parser has to close them. The pieces are counted
  // before and after, as the saved tags may carry attributes that the given ones lack.
  const cases = [
    { format: 'html', given: `<table><tr>${'<td>a'.repeat(15_000)}`, piece: /<td/g },
    { format: 'html', given: `<p>${'<img src="x:">'.repeat(7000)}`, piece: /<img src="x:">/g },
    { format: 'md', given: '$ a^2 $ b\n'.repeat(3000), piece: /\$ a\^2 \$ b/g },
  ] as const
  for (const { format, given, piece } of cases) {
    const word = await openWord(given, format)
    const count = given.match(piece)?.length
    expect((await stored(word, format)).match(piece)).toHaveLength(count ?? 0)
  }
})

test('a text that would take too long to draw is edited and saved as its source', async ({
  openWord,
  page,
}) => {
  const row = '| a | *b* |\n'
  const table = `${row}|---|---|\n${row.repeat(9000)}`
  const cases = [
    ['md', table],
    ['md', `a${'\n'.repeat(50_000)}b`],
    ['html', '<p>a'.repeat(20_000)],
  ] as const
  for (const [format, given] of cases) {
    const word = await openWord(given, format)
    // Compared to a boolean, so that a failure does not print the whole text.
    expect((await stored(word, format)) === given).toBe(true)
    // The caret is at the end after opening, so the source must grow by this one letter and change
    // nowhere else.
    await page.keyboard.type('c')
    expect((await stored(word, format)) === `${given}c`).toBe(true)
  }

  // The entry editor takes Markdown, too, but saves HTML.
  const word = await openWord()
  await word.call('setupText', table, 'md')
  // Table, row and header cell open at 0, 1 and 2, so 3 is the start of the first cell, and `a`
  // becomes `ca`.
  await word.call('requestFocusAt', 3)
  await page.keyboard.type('c')
  await word.call('setupDraft', await word.call('draft'))
  const saved = await stored(word)
  expect(saved.slice(0, 100)).toMatch(/^<table><tbody><tr><th[^>]*><p>ca<\/p>/)
  // The header row and the 9,000 rows under it each hold one `*b*`.
  expect(saved.match(/<em>b<\/em>/g)).toHaveLength(9001)
  await word.call('setupText', 'plain', 'md')
  expect(await stored(word)).toBe(p('plain'))
})

test('inserted and pasted markup is read like a loaded one', async ({ openWord }) => {
  const word = await openWord()
  await word.call('insert', 'content', 'salt &amp; <span>pepper</span>')
  expect(await stored(word)).toBe(p('salt &amp; pepper'))

  const given = '<p>a</p><blockquote><h2>b</h2><p>c</p></blockquote><p>d</p>'
  const saved = `${p('a')}<h2>b</h2>${quote('c')}${p('d')}`
  await word.call('setupText', '', 'html')
  // The quotation loses its heading here just as it does on loading, and the paste further down
  // must give the same.
  await word.call('insert', 'content', given)
  expect(await stored(word)).toBe(saved)

  await word.call('setupText', '', 'html')
  await pasteHtml(word, given)
  expect(await stored(word)).toBe(saved)
})

/**
 * Sends a copy event of its own and returns what the editor wrote into it for one type. The system
 * clipboard is not touched, and a type that was not written gives an empty text.
 */
const copyAs = ({ page }: WordFrame, type: string) =>
  page.locator('.text2').evaluate((surface, type) => {
    const clipboardData = new DataTransfer()
    surface.dispatchEvent(new ClipboardEvent('copy', { clipboardData }))
    return clipboardData.getData(type)
  }, type)

test('plain text is copied and pasted line by line', async ({ openWord, page }) => {
  const word = await openWord(
    '<ul><li>a<ol><li>b</li><li>c</li></ol></li></ul><ul class="task"><li>d</li></ul><p>e</p><p></p><p>  f<br>g</p>',
  )
  // A key's selection reaches the editor a moment after the key.
  const expectCopied = (text: string) => expect.poll(() => copyAs(word, 'text/plain')).toBe(text)
  await page.keyboard.press('ControlOrMeta+a')
  const copied = await copyAs(word, 'text/plain')
  // Each level of a list is indented by two blanks, a task gets a box, the empty paragraph gives
  // an empty line, and the break in the last paragraph ends a line like a paragraph does.
  expect(copied).toBe('- a\n  1. b\n  2. c\n[ ] d\ne\n\n  f\ng')

  await caretAfter(word, 'a')
  // Selects from the start of the caret's line to the end of the next one.
  for (const key of ['Home', 'Shift+ArrowDown', 'Shift+End']) await page.keyboard.press(key)
  await expectCopied('a\n1. b')
  await caretAfter(word, 'b')
  for (const key of ['Home', 'Shift+ArrowDown', 'Shift+End']) await page.keyboard.press(key)
  await expectCopied('1. b\n2. c')
  for (const key of ['Shift+ArrowDown', 'Shift+End']) await page.keyboard.press(key)
  // The selection of before is stretched to the task. It now leaves the outer list, so the
  // numbered lines get their indent back, although `a` is not selected.
  await expectCopied('  1. b\n  2. c\n[ ] d')

  await word.call('setupText', '', 'html')
  await paste(word, { 'text/plain': copied })
  // Markers and indents come back as plain words: eight lines become eight paragraphs, and `f` and
  // `g` are no longer joined by a break.
  expect(await stored(word)).toBe(copied.split('\n').map(p).join(''))
})

test('blanks and empty lines show where they are pasted in other programs', async ({
  openWord,
  page,
}) => {
  const text = p('  a  b') + p('') + p('c')
  const word = await openWord(text)
  await page.keyboard.press('ControlOrMeta+a')
  const copied = await copyAs(word, 'text/html')
  // Lays the copied markup out in a bare element, as another program would. It has to be attached
  // to the page, since `innerText` of an element that is not rendered ignores layout and would not
  // collapse blanks.
  const shown = await page.evaluate((html) => {
    const elsewhere = document.createElement('div')
    elsewhere.innerHTML = html
    document.body.append(elsewhere)
    const { innerText } = elsewhere
    elsewhere.remove()
    return innerText
  }, copied)
  // `innerText` sets two line feeds between paragraphs, so up to two count as the end of a line
  // and more as an empty line in between.
  expect(shown.replace(/\n+/g, (ends) => (ends.length > 2 ? '\n\n' : '\n'))).toBe('  a  b\n\nc')

  await word.call('setupText', '', 'html')
  await pasteHtml(word, copied)
  expect(await stored(word)).toBe(text)
})

test('asterisks in pasted markup stay, also beside an address', async ({ openWord }) => {
  const word = await openWord()
  const text = 'Tax *) 5 on 2 *) see `a` and'
  await pasteHtml(word, `<p>${text} https://example.org/</p>`)
  // Ends at the address, as the link may carry further attributes.
  expect(await stored(word)).toContain(`${text} <a href="https://example.org/"`)
})

test('lists, highlights and empty lines of office suites are pasted as such', async ({
  openWord,
}) => {
  const word = await openWord()
  // A list line as office suites copy it: a paragraph whose style names the list and the level,
  // with the marker written out in a span that is to be ignored.
  const item = (list: string, marker: string, text: string) =>
    `<p style="text-indent: -18pt; mso-list: ${list} lfo1"><![if !supportLists]><span><span style="mso-list: Ignore">${marker}<span>&nbsp;&nbsp; </span></span></span><![endif]>${text}</p>\n\n`
  // In the first case level 2 goes into the item before it, and the change from l0 to l1 starts a
  // new list, whose marker `3.` gives the start number. A list lying directly in a list moves into
  // the item before it. A heading stays a heading in spite of its list style. White and the pale
  // page background are dropped as highlights, while yellow stays.
  const cases: [given: string, saved: string][] = [
    [
      item('l0 level1', '·', 'a') + item('l0 level2', 'o', 'b') + item('l1 level1', '3.', 'c'),
      '<ul><li>a<ul><li>b</li></ul></li></ul><ol start="3"><li>c</li></ol>',
    ],
    [
      '<ol><li style="mso-list: l0 level1 lfo1">a</li><ol><li style="mso-list: l0 level2 lfo1">b</li></ol></ol>',
      '<ol><li>a<ol><li>b</li></ol></li></ol>',
    ],
    ['<h1 style="mso-list: l0 level1 lfo1">a</h1>', '<h1>a</h1>'],
    ['<ol><li value="3">a</li><li>b</li></ol>', '<ol start="3"><li>a</li><li>b</li></ol>'],
    [
      '<blockquote type="cite"><pre wrap="" class="moz-quote-pre">a\n  b\n</pre></blockquote><pre class="moz-signature">-- \nc</pre>',
      `<blockquote>${p('a<br>\u{a0} b')}</blockquote>${p('-- <br>c')}`,
    ],
    [
      '<p><span style="background: yellow; mso-highlight: yellow">a</span><span style="background-color: white">b</span></p>',
      p('<span style="background-color: yellow;">a</span>b'),
    ],
    [
      '<span style="background-color: rgb(253, 246, 227); display: inline !important; float: none;">a</span>',
      p('a'),
    ],
    [
      '<b>a <span style="font-weight: normal">b</span></b><b style="font-weight: normal">c</b>',
      p('<strong>a </strong>bc'),
    ],
    ['<p>a\vb\u2028c</p>', p('a<br>b<br>c')],
    [
      '<p><span style="background: yellow">a<br></span><font face="Arial">b<br><br></font>c</p>',
      p('<span style="background-color: yellow;">a</span><br>b<br><br>c'),
    ],
    ['<p>a</p>\n<p><br/>\n\n</p>\n<p>b<br/>\n</p>', p('a') + p('') + p('b')],
  ]
  for (const [given, saved] of cases) {
    // Emptied first, so that the paste does not join the words of the case before.
    await word.call('setupText', '', 'html')
    await pasteHtml(word, given)
    expect.soft(await stored(word)).toBe(saved)
  }
})

test('thousands of lines that end in a separator are pasted at once', async ({ openWord }) => {
  const word = await openWord()
  const lines = Array.from({ length: 5000 }, (_, line) => `line ${line}`)
  // Plain text is split at U+2028 into paragraphs, while the same sign inside a pasted HTML
  // paragraph becomes a break.
  await paste(word, { 'text/plain': lines.join('\u2028') })
  expect(await stored(word)).toBe(lines.map((line) => p(line)).join(''))
})

test('what pages draw or only lay out is pasted as words', async ({ openWord }) => {
  const word = await openWord()
  // An emoji in the alt text replaces its picture if the picture is inline data or has the class
  // `emoji`; with neither, or with `12` as its text, the picture stays. Children of a flex or grid
  // box get a blank between them, as nothing else would part their words, but a comment does not
  // divide `cd`, and code gets no blank.
  const cases: [given: string, saved: string][] = [
    ['a <img alt="👩🏽‍🚀" src="data:image/gif;base64,R0lGODlh"> b', p('a 👩🏽‍🚀 b')],
    ['<img class="emoji" alt="1️⃣🇵🇹" src="https://example.org/1.png">', p('1️⃣🇵🇹')],
    [
      '<img alt="❤️" src="https://example.org/a.png">',
      p('<img src="https://example.org/a.png" alt="❤️">'),
    ],
    ['<img class="emoji" alt="12" src="/a.png">', p('<img src="/a.png" alt="12">')],
    [
      '<video src="https://a.example/b"></video>',
      p('<a href="https://a.example/b">https://a.example/b</a>'),
    ],
    [
      '<div style="display: flex"><span>a</span><b>b</b>\n<i>c</i></div>',
      p('a <strong>b</strong> <em>c</em>'),
    ],
    [
      '<p style="display: grid">a<b>b</b>c<!-- -->d <a style="display: inline-flex">e<svg></svg></a></p>',
      p('a <strong>b</strong> cd e'),
    ],
    ['<div>a<small style="display: block">b</small></div>', p('a') + p('b')],
    [
      '<ul><li><label style="display: flex"><br><input type="checkbox" checked>a<i>b</i></label></li></ul>',
      '<ul class="task"><li data-checked="true">a <em>b</em></li></ul>',
    ],
    [
      '<pre><span style="display: flex"><i>a</i><i>(b)</i></span></pre>',
      '<pre><code>a(b)</code></pre>',
    ],
  ]
  for (const [given, saved] of cases) {
    await word.call('setupText', '', 'html')
    await pasteHtml(word, given)
    expect.soft(await stored(word)).toBe(saved)
  }
})

test('a paste brings colours but not the ink of its page', async ({ openWord, page }) => {
  const word = await openWord()
  // Types a letter after the paste, so that a colour left behind at the caret would show as well.
  const pasted = async (color: string) => {
    await word.call('setupText', '', 'html')
    await pasteHtml(word, `<span style="font-size: 9px; color: ${color};">a</span>`)
    await page.keyboard.type('b')
    return stored(word)
  }
  // Black, white and greys count as ink, even one with a slight tint, as in the last of them.
  for (const ink of ['rgb(0, 0, 0)', '#fff', 'rgba(32, 33, 36, 0.9)', 'oklch(0.3 0.04 260)']) {
    expect.soft(await pasted(ink), ink).toBe(p('ab'))
  }
  // The third value closes the attribute and opens a second span inside the first, whose `inherit`
  // must still lead to navy.
  for (const color of ['navy', 'navy !important', 'navy"><span style="color: inherit']) {
    expect.soft(await pasted(color), color).toBe(p('<span style="color: navy;">ab</span>'))
  }

  const blue = 'color: #569cd6'
  const cases: [given: string, saved: string][] = [
    // A code editor, a dark page's paragraph, words out of one, and a mail.
    [
      `<div style="color: #d4d4d4; background-color: #1e1e1e"><span style="${blue}">a</span></div>`,
      'a',
    ],
    [
      `<p style="color: rgb(238, 238, 238)"><a href="x:y" style="${blue}">a</a></p>`,
      '<a href="x:y">a</a>',
    ],
    [`<span style="${blue}; background-color: #002451; float: none">a</span>`, 'a'],
    [`<table><tr><td bgcolor="#103050"><font color="#569cd6">a</font></table>`, 'a'],
    // What comes with its own background.
    [
      '<p style="color: white"><span style="background: yellow; color: red">a</span></p>',
      '<span style="color: red;"><span style="background-color: yellow;">a</span></span>',
    ],
    [
      '<span style="background: blue; color: white">a</span>',
      '<span style="color: white;"><span style="background-color: blue;">a</span></span>',
    ],
  ]
  for (const [given, saved] of cases) {
    await word.call('setupText', '', 'html')
    await pasteHtml(word, given)
    expect.soft(await stored(word), given).toContain(`>${saved}</`)
  }

  // Black from elsewhere is dropped as ink, but a colour that the document itself had must survive
  // a cut and paste.
  const own = p('<span style="color: black;">own</span>')
  await word.call('setupText', own, 'html')
  for (const key of ['a', 'x', 'v']) await page.keyboard.press(`ControlOrMeta+${key}`)
  expect(await stored(word)).toBe(own)
})

test('a Markdown entry loses nothing in the HTML schema', async ({ openWord, page }) => {
  const word = await openWord()
  await word.call('setupText', await sample('tour.md'), 'md')
  for (const source of [
    'id: marsh2019',
    '\\cos(\\omega t)',
    '[^1]: Unless',
    '@marsh2019',
    '{d^3}',
  ]) {
    await expect(page.locator('.text2')).toContainText(source)
  }
  const saved = await stored(word)
  // Formulas, references, footnotes and citations are saved as elements that name their type.
  for (const type of ['inline-tex', 'block-tex', 'reference', 'footnote', 'citation']) {
    expect(saved).toContain(`data-type="${type}"`)
  }
  await word.call('setupText', '**a $b$**', 'md')
  expect(await stored(word)).toContain('data-type="inline-tex"')
})

test('a load that fails rejects and leaves the document alone', async ({ openWord, page }) => {
  const word = await openWord('kept')
  // The converter is requested when Markdown is set, so blocking it here, after the page has
  // opened, makes that load fail.
  await page.route('**/markdownToEditorHtml*', (route) => route.abort())
  await expect(word.call('setupText', 'other', 'md')).rejects.toThrow()
  // The one message belongs to the opening; the failed load must not report a handled text.
  expect(await word.sent('textHandled')).toHaveLength(1)
  expect(await stored(word)).toBe(p('kept'))
})

test('a save waits for the picture of a glyph', async ({ openWord, page }) => {
  const word = await openWord()
  await stored(word)
  await page.evaluate(async () => {
    const { commands } = window as unknown as { commands: WordTestCommands }
    const blob = URL.createObjectURL(new Blob(['glyph'], { type: 'image/png' }))
    const source = `<source srcset="${blob}" type="image/x-apple-adaptive-glyph">`
    // Inserting is not awaited, and the save follows in the same call, so the picture has no time
    // to be read in between. A blob address dies with its page and would be worthless in a saved
    // text.
    commands.insert('content', `<picture>${source}<img src="${blob}"></picture>`)
    await commands.content('save', 'html')
  })
  const { data } = (await word.last<{ data: string }>('content'))!
  // `Z2x5cGg=` is `glyph` in Base64. It must stand in for both addresses, the one in `srcset` and
  // the one in `src`.
  expect(data.match(/"data:image\/png;base64,Z2x5cGg="/g)).toHaveLength(2)
})

test('nothing in an entry runs or navigates', async ({ openWord, page }) => {
  const run = 'window.ran=true'
  const word = await openWord(
    `<script>${run}</script><img src="/x" onerror="${run}"><svg onload="${run}"></svg>` +
      `<iframe srcdoc="<script>parent.ran=true</script>"></iframe>` +
      `<p onclick="${run}"><a href="javascript:${run}">script</a> <a href="/away">away</a></p>`,
  )
  await word.call('configureEditable', false)
  await page.getByText('away').click()
  // Once the picture is marked as failed, its error event has fired, so a handler left on it would
  // have run before the check below.
  await expect(page.locator('img.mediaFail')).toBeVisible()

  expect(await stored(word)).toBe(p('<img src="/x">') + p('script <a href="/away">away</a>'))
  expect(await page.evaluate(() => 'ran' in window)).toBe(false)
})

test('a plain entry loads no renderer', async ({ openWord, page }) => {
  const requested: string[] = []
  // Listens before the document is opened, so that requests made while the page loads are caught,
  // too.
  page.on('request', (request) => requested.push(request.url()))
  await stored(await openWord(await sample('tour.html')))
  expect(
    requested.filter((url) =>
      /katex|typeset|mermaid|markmap|AbcNotation|smiles|markdown/i.test(url),
    ),
  ).toEqual([])
})
