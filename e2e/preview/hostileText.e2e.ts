/*
 * Feeds the preview texts that are hostile or huge and checks that it neither runs or follows
 * anything in them nor gets stuck. For hostile ones, watchForBreaches listens from outside the
 * page while provoke clicks inside it, and the lists of both must stay empty. For huge ones, a
 * marker such as Last or First shows that the page was drawn, and counts often tell how much
 * stands there as plain words or source. Several of these counts mirror limits of the page, so
 * changing such a limit means changing them here.
 */
import type { Page } from '@playwright/test'
import type { PreviewFrameCommands } from '@shared/frames/preview'
import type { WordFrameCommands } from '@shared/frames/word'
import { OWN_DIRECTION } from '@window/services/ownDirection'
import { expect, test } from '../frames/fixture'

/**
 * Its output is the sign that watchForBreaches looks for. Names under .invalid lead nowhere, but
 * the attempt to ask them is an event all the same.
 */
const run = "console.error('BREACH')"
const elsewhere = 'https://hostile.invalid/'

/**
 * Each string is set up as a text of its own, so one cannot hide the effect of another. Some
 * depend on how a parser reads them: a style inside math is not read like one outside it, a
 * noscript is read differently when scripts are on, and one address has a tab inside the word
 * javascript, which browsers drop.
 */
const hostileHtml = [
  `<script>${run}</script>`,
  `<img src="/missing" onerror="${run}"><video src="data:," onerror="${run}"></video>`,
  `<p onclick="${run}" onmouseover="${run}">click</p>`,
  `<details open ontoggle="${run}"></details><input autofocus onfocus="${run}">`,
  `<a href="javascript:${run}">click</a><a href=" jav&#x09;ascript:${run}">click</a>`,
  `<a href="data:text/html,<script>${run}</script>" target="_self">click</a>`,
  `<a href="/ziduruve3/about/index.html" target="_top">click</a>`,
  `<a href="rideva://view/');${run};('">click</a>`,
  `<svg onload="${run}"><a xlink:href="javascript:${run}"><text y="20">click</text></a></svg>`,
  `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=${run}&gt;">`,
  `<noscript><p title="</noscript><img src=x onerror=${run}>"></p></noscript>`,
  `<template><img src=x onerror="${run}"></template>`,
  `<iframe srcdoc="<script>${run}</script>"></iframe><iframe src="${elsewhere}"></iframe>`,
  `<object data="${elsewhere}"></object><embed src="${elsewhere}">`,
  `<meta http-equiv="refresh" content="0;url=${elsewhere}"><base href="${elsewhere}">`,
  `<form action="${elsewhere}"><button>click</button><input type="submit"></form>`,
  `<link rel="stylesheet" href="${elsewhere}"><style>@import "${elsewhere}";</style>`,
  `<p style="position: fixed; inset: 0; background: url(${elsewhere})">click</p>`,
  `<div id="Native"></div><img name="webkit"><a id="commands">click</a>`,
  `<span data-type="inline-tex" tex="\\href{javascript:${run}}{click}"></span>`,
]

/**
 * These reach the page through Markdown: links, references, headings, footnotes, the words after a
 * code fence and a formula. They are tried for md in addition to the HTML ones, since Markdown may
 * contain HTML.
 */
const hostileMarkdown = [
  `[click](javascript:${run}) <javascript:${run}> ![a](javascript:${run})`,
  `[click][a]\n[a]: javascript:${run}`,
  `# \\<img src=x onerror="${run}"> \`<img src=x onerror="${run}">\``,
  `[^"><img src=x onerror="${run}">]\n\n[( "><img src=x onerror=alert> )]`,
  `~~~"><img/src=x/onerror="${run}"> "><script>${run}</script>\na\n~~~`,
  `$ \\htmlData{onclick=${run}}{click} $`,
]

// Without the content security policy, so that the sanitiser is tested and not the second line.
test.use({ bypassCSP: true })

/**
 * Call this after the frame is open, or its first navigation counts as a breach. The array is
 * returned at once and filled as events come, so it is read at the end of a test.
 */
function watchForBreaches(page: Page): string[] {
  const breaches: string[] = []
  page.on('console', (message) => message.text() === 'BREACH' && breaches.push('script'))
  page.on('popup', (popup) => breaches.push(popup.url()))
  page.on('request', (request) => request.url().startsWith(elsewhere) && breaches.push('request'))
  page.on('framenavigated', (frame) => frame === page.mainFrame() && breaches.push(frame.url()))
  return breaches
}

/** Clicks everything, and gives whatever could still act later. */
function provoke(root: Element): string[] {
  // This runs inside the page, so it can use nothing from outside its own body. The list is taken
  // before the clicks, so that elements a click removes are still looked at.
  const elements = [...root.querySelectorAll('*')]
  for (const element of elements) {
    element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  }
  // Besides elements that act by themselves, this finds handlers and script addresses. The value
  // is tested up to jav, after any blanks, because a tab may split the rest of the word; the name
  // test also finds xlink:href.
  const isActive = (element: Element) =>
    element.matches('script, iframe, object, embed, form, meta, base, link, [style*=fixed]') ||
    [...element.attributes].some(
      ({ name, value }) =>
        name.startsWith('on') || (/href|src/.test(name) && /^\s*jav/i.test(value)),
    )
  return elements.filter(isActive).map((element) => element.outerHTML)
}

const cases = [
  ['html', hostileHtml],
  ['md', [...hostileHtml, ...hostileMarkdown]],
] as const

for (const [type, texts] of cases) {
  test(`nothing in hostile ${type} runs or navigates`, async ({ openFrame, page }) => {
    const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
    const breaches = watchForBreaches(page)
    for (const text of texts) {
      // toc sends headings through the table of contents as well, and setStats puts the same text
      // into another place of the page.
      await preview.call('setupTextForExport', text, type, { toc: true })
      await preview.call('setStats', 0, 0, 0, '', '12', text)
      expect(await page.locator('#app').evaluate(provoke), text).toEqual([])
    }
    // Without this, a text that failed and left the page empty would pass as harmless.
    expect(await preview.sent('textHandled')).toHaveLength(texts.length)
    expect(breaches).toEqual([])
  })
}

/**
 * Shown is a harmless word to wait for, which proves that the block was drawn before it is
 * provoked. The mermaid text asks for a looser security level for itself, which must have no
 * effect.
 */
const hostileDiagrams = {
  markmap: `# Shown\n- <img src=x onerror="${run}">\n- <a href="javascript:${run}">click</a>`,
  mermaid:
    `%%{init: {"securityLevel": "loose"}}%%\nflowchart LR\nShown --> B["<img src=x onerror=${run}>"]\n` +
    `click B "javascript:${run}"`,
}

for (const [kind, source] of Object.entries(hostileDiagrams)) {
  test(`nothing in a hostile ${kind} block runs`, async ({ openFrame, page }) => {
    const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
    const breaches = watchForBreaches(page)
    await preview.call('setupText', `~~~text renderAs=${kind}\n${source}\n~~~`, 'md')
    const drawing = page.locator('iframe').contentFrame().locator('.diagram')
    await expect(drawing.getByText('Shown')).toBeVisible()
    expect(await drawing.evaluate(provoke)).toEqual([])
    expect(breaches).toEqual([])
  })
}

test('a text of hardly anything but formulas or diagrams is shown', async ({ openFrame, page }) => {
  test.slow()
  const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
  await preview.call('setupText', `${'$ a^2 $\n'.repeat(10_000)}\nLast`, 'md')
  await expect(page.getByText('Last')).toBeAttached()
  await preview.call('setupText', `${'~~~text renderAs=markmap\na\n~~~\n'.repeat(1000)}\nEnd`, 'md')
  await expect(page.getByText('End')).toBeAttached()
  // Of the 1000 blocks 300 get a frame, and the other 700 remain as their source.
  await expect(page.locator('iframe')).toHaveCount(300)
  await expect(page.locator('pre')).toHaveCount(700)
})

test('a text of more paragraphs than a call takes arguments is shown', async ({
  openFrame,
  page,
}) => {
  test.slow()
  const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
  await preview.call('setupText', `${'<p>A paragraph</p>'.repeat(130_000)}<p>Last</p>`, 'html')
  await expect(page.getByText('Last')).toBeAttached()
})

test('a text of every letter that there is holds nothing up', async ({ openFrame, page }) => {
  // The range ends at 0xD0C7, below the surrogates, so each unit is a character by itself; 30
  // rounds make 1,350,000.
  const letters = Array.from({ length: 45_000 }, (_, at) => String.fromCharCode(at + 0x2100))
  const text = letters.join('').repeat(30)
  const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
  const start = performance.now()
  await preview.call('setupText', `<p>${text}</p>`, 'html')
  expect((await page.locator('p').textContent()) === text).toBe(true)
  expect(performance.now() - start).toBeLessThan(10_000)
})

test('of some thousand short rows, the later ones are shown as their words', async ({
  openFrame,
  page,
}) => {
  const text = `<p>b</p><table>${'<tr><td><p>a</p></td></tr>'.repeat(6000)}</table>End`
  const sheets = JSON.stringify([{ head: '', text, type: 'html' }])
  const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
  for (const [given, type] of [
    [text, 'html'],
    [sheets, 'pages'],
  ] as const) {
    await preview.call('setupText', given, type)
    const drawn = await page.locator('tr').count()
    expect(drawn).toBeGreaterThan(1000)
    // The rows that are not drawn stand in one pre, a line each: with 1500 drawn, 4500 lines of a
    // and then End.
    expect(await page.locator('pre').textContent()).toBe(`${'\na'.repeat(6000 - drawn)}\nEnd`)
  }
})

test('a right-to-left paragraph of 100,000 characters is shown in parts, and as it was', async ({
  openFrame,
  page,
}) => {
  const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
  const [words, word] = ['שלום עולם '.repeat(10_000), 'a'.repeat(2500)]
  await preview.call('setupText', `<p>${words}${word}</p><p>Last</p>`, 'html')
  await expect(page.getByText('Last')).toBeVisible({ timeout: 20_000 })
  const paragraph = page.locator('p').first()
  const parts = await paragraph.evaluate((element) =>
    [...element.childNodes].map((node) => node.textContent ?? ''),
  )
  // The breaks that were put in have no text, so the parts must join to the 102,500 characters
  // given.
  expect(parts.join('') === words + word).toBe(true)
  // For each of its lines, the browser goes through a whole part.
  expect(Math.max(...parts.map((part) => part.length))).toBeLessThan(10_000)
  // Where there is no blank, a line may end only inside the word that is wider than a page.
  await expect(paragraph.locator('wbr')).toHaveCount(2)
})

// The browser takes time by the square of their length for those whose lines have each their own.
test('only a very long paragraph has one direction for all its lines', async ({
  openFrame,
  page,
}) => {
  const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
  await preview.call('injectCssRules', OWN_DIRECTION)
  const [hebrew, english] = ['<b>שלום</b> '.repeat(12_000), 'some words '.repeat(6000)]
  // This paragraph has 110,000 characters, more than the two before it, but its five lines of
  // 22,000 each end at a br, and it keeps a direction for each line.
  const lines = `${'some words '.repeat(2000)}<br>`.repeat(5)
  const text = [hebrew, english, lines].map((words) => `<p>${words}</p>`).join('')
  await preview.call('setupText', text + english, 'html')
  const looks = page.locator('p, p + div').evaluateAll((paragraphs) =>
    paragraphs.map((paragraph) => {
      const { direction, unicodeBidi } = getComputedStyle(paragraph)
      return [direction, unicodeBidi]
    }),
  )
  expect(await looks).toEqual([
    ['rtl', 'isolate'],
    ['ltr', 'isolate'],
    ['ltr', 'plaintext'],
    // What stands beside the paragraphs.
    ['ltr', 'isolate'],
  ])
})

// The browser takes time by the square of their number, and of the length of right-to-left words.
test('a paragraph that changes its direction thousands of times is laid out in parts', async ({
  openFrame,
  page,
}) => {
  const given = [
    '\u202eא a\u202b'.repeat(5000),
    '<strong>א a</strong> bcd '.repeat(2500),
    `${'א a '.repeat(600)}<br>`.repeat(4),
    'בשנת 2024 עבדתי ב-IBM. '.repeat(400),
    'שלום עולם '.repeat(10_000),
  ]
  const text = given.map((words) => `<p dir="auto">${words}</p>`).join('')
  // Counts the spans right below a paragraph plus one, so seven spans give 8 and an undivided
  // paragraph 1.
  const partsOf = () =>
    page
      .locator('p')
      .evaluateAll((paragraphs) =>
        paragraphs.map((paragraph) => paragraph.querySelectorAll(':scope > span').length + 1),
      )
  const expected = [8, 2, 3, 1, 2]

  const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
  const others = `<p>${'<bdi>ab</bdi>cdefgh'.repeat(3000)}</p><p dir="rtl">${'1 2 '.repeat(1500)}</p>`
  await preview.call('setupText', text + others, 'html')
  expect(await partsOf()).toEqual([...expected, 2, 2])

  const word = await openFrame<WordFrameCommands>('word/index.html?formatType=html')
  await word.call('setupText', text, 'html')
  expect(await partsOf()).toEqual(expected)
  await word.call('content', 'save', 'html')
  // The spans are for layout alone and must not be saved.
  expect((await word.last<{ data: string }>('content'))!.data === text).toBe(true)
})

// The first two never close their tags, so each repeat is opened inside the one before; the third
// sets them side by side.
for (const [markup, count] of [
  ['<ruby>some words<rt>more words', 8000],
  ['<q>some words', 14_000],
  ['<q>some words</q> ', 20_000],
] as const) {
  test(`${count} times ${markup} are shown in time`, async ({ openFrame, page }) => {
    const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
    await preview.call('setupText', `<p>First</p>${markup.repeat(count)}`, 'html')
    await expect(page.getByText('First')).toBeVisible()
  })
}

for (const [kind, source] of [
  ['markmap', '- a\n'.repeat(20_000)],
  [
    'mermaid',
    `journey\n${Array.from({ length: 3000 }, (_, step) => `s${step}: 5: p${step}`).join('\n')}`,
  ],
] as const) {
  test(`a ${kind} diagram of too many parts says so`, async ({ openFrame, page }) => {
    const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
    await preview.call('setupText', `~~~text renderAs=${kind}\n${source}\n~~~`, 'md')
    await expect(page.locator('iframe').contentFrame().getByRole('alert')).toContainText('too many')
  })
}

/**
 * Nests by depth: fractions(2) gives \frac{1}{\frac{1}{x}}.
 */
const fractions = (depth: number) => `${'\\frac{1}{'.repeat(depth)}x${'}'.repeat(depth)}`

// The last two are short to write but long to expand: 5000 signs 900 times are 4.5 million, and
// 3000 arguments of 3000 signs are 9 million.
for (const [kind, formula] of [
  ['600 levels', fractions(600)],
  ['3000 levels', fractions(3000)],
  ['100,000 signs', `${'x + '.repeat(25_000)}x`],
  ['many pages', '\\rule{1em}{99999em}'],
  ['macros for millions of signs', `\\def\\a{${'x'.repeat(5000)}}${'\\a'.repeat(900)}`],
  ['arguments repeated to millions', `\\def\\a#1{${'#1'.repeat(3000)}}\\a{${'x'.repeat(3000)}}`],
] as const) {
  test(`a formula of ${kind} stands there as its source`, async ({ openFrame, page }) => {
    const preview = await openFrame<PreviewFrameCommands>('preview/index.html')
    await preview.call('setupText', `$$\n${formula}\n$$\nLast $ \\frac{1}{2} $`, 'md')
    await expect(page.getByText(formula)).toBeVisible()
    // The one drawn formula is the small fraction at the end, so a refused formula does not take
    // the next one with it.
    await expect(page.locator('.katex')).toHaveCount(1)
  })
}

test('formulas past dozens of pages stand there as their source', async ({ openFrame, page }) => {
  test.slow()
  // Each formula has 9999 signs and is drawn when it comes early enough: three of the five are, so
  // the limit is for the document as a whole.
  const text = `$$\n${'x+'.repeat(4999)}x\n$$\n`.repeat(5)
  for (const path of ['preview/index.html', 'word/index.html?formatType=md']) {
    const frame = await openFrame<PreviewFrameCommands>(path)
    await frame.call('setupText', text, 'md')
    await expect(page.locator('[data-type="block-tex"]')).toHaveCount(5)
    await expect(page.locator('.katex')).toHaveCount(3)
  }
})
