/*
 * Holds the HTML converters to pairs of input and expected output. One converter presents stored
 * or foreign HTML for editing or viewing, the other stores what the editor holds, and the repair
 * tests run both in turn, so that foreign markup is judged by what would be kept of it. Tests with
 * thousands of elements check that words survive while nesting, cells and blocks stay within
 * limits. The last ones take copied slices through the two functions for pasting, into an entry
 * and into a script.
 */
import { expect, test } from 'vitest'
import { convert as store } from './editorHtmlToHtml'
import { convert as present } from './htmlToEditorHtml'
import { adaptSliceToScript, repairPastedHtml } from './repair/repairHtml'

/**
 * The box itself is not marked as checked here, even for a task that is done, so the stored state
 * can only come from the data-checked attribute.
 */
const task = (done: boolean, content: string) =>
  `<li data-checked="${done}" data-type="taskItem"><label><input type="checkbox"><span></span></label><div>${content}</div></li>`
const tasks = (items: string) => `<ul data-type="taskList">${items}</ul>`

test.each([
  ['<p dir="auto"></p>', ''],
  ['<hr><p></p><p></p>', '<hr><p></p>'],
  ['<ul><li><p>a</p><ol><li><p></p></li></ol></li></ul>', '<ul><li>a<ol><li></li></ol></li></ul>'],
  ['<ul><li><p></p><hr></li></ul>', '<ul><li><hr></li></ul>'],
  ['<ul><li><p> </p><p>a</p></li></ul>', '<ul><li><p> </p><p>a</p></li></ul>'],
  [
    tasks(task(true, '<p>a</p>') + task(false, '<p>b</p><p>c</p><hr><ol></ol>')),
    '<ul class="task"><li data-checked="true">a</li><li>b<p>c</p><hr><ol></ol></li></ul>',
  ],
  ['<div class="pageBreak">x</div>', '<div style="page-break-after: always;"></div>'],
  [
    '<mark data-color="red" style="background-color: red; color: unset;">a</mark><mark>b</mark>',
    '<span style="background-color: red;">a</span><span>b</span>',
  ],
])('stores %s', async (editor, stored) => {
  // An item's leading paragraph is stored without its tags, but a blank one before another
  // paragraph keeps them. Of two empty paragraphs at the end of a text, one is dropped.
  expect((await store(editor)).value).toBe(stored)
})

test.each([
  [
    'print',
    '<ul class="a task"><li data-checked="true">a<ol></ol><p>b</p><ul></ul></li></ul>',
    '<ul class="a" data-type="taskList"><li data-checked="true" data-type="taskItem">' +
      '<label><input type="checkbox" checked></label><div><p>a</p><ol></ol><p>b</p><ul></ul></div></li></ul>',
  ],
  ['edit', '<ul><li><hr></li></ul>', '<ul><li><p></p><hr></li></ul>'],
  [
    'edit',
    '<div class="a" style="page-break-after:always">x</div>',
    '<p>x</p><div class="pageBreak"></div>',
  ],
  [
    'edit',
    '<span style="color: red; background-color: blue">a</span>',
    '<span style="color: red;"><mark style="color: red; background-color: blue">a</mark></span>',
  ],
  [
    'view',
    '<span style="background-color: blue">a</span>',
    '<span style="background-color: blue">a</span>',
  ],
  ['edit', '<a href="b">a</a><a href=" Java\tScript:x">b</a>', '<a href="b">a</a><a>b</a>'],
  ['view', '<a>a</a>', '<a target="_blank" rel="noopener noreferrer nofollow">a</a>'],
  [
    'view',
    '<p style="white-space: pre-wrap">a\nb</p>',
    '<p style="white-space: pre-wrap">a<br>b</p>',
  ],
  [
    'edit',
    '<span class="Apple-tab-span">\t</span>a',
    '<span class="Apple-tab-span" style="white-space: pre">\u{a0}\u{a0}\u{a0} </span>a',
  ],
  ['view', 'a\u2028<b>b\vc</b><pre>d\u2028e</pre>', 'a<br><b>b<br>c</b><pre>d\u2028e</pre>'],
  ['view', 'a\u2028'.repeat(9000), 'a\u2028'.repeat(9000)],
  ['view', '<table></table>', '<div class="tableWrapper"><table></table></div>'],
  ['view', '<pre meta="m">a</pre>', '<pre meta="m" data-meta="m">a</pre>'],
  ['view', `<p>${'\t'.repeat(50_000)}a</p>`, `<p>${'\t'.repeat(100)}a</p>`],
  ['edit', `<pre>${'\t'.repeat(500)}a</pre>`, `<pre>${'\t'.repeat(500)}a</pre>`],
  ['view', '<xmp>a\n <b></xmp><listing>c</listing>', '<pre>a\n &lt;b></pre><pre>c</pre>'],
  ['edit', '<script src="a">b</script>', '<noscript></noscript>'],
  ['edit', '<q dir="rtl">a</q><q>«b»</q>', '<span dir="rtl">“a”</span><span>«b»</span>'],
  [
    'edit',
    '<ruby>a<rt>b</rt></ruby><ruby>c<rp>[</rp><rt>d</rt><rp>]</rp></ruby>',
    '<ruby>a<rt>(b)</rt></ruby><ruby>c<rp>[</rp><rt>d</rt><rp>]</rp></ruby>',
  ],
  ['edit', '<noscript><p>a</noscript>b', '<p><span>ab</span></p>'],
  [
    'edit',
    '<video src="https://a/b"></video><p>c<audio><source src="http://d">e</audio></p>',
    '<p><span><a href="https://a/b">https://a/b</a></span></p>' +
      '<p>c<span><a href="http://d">http://d</a> <source src="http://d">e</span></p>',
  ],
  [
    'edit',
    '<video src="https://a/b"><a href="https://a/b">c</a></video><video src="blob:d">e</video>',
    '<span><a href="https://a/b">c</a></span><span>e</span>',
  ],
  [
    'view',
    '<picture><source srcset="a"><img src="b"><source srcset="c"></picture>',
    '<picture><source srcset="a"><img src="b"></picture>',
  ],
  ['view', '<video src="https://a/b">c</video>', '<video src="https://a/b">c</video>'],
  [
    'view',
    '<p><noscript>a</noscript>b<noscript>c</p>',
    '<p><noscript>a</noscript>b<span>c</span></p>',
  ],
  [
    'view',
    '<span data-type="citation" name="@a" wrapped="true"></span>',
    '<span data-type="citation" name="@a" wrapped="true">(@a)</span>',
  ],
] as const)('presents in mode %s: %s', async (mode, stored, presented) => {
  // The mode matters: a background colour becomes a mark inside the span for the editor, but stays
  // a plain span for viewing. So do the limits on blanks: 50,000 tabs in a paragraph shrink to
  // 100, while 500 in preformatted text all stay.
  expect((await present(stored, mode)).value).toBe(presented)
})

test('of thousands of players, the later ones are links', async () => {
  const { value } = await present('<video src="https://a">'.repeat(5000), 'view')
  // The tags are not closed, so the players stand within each other, 5000 deep.
  expect(value.match(/<video/g)!.length).toBeLessThan(500)
  // Players and links together still make 5000, so no address is lost when a player is replaced.
  expect(value.match(/<(?:video src|a href)="https:/g)).toHaveLength(5000)
})

/**
 * The break that WebKit puts at the end of what is copied. Before it, a list or code block with
 * nothing in it is dropped from the end, but an empty item stays if its list also has a filled
 * one.
 */
const copyEnd = '<br class="Apple-interchange-newline">'
/**
 * The one stored form that different foreign notations must come to, whether they tell the state
 * by an element, a style, a checkbox or a role.
 */
const checklist = '<ul class="task"><li data-checked="true">a</li><li>b</li></ul>'

test.each([
  [
    '<ul class="task"><li>a</li><ul class="task"><li>b</li></ul>c</ul>',
    '<ul class="task"><li>a<ul class="task"><li>b</li></ul></li><li>c</li></ul>',
  ],
  ['<ul><li>\n<div>a</div><div>b</div></li></ul>', '<ul><li>a<p>b</p></li></ul>'],
  [
    '<form><input name="nodeName">a</form><img name="body" src="b">',
    '<p>a</p><p><img src="b"></p>',
  ],
  ['<b>a<ul><li>b</li></ul></b>', '<p><b>a</b></p><ul><li><b>b</b></li></ul>'],
  ['<div>a<br></div><div><br></div><dt>b</dt><dt>c</dt>', '<p>a</p><p></p><p>b</p><p>c</p>'],
  [
    '<div>a</div><en-media></en-media><div><en-media>b</en-media></div>',
    '<p>a</p><p><en-media>b</en-media></p>',
  ],
  ['<blockquote><hr>a</blockquote>', '<hr><blockquote><p>a</p></blockquote>'],
  [
    '<pre style="white-space: break-spaces"><code style="white-space: pre">a\n  b\tc</code></pre>',
    '<pre style="white-space: break-spaces"><code style="white-space: pre">a\n  b\tc</code></pre>',
  ],
  ['<pre>a<br><div>b</div>c</pre>', '<pre><code>a\nb\nc</code></pre>'],
  [
    '<pre>a <picture><img src="b"><pre>c</pre></picture></pre>',
    '<pre><code>a c</code></pre><p><picture><img src="b"></picture></p>',
  ],
  ['<div><en-todo checked="true"/>a<br><en-todo/>b</div>', checklist],
  ['<ol><li style="--en-checked:true">a</li><li style="--en-checked:false">b</li></ol>', checklist],
  ['<ul><li><p><input type="checkbox" checked> a</p></li><li>b</li></ul>', checklist],
  [
    '<ul><li role="checkbox" aria-checked="true"><img alt="checked"><p>a</p></li>' +
      '<li role="checkbox" aria-checked="false"><p>b</p></li></ul>',
    checklist,
  ],
  [
    '<table><tr><td><ul><li>a</ul><div><table><tr><td>b<td>c</table></div><td>d</table>',
    '<ul><li>a</li></ul><div class="tableWrapper"><table><tbody>' +
      '<tr><td><p>b</p></td><td><p>c</p></td></tr></tbody></table></div><p>d</p>',
  ],
  [
    '<table><tr><th>a<th>b<tr><td>c<td><table><tr><td>d<td>e</table></table>',
    '<div class="tableWrapper"><table><tbody><tr><th><p>a</p></th><th><p>b</p></th></tr>' +
      '<tr><td><p>c</p></td><td><p>d<br>e</p></td></tr></tbody></table></div>',
  ],
  ['<p>a</p><object data="b"><p>c</p><p>d</p>', '<p>a</p><p>c</p><p>d</p>'],
  ['<div style="white-space: pre-wrap">a\nb<p>c\nd</p>\n</div>', '<p>a<br>b</p><p>c<br>d</p>'],
  [
    '<ol start="3"><li>a</li><li value="7">b</li><li>c</li><li value="1">d</li></ol>',
    '<ol start="3"><li>a</li></ol><ol start="7"><li value="7">b</li><li>c</li></ol>' +
      '<ol><li value="1">d</li></ol>',
  ],
  ['<div style="white-space-collapse: preserve">a\nb</div>', '<p>a<br>b</p>'],
  [
    '<div style="white-space: pre"><div><i>if</i></div><div><i>  a\tb</i></div></div>',
    '<p><i>if</i></p><p><i>\u{a0} a\u{a0}\u{a0}\u{a0} b</i></p>',
  ],
  [
    '<p>a<span style="display:block; height: 8px"></span><a href="b" style="DISPLAY: flex">b</a>' +
      '<b style="margin: 0; display: block">c</b><b style="display: inline-block">d</b></p>',
    '<p>a</p><p><a href="b">b</a></p><p><b style="margin: 0">c</b></p>' +
      '<p><b style="display: inline-block">d</b></p>',
  ],
  [`<p>a</p><ol><li></li></ol>${copyEnd}`, '<p>a</p>'],
  [`<div><p>a</p><pre><i></i></pre></div> ${copyEnd}`, '<p>a</p>'],
  [`<ol><li>a</li><li></li></ol>${copyEnd}`, '<ol><li>a</li><li></li></ol>'],
  [
    '<img style="POSITION: fixed; width: 9px; margin: -9px; float:left">',
    '<img style="width: 9px; float:left">',
  ],
])('repairs %s', async (foreign, repaired) => {
  // Foreign HTML goes through the editor's form and back, so the expected value is what would be
  // stored after opening and saving.
  const { value } = await store((await present(foreign, 'edit')).value)
  // Spans without attributes are mere wrappers and are left out of the comparison. The pattern
  // takes all closing tags of spans, so an expected value cannot hold a complete span.
  expect(value.replace(/<\/?span>/g, '')).toBe(repaired)
})

test.each([
  [
    '<div><ul><li data-aria-level="1">a</li></ul></div> <div><ul><li data-aria-level="2">b</li></ul></div>' +
      '<div><ol start="1"><li data-aria-level="2">c</li></ol></div><div><ol start="2"><li data-aria-level="2">d</li></ol></div>',
    '<ul><li>a<ul><li>b</li></ul><ol><li>c</li><li>d</li></ol></li></ul>',
  ],
  [
    '<ol data-indent="0"><li>a</li></ol><ul data-indent="1"><li>b</li></ul><ol start="2" data-indent="0"><li>c</li></ol>e',
    '<ol><li>a<ul><li>b</li></ul></li><li>c</li></ol><p>e</p>',
  ],
  [
    '<ul><li>a</li><li class="x-indent-1">b</li><li class="x-indent-2">c</li><li>d</li></ul>',
    '<ul><li>a<ul><li>b<ul><li>c</li></ul></li></ul></li><li>d</li></ul>',
  ],
  [
    '<ul><li aria-level="1">a</li><ul><li aria-level="2">b</li></ul><li aria-level="1">c</li></ul>',
    '<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>',
  ],
])('nests the items of %s by their written levels', async (foreign, nested) => {
  const { value } = await store((await present(foreign, 'edit')).value)
  // Only the nesting is compared, so classes, levels and a start of 1 are taken out. A start of 2
  // would remain and fail the test: it shows that d has joined the list of c and not begun
  // another.
  expect(value.replace(/ (class|start="1"|(data-)?(aria-level|indent))(="[^"]*")?/g, '')).toBe(
    nested,
  )
})

test.each([
  ['<td colspan="100000">a<tr><td>b<td>c', 'a:2x1 / b c'],
  ['<td colspan="100%">a<tr><td>b<td>c<td>d', 'a:3x1 / b c d'],
  ['<td>a<tr><td>b<td>c', 'a _ / b c'],
  ['<td rowspan="0">a<td colspan="2">b<tr><td rowspan="9">c<tr></tr>', 'a:1x2 b / c'],
  ['<td colspan="2">a<tr><td colspan="2">b', 'a:2x1 / b:2x1'],
  ['<td><b><p>a</p><ul><li>b</ul></b><td><pre>c\nd</pre>', 'a|•·b c|d'],
  [
    '<td><ol start="9"><li>a<ul><li>b</ul><li>c</ol><td><ul class="task"><li data-checked="true">d<li>e</ul>',
    '9.·a|•·b|10.·c ☑·d|☐·e',
  ],
])('fits the cells of %s into a grid', async (cells, grid) => {
  // The cells begin inside the first row, and a tr tag among them opens the next. Spans are cut to
  // what the table has: a colspan of 100000 above a row of two cells becomes 2.
  const { value } = await present(`<table><tr>${cells}</table>`, 'edit')
  // Draws the table as one line: rows are parted by a slash and cells by a blank, an underscore is
  // an empty cell, and a:2x1 is a cell two columns wide and one row high.
  const rows = [...value.matchAll(/<tr>(.*?)<\/tr>/gs)].map(([, row = '']) =>
    [...row.matchAll(/<td(.*?)><p>(.*?)<\/p><\/td>/gs)].map(([, spans = '', content = '']) => {
      const [columns = 1, rows = 1] = ['col', 'row'].map(
        (it) => spans.match(`${it}span="(\\d+)"`)?.[1],
      )
      // Blanks inside a cell turn into dots, since a plain blank parts the cells. The tags go
      // last, after line breaks have become bars.
      const text = content.replaceAll('<br>', '|').replaceAll(' ', '·').replace(/<.*?>/g, '') || '_'
      return `${columns}x${rows}` === '1x1' ? text : `${text}:${columns}x${rows}`
    }),
  )
  expect(rows.map((row) => row.join(' ')).join(' / ')).toBe(grid)
})

test('cells that all reach to the end of a long table stay in columns', async () => {
  // Taken literally, the two cells of each row would reach down through all later rows and push
  // their cells to the right, until the last row began at column 599.
  const row = '<tr><td rowspan="999">a<td rowspan="999">b</tr>'
  const { value } = await present(`<table>${row.repeat(300)}</table>`, 'edit')
  // 300 rows of two cells make 600, so no cell was added to fill a grid.
  expect(value.match(/<td/g)).toHaveLength(600)
})

test('a row of thousands of cells does not fill up the short ones', async () => {
  // Filling 1000 short rows up to 2000 columns would make two million cells out of the 3000 that
  // are written.
  const wide = `<tr>${'<td>a</td>'.repeat(2000)}</tr>`
  const { value } = await present(`<table>${wide}${'<tr><td>b'.repeat(1000)}</table>`, 'edit')
  // Picks the single letters that stand between two tags, which shows that each cell's text is
  // there once and in order.
  expect(value.match(/(?<=>)[ab](?=<)/g)?.join('')).toBe('a'.repeat(2000) + 'b'.repeat(1000))
  // Some filling is allowed, but 5000 leaves room for fewer than 2000 added cells.
  expect(value.match(/<td/g)!.length).toBeLessThan(5000)
})

test.each(['<div>a ', '<b><p>a ', '<ul><li>a ', '<blockquote>a ', '<table><tr><td>a '])(
  'gives the text of 3000 unclosed %s',
  async (markup) => {
    for (const mode of ['edit', 'view'] as const) {
      const { value } = await present(markup.repeat(3000), mode)
      // Only the words are counted. How deep they still stand within each other is left open,
      // since levels may be given up but text may not.
      expect(value.match(/a /g)).toHaveLength(3000)
    }
  },
)

/**
 * Each line is its own number, as in 0, 1, 2, so a line that is lost, doubled or moved shows up in
 * the result.
 */
const numbered = (count: number, end: string) =>
  Array.from({ length: count }, (_, line) => line + end).join('')

/** A block is laid out as a whole at each key. */
test.each([
  ['bare lines', numbered(1200, '<br>')],
  ['marked lines', `<ul><li><p>a</p><p><b>${numbered(1200, '<br/>')}</b></p></li></ul>`],
  ['separated lines', `<h1>${numbered(1200, '\u2028')}</h1>`],
])('a block of a thousand %s is edited in parts', async (_, stored) => {
  const { value } = await present(stored, 'edit')
  // Splitting cuts the opening tags in two. The second half of the pattern removes what is left of
  // one at the start of a block, as digits in its attributes would otherwise count as lines.
  const blocks = value
    .split(/<(?:p|h1)\b/)
    .map((block) => block.replaceAll(/<[^>]*>|^[^<]*>/g, ' ').match(/\d+/g) ?? [])
  expect(blocks.flat()).toEqual(Array.from({ length: 1200 }, (_, line) => String(line)))
  // The fullest block has exactly 500 lines, so 1200 lines need at least three blocks.
  expect(Math.max(...blocks.map((lines) => lines.length))).toBe(500)
})

/** To lay them out, a browser would take ten seconds. */
test('keeps none of some thousand nested marks in which nothing stands', async () => {
  // Four marks 3000 times over are 12,000 levels around a single letter.
  const { value } = await present(`${'<b><i><u><a>'.repeat(3000)}a`, 'view')
  // A few must remain: without a match the count is undefined, and the comparison fails.
  expect(value.match(/<u>/g)?.length).toBeLessThan(100)
})

/** A browser would lay out the last line some hundred times. */
test('keeps all words within thousands of phrases that are not closed, but few of the levels', async () => {
  const { value } = await present('<span lang="en">word<hr>'.repeat(3000), 'view')
  expect(value.match(/word/g)).toHaveLength(3000)
  // Spans left open are closed in one run, so the longest run of closing tags tells the depth that
  // was kept: 20 levels, and not 21.
  expect(value).toContain('</span>'.repeat(20))
  expect(value).not.toContain('</span>'.repeat(21))
})

/** To search them twice at each level would take years. */
test.each(['blockquote', 'h1><div', 'ul', 'table><tr><td', 'li><h2', 'pre><picture'])(
  'ends with many nested <%s> in which nothing stands',
  async (tags) => {
    // The tags are put between angle brackets, so an entry with two names opens both of them at
    // each of the 90 levels.
    const { value } = await present(`<${tags}>`.repeat(90), 'edit')
    // What counts is that the line above returns at all. Two searches at each of 90 levels would
    // double 90 times, to about 10 to the power of 27.
    expect(value).not.toContain('undefined')
  },
)

test.each([0, 300])('ends with templates within each other below %i levels', async (levels) => {
  // By the HTML standard, the content of a template is a fragment of its own and not among its
  // children, so a walk over children alone does not see how deep these go.
  const hidden = '<template>'.repeat(20_000)
  const { value } = await present(`a${'<div>'.repeat(levels)}${hidden}`, 'view')
  // The letter before the templates must survive, whether they begin at the top or below 300 other
  // levels.
  expect(value).toMatch(/^a/)
})

test('lists every heading under an id of its own', async () => {
  const { value, metadata } = await present(
    '<h1 id="a">A<b>b</b></h1><ul><li><h6></h6></ul>',
    'view',
  )
  // A heading without text is listed too, and so is one inside a list item.
  expect(metadata.tocs).toMatchObject([
    { level: 1, text: 'Ab' },
    { level: 6, text: '' },
  ])
  const ids = [...value.matchAll(/id="(\w+)"/g)].map((match) => match[1])
  // The set drops repeated ids, so two headings under the same id would leave one id against two
  // entries and fail.
  expect([...new Set(ids)]).toEqual(metadata.tocs.map(({ id }) => id))
})

test('a displayed formula outlasts formatting and words beside it, and a footnote formatting', async () => {
  // The formula is written in the source form, with its dollar signs and line breaks, while its
  // TeX is also in an attribute. What is stored has the bare TeX.
  const formula = '<span data-source="block-tex" tex="x">$$<br>x<br>$$</span>'
  const label = '<span data-source="footnote" name="1">[^1]:</span>'
  // Formatting around nothing but the formula gives way, and the formula stays a block. With a
  // letter beside it, it becomes an inline formula in the paragraph. A footnote label at the start
  // makes the whole paragraph a footnote, with the formatting moved inside.
  for (const [written, stored] of [
    [`<em><b>${formula}</b></em>`, '<div data-type="block-tex" tex="x">x</div>'],
    [`<b>${formula}</b>a`, '<p><b><span data-type="inline-tex" tex="x">x</span></b>a</p>'],
    [`<b>${label} a</b>`, '<div data-type="footnote" name="1"><p><b>a</b></p></div>'],
  ]) {
    // A soft check goes on to the next pair after a failure. The paragraph at the end shows that
    // what follows a block is not drawn into it.
    expect.soft((await store(`<p>${written}</p><p>end</p>`)).value).toBe(`${stored}<p>end</p>`)
  }
})

test('what is copied from a LaTeX document arrives as words', () => {
  // These elements are empty and hold their content in attributes, so without a conversion the
  // copy would lose them. The two keys in a,b become two citations in one bracket.
  const copied =
    '<p data-pm-slice="1 1 []">See <span data-type="citation" name="cite" id="a,b"></span>, ' +
    '<span data-type="label" name="ref" raw="fig:c"></span> and ' +
    '<span data-type="command" command="\\mine{d}"></span></p>'
  const words = repairPastedHtml(copied, 'html', () => []).replace(/<[^>]+>/g, '')
  expect(words).toBe('See [@a;@b], fig:c and \\mine{d}')
  // Pasting into a script must give the same words as pasting into an entry.
  expect(adaptSliceToScript(copied).replace(/<[^>]+>/g, '')).toBe(words)
})

test('of a copy that begins in a nested list, no empty item is pasted', () => {
  const paste = (html: string) => repairPastedHtml(html, 'html', () => [])
  // The outer items hold nothing but a list, as a selection that starts deep inside leaves them.
  // They are taken away, and a rises two levels to stand beside b.
  expect(paste('<ul><li><ul><li><ul><li>a</li></ul></li></ul></li><li>b</li></ul>')).toBe(
    '<ul><li><p>a</p></li><li><p>b</p></li></ul>',
  )
  // Here the outer item has a paragraph of its own, though an empty one, so it counts as an item
  // and the copy stays as it is.
  const emptied = '<ul><li><p></p><ul><li><p>a</p></li></ul></li></ul>'
  expect(paste(emptied)).toBe(emptied)
})

test('the level of a copied list item is found at once in a style of any length', () => {
  // Each of the 30,000 beginnings could start a search that runs to the end of 270,000 characters
  // in vain, some four billion steps in all. The declaration that does hold a level comes last.
  const style = `${'mso-list:'.repeat(30_000)}; mso-list: l0 level2 lfo1`
  const pasted = repairPastedHtml(`<p style="${style}">a</p>`, 'html', () => [])
  // The item says level 2, but with no item of level 1 above it, it gets a single list.
  expect(pasted).toBe('<ul><li><p>a</p></li></ul>')
})

test('listings and names of TeX are copied from a LaTeX document', () => {
  const copied =
    '<p data-pm-slice="0 0 []">In <span data-type="symbol" symbol="LaTeX"></span>:</p>' +
    '<div data-type="lstlisting" language="Python" attribute="" content="a = 1\nb = 2"></div>'
  const pasted = repairPastedHtml(copied, 'md', () => [])
  // The language is written in lower case in the class, and the line break from the attribute is
  // kept in the code.
  expect(pasted).toContain('<pre><code class="language-python">a = 1\nb = 2</code></pre>')
  expect(pasted.replace(/<[^>]+>/g, '')).toContain('In LaTeX:')
  // A script gets the listing as well, though it has no text but in an attribute.
  expect(adaptSliceToScript(copied).replace(/<[^>]+>/g, '')).toContain('a = 1')
})

test('the terms of a LaTeX list and the notes of a script are copied as words', () => {
  const copied =
    '<dl data-pm-slice="1 1 []"><li attribute="Term"><p>Words</p></li></dl>' +
    '<p>Rain <span data-type="note" note="why?"></span></p>'
  const pasted = repairPastedHtml(copied, 'md', () => [])
  // The term is an attribute of the item and would vanish with it, so it is put in front of the
  // words as strong text.
  expect(pasted).toContain('<strong>Term</strong> Words')
  // A note without text of its own is written out in double brackets.
  expect(pasted).toMatch(/Rain <span[^>]*>\[\[why\?\]\]/)
})

test('formulas, notes and citations of an entry fit into scripts', () => {
  const copied =
    '<p data-own-slice="html"><span data-source="inline-tex" tex="x^2">$x^2$</span>' +
    '<span data-source="reference" name="1">[^1]</span> ' +
    '<span data-source="citation" name="@a;@b">[@a;@b]</span></p>'
  // With the tags gone, the formula keeps its dollar signs, the footnote mark its brackets, and
  // both citations stay in one bracket.
  expect(adaptSliceToScript(copied).replace(/<[^>]+>/g, '')).toBe('$x^2$[^1] [@a;@b]')
})
