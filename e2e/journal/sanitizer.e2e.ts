/*
 * Runs two source modules inside a browser page and compares the markup they return, mostly as
 * exact strings. Each test first loads its module, which puts a global into that page, and then
 * calls it through `page.evaluate`; only strings and lists of strings cross over. The first test
 * works through two tables of cases, while most of the others build oversized input and pin down
 * what is still left as it was and what changes beyond that.
 */
import { expect, test } from '../frames/fixture'
import { loadModule } from './loadModule'

/**
 * Exists in the page, not in Node, so it can be used only within callbacks given to
 * `page.evaluate`. The name must equal the last argument of `loadModule`.
 */
declare const sanitizer: { sanitizeHtml(html: string): string }
declare const messages: { renderMessageMarkdown(text: string): string }

/**
 * Input and expected output at once, so each entry has to be written just as the browser
 * serialises it: double quotes, `&lt;` in text, explicit end tags and `tbody`.
 */
const KEPT = [
  '<p dir="auto"><strong>a</strong><u>b</u><span style="color: rgb(1, 2, 3);">c</span></p>',
  '<ul class="task"><li data-checked="true">a</li></ul><ol start="3"><li value="7">b</li></ol>',
  '<li data-type="taskItem"><label><input type="checkbox" checked="checked"></label></li>',
  '<pre meta="renderAs=mermaid"><code class="language-js">a &lt; b</code></pre>',
  '<div style="page-break-after: always;"></div>',
  '<table><tbody><tr><td colspan="2" colwidth="90" align="right">a</td></tr></tbody></table>',
  '<mark data-color="red" style="background-color: red; color: unset;">a</mark>',
  '<span data-type="inline-tex" tex="f: a^2"></span><div data-type="footnote" name="title"></div>',
  '<span data-type="citation" name="@a;@b" wrapped="true"></span>',
  '<a href="rideva://view/sync-1/2">a</a><a href="mailto:a@b.test">b</a><a href="#top">c</a>',
  '<img src="rideva-files://fetch/a.jpg" alt="a"><img src="qk://a">',
  `<picture><source srcset="data:image/heic;base64,AAAAGGZ0eXBoZWlj${'A'.repeat(28)}" type="image/x-apple-adaptive-glyph"></picture>`,
]

/**
 * Maps input to expected output. Styles are cut by declaration: of `position`, `color` and
 * `background` only `color:red` is left, and the attribute goes when nothing remains. Addresses
 * without a scheme get `https:`, and a password field turns into a checkbox.
 */
const CLEANED = {
  '<p onclick="x()">a</p><script>x()</script><style>*{}</style>': '<p>a</p>',
  '<img src="x" onerror="x()" name="cookie">': '<img>',
  '<a href=" java\nscript:x()">a</a><a href="file:///etc">b</a>': '<a>a</a><a>b</a>',
  '<a href="data:image/svg+xml,x">a</a><a href="/ziduruve3/">b</a>': '<a>a</a><a>b</a>',
  '<a href="x-apple.systempreferences:x">a</a>': '<a>a</a>',
  '<a href="//a.test/b">a</a><img src="//a.test/c">':
    '<a href="https://a.test/b">a</a><img src="https://a.test/c">',
  '<img srcset="https://a.test/b 1x,data:image/svg+xml,c 2x">': '<img>',
  '<iframe srcdoc="x"></iframe><object data="x"></object><svg onload="x()"></svg>': '',
  '<form action="https://a.test"><input type="password"></form>': '<input type="checkbox">',
  '<p style="position:fixed;color:red;background:url(//a.test)">a</p>':
    '<p style="color:red">a</p>',
  '<p style="background:\\75rl(//a.test)">a</p>': '<p>a</p>',
  '<p style="text-shadow:0 0 200px red;text-indent:1em">a</p>': '<p style="text-indent:1em">a</p>',
  '<p style="margin-top:9999px;padding:1e9px;height:calc(9px*999*999);color:#1e9000">a</p>':
    '<p style="color:#1e9000">a</p>',
  '<table height="99999"></table>': '<table></table>',
  '<style>*{}</style><col>a<body class="b">c': 'ac',
  '<a href="https://a.test" target="_top">a</a>':
    '<a href="https://a.test" target="_blank" rel="noopener noreferrer nofollow">a</a>',
}

test('the sanitiser keeps documents whole and removes whatever could act', async ({ page }) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  // `map` also passes the index and the list, so a second parameter added to `sanitizeHtml` would
  // receive the index here.
  const sanitize = (list: string[]) => page.evaluate((it) => it.map(sanitizer.sanitizeHtml), list)
  expect(await sanitize(KEPT)).toEqual(KEPT)
  expect(await sanitize(Object.keys(CLEANED))).toEqual(Object.values(CLEANED))
})

test('cells that span far more than any table has span only themselves', async ({ page }) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  const table = (attributes: string) =>
    `<table><tbody>${`<tr><td${attributes}>a</td></tr>`.repeat(3)}</tbody></table>`
  // The first cell reaches down over the other rows and pushes their cells aside: they would start
  // at columns 1001 and 2001, making 3000 columns from three cells.
  const vast = table(' colspan="1000" rowspan="1000"')
  expect(await page.evaluate((it) => sanitizer.sanitizeHtml(it), vast)).toBe(table(''))
})

test('below a row of thousands of cells, a long table goes on in lines', async ({ page }) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  const wide = `<table><tbody><tr>${'<td>a</td>'.repeat(3000)}</tr>`
  // With the wide row these make 100 rows that stay as they are; the row after them is the first
  // to become a block.
  const rows = '<tr><td>b</td></tr>'.repeat(99)
  const text = `${wide}${rows}<tr><td>c</td></tr></tbody></table>`
  const line = '<tr style="display: block"><td style="display: block">c</td></tr>'
  expect(await page.evaluate((it) => sanitizer.sanitizeHtml(it), text)).toBe(
    `${wide}${rows}${line}</tbody></table>`,
  )
})

test('an element of far more attributes than any has keeps its first ones and its words', async ({
  page,
}) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  // Gives `a0="<b>"b0=c a1="<b>"b1=c` and so on, 200,000 attributes. The quoted `>` must not end
  // the tag, and no blank parts a quoted value from the next name.
  const rest = Array.from({ length: 100_000 }, (_, at) => `a${at}="<b>"b${at}=c `).join('')
  // The inner `title` has to survive, since the limit holds for one element and not for the rest
  // of the text.
  const crowded = `<p dir="auto" ${rest}>a <b title="x">b</b></p>`
  const cleaned = '<p dir="auto">a <b title="x">b</b></p>'
  expect(await page.evaluate((it) => sanitizer.sanitizeHtml(it), crowded)).toBe(cleaned)
})

test('fonts are looked for in as many names and sizes as a text has, not in thousands', async ({
  page,
}) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  const names = (count: number) => Array.from({ length: count }, (_, at) => `f${at}`).join()
  const line = (style: string) => `<p style="${style}">a</p>`
  const sizes = Array.from({ length: 1000 }, (_, at) => line(`font-size:${at / 10}px;color:red`))
  // Twenty family names pass, while one more costs the declaration and with it the whole
  // attribute.
  const text = [line(`font-family:${names(20)}`), line(`font-family:${names(21)}`), ...sizes]
  const cleaned = await page.evaluate((it) => sanitizer.sanitizeHtml(it), text.join(''))
  // The lookbehind splits after each end tag without consuming it, so every piece is a complete
  // paragraph.
  const kept = cleaned.split(/(?<=<\/p>)/)
  // Two family paragraphs and 198 sizes make 200. Where exactly after these the sizes stop being
  // kept is left open; only the last paragraph is checked again.
  expect(kept.slice(0, 200)).toEqual([text[0], '<p>a</p>', ...sizes.slice(0, 198)])
  expect(kept.at(-1)).toBe(line(';color:red'))
})

test('small capitals are shown as such up to some pages of them', async ({ page }) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  const styles = ['font-variant:small-caps;color:red', 'font:all-small-caps 1em serif;color:red']
  // `characters` should be even, as `aB` is repeated half as often. It counts for each of the two
  // paragraphs, so 2500 means 5000 in all.
  const text = (characters: number) =>
    styles.map((style) => `<p style="${style}">${'aB'.repeat(characters / 2)}</p>`).join('')
  const clean = (html: string) => page.evaluate((it) => sanitizer.sanitizeHtml(it), html)
  expect(await clean(text(2500))).toBe(text(2500))
  // Both paragraphs lose the declaration, the first one too. The `font` shorthand goes whole, with
  // its size and family, and the semicolon behind it stays.
  expect((await clean(text(6000))).match(/style=".*?"/g)).toEqual(
    Array(2).fill('style=";color:red"'),
  )
})

test('beyond some thousand words, readings stand beside theirs, not above them', async ({
  page,
}) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  const word = '<ruby>a<rt>b</rt></ruby>'
  const cleaned = await page.evaluate((it) => sanitizer.sanitizeHtml(it), word.repeat(2001))
  // An inline display takes the ruby layout away, so `b` follows `a` on the same line. Only word
  // 2001 gets it, on both of its elements.
  const inline = ' style="display: inline"'
  const last = `<ruby${inline}>a<rt${inline}>b</rt></ruby>`
  expect(cleaned).toBe(word.repeat(2000) + last)
})

test('elements that nest some thousand levels are cleaned in time', async ({ page }) => {
  await loadModule(page, 'window/services/sanitizeHtml.ts', 'sanitizer')
  const cleaned = await page.evaluate((html) => {
    const cleaned = sanitizer.sanitizeHtml(html)
    // The timer lets the page return to its event loop before the evaluation ends, so work that
    // cleaning leaves for the end of its task counts towards the test's time, too.
    return new Promise<string>((resolve) => setTimeout(resolve, 0, cleaned))
  }, '<details><summary>a'.repeat(1000))
  expect(cleaned.replace(/<.*?>/g, '')).toBe('a'.repeat(1000))
})

test('a word without end in a message may end its line, but not within a character', async ({
  page,
}) => {
  await loadModule(
    page,
    'window/companion/components/messages/renderMessageMarkdown.ts',
    'messages',
  )
  // The emoji takes two UTF-16 code units, so a cut at an odd offset would leave half a character
  // on each side.
  const word = (length: number) => '😀'.repeat(length)
  const html = await page.evaluate((it) => messages.renderMessageMarkdown(it), `a ${word(2500)}`)
  // The 2500 characters break after 1000 and 2000, and the `a` before the blank does not count
  // towards the first stretch.
  expect(html).toBe(`<p>a ${[word(1000), word(1000), word(500)].join('<wbr>')}</p>`)
})
