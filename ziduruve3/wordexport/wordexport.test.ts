/*
 * Checks the export from HTML to the finished file, in two stages. Reading is tested on outlines,
 * short texts made from the parsed blocks, so a case shows its input and result side by side.
 * Writing is tested on a real docx file, which `exported` builds, unzips and parses; the tests
 * then search its XML with patterns. Those patterns depend on how the XML is written, such as the
 * order of elements in a run, and need a change when that does. The last tests cover the fetching
 * of pictures and the two style templates.
 */
import { buffer } from 'node:stream/consumers'
import { SaxesParser } from 'saxes'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fromBufferPromise } from 'yauzl'
import type { Block, DocxMode, Inline } from './model'
import { fetchExportImage } from './pictures'
import { parseDocxSections } from './reading/blocks'
import defaultExportImage from './templates/def'
import wordStyles from './templates/styles'
import screenplayStyles from './templates/styles-ft'
import { placedSize } from './writing/pictureSize'
import { buildWordDocument } from './writing/wordDocument'

/**
 * What is neither text nor a picture shows its type, so a line break reads `[br]`.
 */
function inlineOutline(inline: Inline): string {
  if (inline.kind === 'text') return inline.text
  return inline.kind === 'image' ? `[${inline.src}]` : `[${inline.type}]`
}

function blockOutline(block: Block): string {
  if (block.kind === 'rule') return '---'
  if (block.kind === 'table') {
    // A cell holds paragraphs, which may be lists themselves, hence the recursion. Cells are
    // joined by a bar and rows by a slash: "b|c / d|" ends in an empty cell that was added to fill
    // the row.
    const cellsOf = block.rows.map(({ cells }) => cells.map(({ paras }) => paras.map(blockOutline)))
    return cellsOf.map((cells) => cells.join('|')).join(' / ')
  }
  const text = block.inlines.map(inlineOutline).join('')
  if (block.kind === 'listItem') return `${block.list.type} ${block.list.indentLevel}: ${text}`
  // An item's level of 0 is a real place, so it is compared with undefined and not tested for
  // truth: "0: f" is a further paragraph of an item at the outermost level.
  const place = block.style ?? block.itemLevel
  return place === undefined ? text : `${place}: ${text}`
}

/**
 * One list for each section, with a text for each block.
 */
const outline = (html: string, mode: DocxMode = 'word') =>
  parseDocxSections(html, mode).map((section) => section.map(blockOutline))

// Each row gives the HTML and the blocks of its only section. Several leave tags open on purpose,
// as real pages do, and rely on the parser to close them. Note what is dropped: blanks between
// blocks, empty paragraphs at the end, scripts, tables without cells. An empty paragraph before
// text stays.
test.each([
  ['loose <b>text</b><div>in a div<p>p</p>tail</div>', ['loose text', 'in a div', 'p', 'tail']],
  ['<div>a</div>\n<div><br></div><div>b<br>\nc</div>', ['a', '', 'b[br]c']],
  [
    '<p><b>a</b>\n<i>b</i></p><pre><code>a\n  b\n</code></pre>',
    ['a b', 'HTMLPreformatted: a[br]  b'],
  ],
  ['<blockquote>\n<p>a</p>\n<p>b</p>\n</blockquote>', ['Quote: a[br]b']],
  ['<h6>a</h6><hr><p style="text-align: center">b</p>', ['Heading6: a', '---', 'Center: b']],
  ['<figure><img src="a" data-src="b"><figcaption>c</figcaption></figure>', ['[b]', 'c']],
  ['<p data-ignore-render="docx, fdx">a</p><p>b<i data-ignore-render="docx">c</i></p>', ['b']],
  [
    '<ol><li>a<ul><li>b</li></ul><ol><li>c</li></ol></li><ul><li>d</li></ul></ol>',
    ['ordered 0: a', 'unordered 1: b', 'ordered 1: c', 'unordered 1: d'],
  ],
  [
    '<ul data-type="taskList"><li><label><input></label><div><p>a</p><p>b</p><ol><li>c',
    ['task 0: a[br]b', 'ordered 1: c'],
  ],
  [
    '<ul><li>a<ul><li>b</li></ul>\n<p>c</p><div>d<ol><li>e</li></ol>f</div></li><li>g</li></ul>',
    ['unordered 0: a', 'unordered 1: b', '0: c[br]d', 'ordered 1: e', '0: f', 'unordered 0: g'],
  ],
  ['<table><caption>a</caption><tr><td>b<td>c<tfoot><tr><td>d</table>', ['a', 'b|c / d|']],
  ['<div data-type="footnote" name="n"><p>a<br>b</p></div><p>c</p>', ['n a[br]b', 'c']],
  ['<p></p><p>a</p><p>&nbsp;</p><p><br><br></p>', ['', 'a']],
  ['<table></table><script>a</script>', []],
])('reads %s', (html, blocks) => {
  // The outer list also proves that none of these cases starts a second section.
  expect(outline(html)).toEqual([blocks])
})

test('page breaks end sections, also from inside a div', () => {
  const html =
    '<div class="pageBreak"></div><div>a<div style="page-break-after: ALWAYS"></div>b</div>c'
  // A break at the very start leaves an empty section before it. The one inside the div splits the
  // div, and its value is matched in capitals too.
  expect(outline(html)).toEqual([[], ['a'], ['b', 'c']])
})

test('a screenplay gets its own styles, and narrower ones side by side', () => {
  // The same cue is used twice, on its own and in a table cell, so that only its place can explain
  // the two styles.
  const cue = '<p data-type="character">NORA</p>'
  const html = `<p data-type="scene-heading" data-scene-no="4">EXT. QUAY</p>${cue}<table data-pseudo><tr><td>${cue}`
  // The scene number follows the heading after a tab. The names before the colons are style ids,
  // which the screenplay template must declare.
  expect(outline(html, 'screenplay')).toEqual([
    ['SCENEHEADING: EXT. QUAY\t4', 'CHARACTER: NORA', 'Characterindualdialogue: NORA'],
  ])
})

// The columns are the size asked for, the picture's own size, and the result. A zero means that
// nothing was asked. One side alone sets the other by the picture's proportions: 200 wide, of 1200
// by 600, gives 200 by 100. Large pictures are made smaller in proportion, small ones are not
// enlarged beyond what was asked, and an unknown size of -1 gives a square of 300.
test.each([
  [0, 0, 1200, 800, 601, 401],
  [0, 0, 800, 1200, 401, 601],
  [0, 0, 4000, 3000, 601, 451],
  [20, 20, 128, 64, 20, 20],
  [200, 0, 1200, 600, 200, 100],
  [0, 100, 1200, 600, 200, 100],
  [0, 0, -1, -1, 300, 300],
])('a picture given %ix%i, of %ix%i, is placed at %ix%i', (w, h, ownW, ownH, width, height) => {
  const size = placedSize({ width: w, height: h }, { width: ownW, height: ownH })
  expect(size).toEqual({ width, height })
})

/** The XML parts of the exported file, each checked to be well-formed. */
async function exported(html: string, toc = false) {
  // Gives the same small picture for whatever address, so that building a file needs no network.
  const loadPicture = async () =>
    ({ type: 'png', data: defaultExportImage, width: 40, height: 40 }) as const
  const model = parseDocxSections(html, 'word')
  const file = await buildWordDocument(model, { mode: 'word', toc, loadPicture })
  const zip = await fromBufferPromise(Buffer.from(file))
  const parts = new Map<string, string>()
  for await (const entry of zip.eachEntry()) {
    // Pictures and other binary entries cannot be parsed as XML.
    if (!/\.(xml|rels)$/.test(entry.fileName)) continue
    const xml = (await buffer(await zip.openReadStreamPromise(entry))).toString()
    // Without an error handler the parser throws, which fails the test that asked for the file.
    // With `xmlns` it also rejects prefixes that are not declared.
    new SaxesParser({ xmlns: true }).write(xml).close()
    parts.set(entry.fileName, xml)
  }
  return { parts, body: parts.get('word/document.xml') ?? '' }
}

/**
 * Gives the first group of each match. The pattern needs the `g` flag, or `matchAll` throws.
 */
const valuesOf = (xml: string, pattern: RegExp) => [...xml.matchAll(pattern)].map(([, it]) => it)

test('each ordered list has a count of its own', async () => {
  const { body, parts } = await exported(
    '<ol><li>a<li>b</ol><ol><li>c</ol><ol start="7"><li>d</ol><ol start="99999999999"><li>e</ol>',
  )
  // Each id is replaced by the place where it first occurs, so the test does not depend on the
  // numbers themselves. The result 0, 0, 2, 3, 4 says that the first two items share a list and
  // that the other three have one each.
  const ids = valuesOf(body, /<w:numId w:val="(\d+)"/g)
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 3, 4])
  // Word refuses the whole file for a number that it cannot hold.
  expect(parts.get('word/numbering.xml')).not.toContain('99999999999')
  // A start that can be held is kept: the third list begins at 7.
  expect(parts.get('word/numbering.xml')).toContain('<w:startOverride w:val="7"/>')
})

test('lettered and Roman lists stay so', async () => {
  const { parts } = await exported(
    '<ol type="a"><li>a</ol><ol type="A" start="3"><li>b</ol><ol style="list-style-type: lower-roman"><li>c</ol>',
  )
  const formats = valuesOf(parts.get('word/numbering.xml') ?? '', /<w:numFmt w:val="(\w+)"/g)
  // Only asks that these three are present, since the part also defines lists in other formats.
  expect(formats).toEqual(expect.arrayContaining(['lowerLetter', 'upperLetter', 'lowerRoman']))
})

// The first row sets four columns. In the second, `d` asks for three but meets `b`, which reaches
// down from above, so it is cut to one and `e` moves past it. The third row has no cells of its
// own. The rowspan of 9 reaches beyond the end of the table.
test('spans keep every cell in its column, even when they overlap or overhang', async () => {
  const { body } = await exported(`<table>
    <tr><td>a<td rowspan="9">b<td colspan="2">c
    <tr><td colspan="3">d<td>e
    <tr></table>`)
  // Draws each row as one letter per column. The piece before the first row or cell is not one,
  // and is sliced off.
  const layout = body
    .split('<w:tr>')
    .slice(1)
    .map((row) =>
      row
        .split('<w:tc>')
        .slice(1)
        .map((cell) => {
          // A caret is a cell that continues the one above it, a dot a cell without text.
          const content = cell.includes('"continue"')
            ? '^'
            : (/>(\w)<\/w:t>/.exec(cell)?.[1] ?? '.')
          // A cell over two columns is drawn twice, as `cc` is.
          return content.repeat(Number(/gridSpan w:val="(\d)"/.exec(cell)?.[1] ?? 1))
        }),
    )
  // Each row comes to four columns, filled with dots where the HTML had none.
  expect(layout.map((row) => row.join(''))).toEqual(['abcc', 'd^e.', '.^..'])
})

test('a table has no more columns than Word can read, and keeps every word', async () => {
  // The words of a row are its indexes, so a lost or doubled one shows in the comparison.
  const row = (count: number) =>
    `<tr>${Array.from({ length: count }, (_, index) => `<td>${index}`).join('')}`
  const { body } = await exported(
    `<table>${row(200)}<tr><td>a<td colspan="99999999999">b<td>c${row(62)}</table>`,
  )
  // Adds up the spans of each row; a cell without one counts as a single column.
  const widths = body
    .split('<w:tr>')
    .slice(1)
    .map((written) =>
      written
        .split('<w:tc>')
        .slice(1)
        .reduce((sum, cell) => sum + Number(/gridSpan w:val="(\d+)"/.exec(cell)?.[1] ?? 1), 0),
    )
  // Word reads at most 63 columns. The first row has too many cells, the second a span that is far
  // too wide, and the third is one cell short.
  expect(widths).toEqual([63, 63, 63])
  const words = valuesOf(body, />(\w+)<\/w:t>/g)
  // The 137 cells beyond the limit lose their column but not their text, and the order stays that
  // of the page.
  expect(words).toEqual([...Array(200).keys(), 'a', 'b', 'c', ...Array(62).keys()].map(String))
})

test('runs keep their look and links, and hostile ones cannot spoil the file', async () => {
  // The control character after `a` is not allowed in XML. If it were written, the parser in
  // `exported` would throw before the first expectation.
  const { body, parts } = await exported(
    `<p><span style="color: rgb(255, 0, 0); background-color: #0f0">a\u0008&lt;</span>
    <span style="color: rebeccapurple; background-color: rgba(0, 0, 0, .5)">b</span>
    <span style="background-color: yellow">m</span>
    <b><code>c</code></b><a href="https://example.org/?a&b">d</a><a href="file:///etc">e</a><img></p>`,
    true,
  )
  // The named colour and the half transparent background of `b` leave no trace, while yellow is
  // known by its name.
  expect(valuesOf(body, /<w:color w:val="(\w+)"/g)).toEqual(['ff0000'])
  expect(valuesOf(body, /w:fill="(\w+)"/g)).toEqual(['00ff00', 'ffff00'])
  expect(body).toMatch(/<w:rStyle w:val="HTMLCode"\/><w:b w:val="false"\/>/)
  // The quotation marks of the field must be escaped in the XML.
  expect(body).toContain('TOC \\h \\o &quot;1-5&quot;')
  const relations = parts.get('word/_rels/document.xml.rels') ?? ''
  // Of the two links only the web address becomes a relation, with its ampersand escaped; the one
  // to a local file does not.
  expect(valuesOf(relations, /Target="([^"]*)" TargetMode/g)).toEqual([
    'https://example.org/?a&amp;b',
  ])
  // The template goes into the file unchanged.
  expect(parts.get('word/styles.xml')).toBe(wordStyles)
})

test('runs have the look that a style gives them', async () => {
  const { body } = await exported(
    `<p><span style="font-weight: 700; font-style: italic">a<span style="font-weight: normal">b</span></span>
    <span style="text-decoration: line-through">c</span>
    <font color="#FF0000">d</font><i style="color: red">e</i></p><div style="color: #ccc">f</div>`,
  )
  // The properties of a run are optional in the pattern, so plain runs are found too. It expects a
  // single letter right after them.
  const looks = [...body.matchAll(/<w:r>(?:<w:rPr>(.*?)<\/w:rPr>)?<w:t[^>]*>(\w)</g)]
  // Matches only marks that are switched on, since one with `w:val="false"` does not fit the
  // pattern. That is how `b`, inside bold text but with a normal weight, shows as italic only.
  expect(
    looks.map(([, look = '', word]) => [
      word,
      ...valuesOf(look, /<w:(b|i|strike|color)(?: w:val="ff0000")?\/>/g),
    ]),
  ).toEqual([
    ['a', 'b', 'i'],
    ['b', 'i'],
    ['c', 'strike'],
    ['d', 'color'],
    ['e', 'i', 'color'],
    ['f'],
  ])
})

test('white words of a dark page are seen on paper, and marks keep their colours', async () => {
  const { body } = await exported(
    `<p><span style="color: #fff">a</span><span style="color: rgb(227, 227, 227)">b</span>
    <span style="color: yellow">c</span><mark>d</mark></p>
    <p><span style="background-color: #111; color: #fff">e</span></p>
    <p><span style="color: #fff"><span style="background-color: #222">f</span></span></p>`,
  )
  const looks = [...body.matchAll(/<w:r>(?:<w:rPr>(.*?)<\/w:rPr>)?<w:t[^>]*>(\w)</g)]
  // Text colour and background are read by one pattern, in the order in which a run has them.
  const colorsOf = (look = '') => valuesOf(look, /(?:<w:color w:val|w:fill)="(\w+)"/g)
  // White and light grey words without a background lose their colour, as they would vanish on
  // white paper. Yellow stays, and so does white on a dark background, even when the two are set
  // on different elements, as for `f`.
  expect(looks.map(([, look, word]) => [word, ...colorsOf(look)])).toEqual([
    ['a'],
    ['b'],
    ['c', 'ffff00'],
    ['d', 'ffff00'],
    ['e', 'ffffff', '111111'],
    ['f', 'ffffff', '222222'],
  ])
})

test('raised and lowered signs stay where they were', async () => {
  const reference = '<span data-type="reference">1</span>'
  const { body } = await exported(`<p>10<sup>5</sup> H<sub><b>2</b></sub>O.${reference}</p>`)
  // Wants the mark to be the last property of a run that begins with a digit. The 2 is bold as
  // well, which must not push the mark aside.
  const places = valuesOf(body, /vertAlign w:val="(\w+)"\/><\/w:rPr><w:t[^>]*>\d/g)
  expect(places).toEqual(['superscript', 'subscript', 'superscript'])
})

test('Arabic and Hebrew are written from the right, unless the text says otherwise', async () => {
  const { body } = await exported(`<p>1. שלום, world</p><div>مرحبا</div><p>Hello שלום</p>
    <div dir="rtl"><p>PDF</p></div><p dir="ltr">שלום</p><ul><li>مرحبا</li></ul>`)
  const paragraphs = body.split('<w:p>').slice(1)
  // The first mark is the direction of the paragraph, the second that of a run in it. They are
  // separate: an English sentence with a Hebrew word has only the second.
  const marks = paragraphs.map((paragraph) => [
    paragraph.includes('<w:bidi/>'),
    paragraph.includes('<w:rtl/>'),
  ])
  // The first letter decides, not the digit in "1.". A `dir` attribute outweighs the letters:
  // "PDF" stands in a paragraph from the right without a run of that kind, and the Hebrew word
  // after it in one from the left.
  expect(marks).toEqual([
    [true, true],
    [true, true],
    [false, true],
    [true, false],
    [false, true],
    [true, true],
  ])
})

test('words of the other direction keep their order', async () => {
  // Shows each run as its text with its tags removed, led by `<` if it is written from the right
  // and by `>` if not.
  const runsOf = async (html: string) =>
    [...(await exported(html)).body.matchAll(/<w:r>(.*?)<\/w:r>/g)].map(
      ([, run = '']) => (run.includes('<w:rtl/>') ? '<' : '>') + run.replace(/<[^>]+>/g, ''),
    )
  // The brackets belong to the Hebrew sentence around them, although they touch English words. The
  // 2 has no direction of its own and stays with the English before it.
  expect(await runsOf('<p>שלום (Great <b>fun</b> 2) עולם!</p>')).toEqual([
    '<שלום (',
    '>Great ',
    '>fun',
    '> 2',
    '<) עולם!',
  ])
  // Brackets that close within a phrase of one direction go with that phrase. The last full stop
  // goes with the paragraph, so it is written from the right after an English name.
  expect(await runsOf('<p>Read שלום עולם (כן), twice</p><p>תל אביב: New York (NY).</p>')).toEqual([
    '>Read ',
    '<שלום עולם (כן)',
    '>, twice',
    '<תל אביב: ',
    '>New York (NY)',
    '<.',
  ])
  // The minus stays with its number, while the hyphen that joins a Hebrew prefix to "5G" stays
  // with the prefix.
  expect(await runsOf('<p>קר: -5°C, ב-5G</p>')).toEqual(['<קר: ', '>-5°C', '<, ב-', '>5G'])
})

test('a web server that does not answer is waited for once', async () => {
  onTestFinished(() => void vi.unstubAllGlobals())
  const asked: string[] = []
  // Makes own.test the page's own server, and the other two foreign.
  vi.stubGlobal('location', { protocol: 'http:', origin: 'http://own.test' })
  // Notes each address before it fails, so that the list shows attempts and not successes.
  vi.stubGlobal('fetch', async (address: string, { signal }: { signal: AbortSignal }) => {
    asked.push(address)
    signal.throwIfAborted()
  })
  // The signal has already run out when it is handed over, so the test sees a timeout without
  // waiting for one.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort())
  // Neither way round the network yields a picture, so the outcome rests on `fetch` alone.
  const help = {
    rasterize: async () => undefined,
    askHost: async (): Promise<[string, number, number]> => ['', -1, -1],
  }
  for (const server of ['https://a.test', 'https://b.test', 'http://own.test']) {
    for (const name of ['1', '2']) await fetchExportImage(`${server}/${name}`, help)
  }
  const own = ['http://own.test/1', 'http://own.test/2']
  // A foreign server that timed out is not asked for its second picture. That holds for each
  // server by itself, and not for the page's own, which is asked both times.
  expect(asked).toEqual(['https://a.test/1', 'https://b.test/1', ...own])
})

/**
 * Ids that a document can refer to in either mode, so both templates must declare them.
 */
const COMMON_IDS = 'Heading1 Heading6 Center Quote ListParagraph HTMLPreformatted HTMLCode'
const SCRIPT_IDS = `SCENEHEADING CHARACTER Dialogue Parenthetical TRANSOUT Title Author Address
  Characterindualdialogue Dialogueindualdialogue Parentheticalindualdialogue`

// The last column is the number of latent styles, which differs because the word template leaves
// out the end of the list.
test.each([
  ['word', wordStyles, COMMON_IDS, 365],
  ['screenplay', screenplayStyles, `${COMMON_IDS} ${SCRIPT_IDS}`, 376],
])('the %s template declares each style in use exactly once', (_, part, written, latentCount) => {
  new SaxesParser({ xmlns: true }).write(part).close()
  const declared = valuesOf(part, /w:styleId="([^"]+)"/g)
  // A parent, a successor or a twin that is not declared would leave a reference to nothing.
  const referred = valuesOf(part, /<w:(?:basedOn|next|link) w:val="([^"]+)"/g)
  // A set drops what occurs twice, so equal sizes mean that no id is repeated.
  expect(new Set(declared).size).toBe(declared.length)
  // The template may declare more than is asked for here. SCRIPT_IDS runs over two lines, hence
  // the split at blanks of whatever length.
  expect(declared).toEqual(expect.arrayContaining([...written.split(/\s+/), ...referred]))
  // Counts different names, so a name listed twice would make the number too small.
  expect(new Set(valuesOf(part, /lsdException w:name="([^"]+)"/g)).size).toBe(latentCount)
})
