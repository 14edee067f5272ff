/*
 * Exercises the conversion between Markdown and the editor's HTML in both directions, mostly from
 * tables of pairs. The first table holds Markdown that survives reading and writing unchanged; the
 * later ones hold HTML that is only written, signs that must stay words, and foreign spellings
 * that are only read. Small builders make the expected HTML, and the reader's result is stripped
 * of some attributes so that whole strings can be compared. Further down, front matter travels
 * beside the body, a reduced schema passes through stored HTML, and very long or repetitive input
 * has to be read and saved.
 */
import { describe, expect, test } from 'vitest'
import { convert as writeHtml } from '../html/editorHtmlToHtml'
import { convert as readHtml } from '../html/htmlToEditorHtml'
import { convert as write } from './editorHtmlToMarkdown'
import { convert as read } from './markdownToEditorHtml'

/**
 * Without content it is the empty paragraph that a blank line between two paragraphs becomes:
 * `One\nTwo\n\nThree` gives four paragraphs, the third of them empty.
 */
const p = (content = '') => `<p>${content}</p>`
const li = (...blocks: string[]) => `<li>${blocks.join('')}</li>`
const ul = (...items: string[]) => `<ul>${items.join('')}</ul>`
const quote = (text: string) => `<blockquote>${p(text)}</blockquote>`
const tasks = (...items: string[]) => `<ul data-type="taskList">${items.join('')}</ul>`
/**
 * The two states list their attributes in a different order. Results are compared as strings, so
 * that order matters as much as the values.
 */
const task = (done: boolean, ...blocks: string[]) =>
  `<li${done ? ' data-checked="true" data-type="taskItem"' : ' data-type="taskItem" data-checked="false"'}>` +
  `<label><input type="checkbox"${done ? ' checked' : ''}></label><div>${blocks.join('')}</div></li>`
/**
 * The source goes into the attribute as it is, so a caller has to pass characters such as `&` or a
 * double quote in their escaped form.
 */
const tex = (source: string) => `<span data-type="inline-tex" tex="${source}"></span>`
const reference = (name: string) => `<span data-type="reference" name="${name}"></span>`
const citation = (name: string, wrapped: boolean) =>
  `<span data-type="citation" name="${name}" wrapped="${wrapped}"></span>`
/**
 * This is the definition, which `reference` points to by name. Its lines share one paragraph, so
 * `[^n]: b` with an indented `c` below is `b<br>c`.
 */
const footnote = (name: string, content: string) =>
  `<div data-type="footnote" name="${name}">${p(content)}</div>`
const pageBreak = '<div class="pageBreak"></div>'
/**
 * Markdown has no sign for a page break, so this line of HTML stands for one there, and the class
 * above stands for it in the editor.
 */
const pageBreakLine = '<div style="page-break-after: always;"></div>'

async function editorForm(markdown: string, schema?: 'html'): Promise<string> {
  // The expected strings leave these three attributes out. A test that cares about one of them has
  // to call `read` itself, as those on front matter do with `dir`.
  return (await read(markdown, 'edit', schema)).value.replace(/ (dir|id|data-meta)="[^"]*"/g, '')
}

// A row fits here only if its Markdown is already spelled the way the writer spells it, with
// blanks inside the dollar signs of a formula, for example. A formula that holds a dollar sign
// itself, such as `a\$`, gets two on either side. Other spellings of the same content belong in
// the table of Markdown from elsewhere.
test.each([
  ['One\nTwo\n\nThree', p('One') + p('Two') + p() + p('Three')],
  ['# A\n\nb\n## C', '<h1>A</h1>' + p() + p('b') + '<h2>C</h2>'],
  [
    '**a**_b_ ~~c~~ ***d***',
    p('<strong>a</strong><em>b</em> <s>c</s> <em><strong>d</strong></em>'),
  ],
  ['a `  b   c  ` d', p('a <code> b   c </code> d')],
  ['(**a**) "*b*" a/**b**/c', p('(<strong>a</strong>) "<em>b</em>" a/<strong>b</strong>/c')],
  ['([a](b)) (`c`) d.[^n]', p(`(<a href="b">a</a>) (<code>c</code>) d.${reference('n')}`)],
  ['5 \\$ and \\[aside]', p('5 $ and [aside]')],
  [
    'https://a.example/~b/c_(d)?e=1&f=*g*h \\*h\\*',
    p('https://a.example/~b/c_(d)?e=1&amp;f=*g*h *h*'),
  ],
  ['https://a.example/?b\\&amp;', p('https://a.example/?b&amp;amp;')],
  ['<https://a.example>', p('<a href="https://a.example">https://a.example</a>')],
  ['a\n3. b\n4. c\n\nd', p('a') + `<ol start="3">${li(p('b'))}${li(p('c'))}</ol>` + p('d')],
  ['* a\n\n* b\n\n\n* c', ul(li(p('a'))) + ul(li(p('b'))) + p() + ul(li(p('c')))],
  ['*\n    * a', ul(li(p(), ul(li(p('a')))))],
  ['100. a\n     b', `<ol start="100">${li(p('a'), p('b'))}</ol>`],
  [
    '- [x] a\n    b\n    1. c\n    - [ ]',
    tasks(task(true, p('a'), p('b'), `<ol>${li(p('c'))}</ol>`, tasks(task(false, p())))),
  ],
  [
    '> a\n>\n> b\n> > c',
    `<blockquote>${p('a')}${p()}${p('b')}<blockquote>${p('c')}</blockquote></blockquote>`,
  ],
  ['> a\n\n> b\n\n\n> c', quote('a') + quote('b') + p() + quote('c')],
  ['```js x=1\na\\\n```', '<pre meta="x=1"><code class="language-js">a\\</code></pre>'],
  ['$$\na \\\\ \nb\n$$', '<div data-type="block-tex" tex="a \\\\\nb"></div>'],
  ['$ x^2 $ and $$ a\\$ $$', p(`${tex('x^2')} and ${tex('a\\$')}`)],
  ['In 2 $ sin x = 3 $, $ f = m a $', p(`In 2 ${tex('sin x = 3')}, ${tex('f = m a')}`)],
  ['10<sup>6</sup> Hey!<sub>2</sub>O', p('10<sup>6</sup> Hey!<sub>2</sub>O')],
  [
    '彼&#x306F;**「a。」**&#x305D;し&#x3066;*（b）* **"서울"**&#xC5D0;서',
    p('彼は<strong>「a。」</strong>そして<em>（b）</em> <strong>"서울"</strong>에서'),
  ],
  ['[@a;b] [( @c )]', p(`${citation('@a;b', false)} ${citation('@c', true)}`)],
  ['<!-- *a* -->\nb', p('&lt;!-- *a* -->') + p('b')],
  ['<!--\n*a*\n\n* b_c_ -->\nd', p('&lt;!--') + p('*a*') + p() + p('* b_c_ -->') + p('d')],
  ['# a <!-- b -->\nc <!-- *d* \\ --> e', '<h1>a &lt;!-- b --></h1>' + p('c &lt;!-- *d* \\ --> e')],
  ['\\<!-- a --> b', p('&lt;!-- a --> b')],
  [
    'a\n\\begin{align*}\nb &= \\{c\\} \\, d * e \\\\\n- f_1 * g_1\n\\end{align*}\nh\n* \\begin{a}\n    \\\\{\n    \\end{a}',
    p('a') +
      p('\\begin{align*}') +
      p('b &amp;= \\{c\\} \\, d * e \\\\') +
      p('- f_1 * g_1') +
      p('\\end{align*}') +
      p('h') +
      ul(li(p('\\begin{a}'), p('\\{'), p('\\end{a}'))),
  ],
  ['[@b, p. 1] [see @c] \\[@d]', p('[@b, p. 1] [see @c] [@d]')],
  ['As @b [p. 1] says.^[Not *c*.]', p('As @b [p. 1] says.^[Not <em>c</em>.]')],
  ['@b \\[@c] [^\\[d](e) ^[f]\\(g)', p('@b [@c] <a href="e">^[d</a> ^[f](g)')],
  ['[[a]] ![[b c]] [[d]]\\(e) \\[f]', p('[[a]] ![[b c]] [[d]](e) [f]')],
  ['\\[\\[@a]] \\[\\[^b]] \\[\\[( c )]]', p('[[@a]] [[^b]] [[( c )]]')],
  ['> [!NOTE]\n\n> \\[!a]: b', quote('[!NOTE]') + quote('[!a]: b')],
  ['#a #b\n==c== d\n\\# e\n\\==', p('#a #b') + p('==c== d') + p('# e') + p('==')],
  ['The $ n $th and $ (n+1) $st', p(`The ${tex('n')}th and ${tex('(n+1)')}st`)],
  ['[^n]\\: a\n\n[^n]: b\n    c', p(`${reference('n')}: a`) + footnote('n', 'b<br>c')],
  [`a\n\n${pageBreakLine}\n\n# B`, `${p('a')}${pageBreak}<h1>B</h1>`],
  [
    '| a |       b |\n| - | ------: |\n|   | $ \\|x $ |',
    `<div class="tableWrapper"><table><tbody><tr><th>${p('a')}</th><th align="right">${p('b')}</th></tr>` +
      `<tr><td>${p()}</td><td align="right">${p(tex('|x'))}</td></tr></tbody></table></div>`,
  ],
  [
    '| a<br>b<br><br>c |\n| --------------- |',
    `<div class="tableWrapper"><table><tbody><tr><th>${p('a<br>b<br><br>c')}</th></tr></tbody></table></div>`,
  ],
])('%j is read and written back', async (markdown, html) => {
  expect(await editorForm(markdown)).toBe(html)
  // Writing starts from the expected HTML and not from what was just read, so a mistake in one
  // direction cannot be hidden by its mirror image in the other.
  expect((await write(html)).value).toBe(markdown)
})

// These go one way, because reading the result would not give the same HTML. Markdown cannot close
// a mark behind a blank, so the blank in `<strong>a </strong>b` moves out of it, and bold `a)` in
// front of a letter gains a blank for the mark to close at all. Footnotes move to the end with
// their names in lower case, and an empty one is dropped.
test.each([
  [p('<strong>a </strong>b'), '**a** b'],
  [p('a.<strong>b</strong>'), 'a. **b**'],
  [p('<strong>a)</strong>b<em>(c</em>'), '**a)** b *(c*'],
  [p('<strong>a <a href="b">c</a></strong>'), '**a** [c](b)'],
  [p('<strong>a https://b.example/c</strong>d e'), '**a https://b.example/cd** e'],
  [p('<a href="https://a.example/b">https://a.<em>example</em>/b</a>'), '<https://a.example/b>'],
  [p('a.<br>b') + '<h1>c<br>d</h1>', 'a.\nb\n# c d'],
  [footnote('One', 'a') + p(reference('One')) + footnote('two', ''), '[^one]\n\n[^one]: a'],
  [p('a') + footnote('b', 'c') + p('d'), 'a\n\nd\n\n[^b]: c'],
  [p(citation('[@a; @b]', true)), '[( @a;@b )]'],
  [`<div>a</div>${p('b <span style="color: red">c</span>')}`, 'a\nb c'],
])('writes %s', async (html, markdown) => {
  expect((await write(html)).value).toBe(markdown)
})

// Blanks inside the dollar signs do not settle the matter, since the writer puts them there
// itself: `$ f = m a $` is a formula, but `10 $ - 20 $` is two prices. Tags that are unknown, or
// known but never closed, stay words too.
test.each([
  'It was $5, then $ 6 and $ 7',
  'Either 5 $ or 6 $ each',
  'It was $5-$6, US$7 or 8$, and then 9$',
  'From $20 to 30$, $HOME/bin:$PATH, and $more for rent and less$',
  'Tickets 10 $ - 20 $ each, then 10 $ a 20 $',
  'A cab is $ 5 / $ 10, or 10 $ and $ 20',
  'Need more $ for rent and less $ for fun',
  'More $ than $ sense, плати $ за $ это',
  'I had 20 $ - a friend had 10 $, or 30 $ = a lot of $ for me',
  'Lunch 20 $ + a 5 $ tip, so save $ - spend $ - repeat',
  '$$ but the sushi was $$',
  '[@home; then work] and [@home then work]',
  '$$ well spent',
  'It was $$cheap$$, and then $$5',
  'An [aside], [me@example.com] and [lunch with @anna]',
  '[note]: remember',
  'I smiled <grin>',
  'Today I learnt the <script> tag',
  'Use <style> for that',
  'A <pre> keeps blanks',
  'An open <b> tag',
  '~~~ Friday ~~~',
  'https://a.example/_ask_/*/__init__.py (www.a.example/_b_)',
  'An ``open` run',
])('%j stays text', async (line) => {
  // The second line shows whether an opener reached beyond its own line, for then `end` would not
  // be a paragraph by itself. `replace` escapes the first `<` only, so a row may hold no more than
  // one.
  expect(await editorForm(`${line}\nend`)).toBe(p(line.replace('<', '&lt;')) + p('end'))
})

test('a "<br>" on a line of its own is an empty line, and leaves the marks below it', async () => {
  expect(await editorForm('a\n<br>\n**b**')).toBe(p('a') + p() + p('<strong>b</strong>'))
  // Right below a line of text, `---` would turn that line into a heading. The empty line between
  // them makes it a rule.
  expect(await editorForm('a\n<br>\n---\nb')).toBe(p('a') + p() + '<hr>' + p('b'))
  // A line separator does not end a line in Markdown, so both letters belong to the heading above
  // the dashes.
  expect(await editorForm('<br>\n===\na\u2028b\n---')).toBe(p() + p('===') + '<h2>a\u2028b</h2>')
})

// A numbered list goes on only while its numbers rise by one: of 12, 17, 18, 18 and 1, just the
// first 18 joins the item before it, which leaves four lists. `[d]: Yes` gives no address, so it
// stays a line of text and `[d]` stays words. A formula between double dollar signs on one line is
// a block between paragraphs, but an inline formula as the content of a list item or a quote.
test.each([
  ['A\r\n===\r\nb\r\n    c', `<h1>A</h1>${p('b')}${p('c')}`],
  ['[a][1]\n[1]: https://a.example', p('<a href="https://a.example">a</a>')],
  [
    '[@a][1] [@b][^n] [@c][d](e)\n[1]: https://a.example',
    p(
      `<a href="https://a.example">@a</a> ${citation('@b', false)}${reference('n')} ` +
        `${citation('@c', false)}<a href="e">d</a>`,
    ),
  ],
  [
    '[a][b] [c] [d]\n[b]: e/f.md#g "h"\n[c]: <i j>\n[d]: Yes',
    p('<a href="e/f.md#g" title="h">a</a> <a href="i j">c</a> [d]') + p('[d]: Yes'),
  ],
  [
    '[a][] [b]\n\n[a]: license\n[b]:\n  https://b.example\n\n[c]:\nhttps://c.example',
    p('<a href="license">a</a> <a href="https://b.example">b</a>') +
      p('[c]:') +
      p('https://c.example'),
  ],
  ['[a][B] [c]\n\n[b]: license\n[c]: Yes', p('<a href="license">a</a> [c]') + p('[c]: Yes')],
  [
    'a[^b][^c] [d][@e]\n\n[^b]: f\n[^c]: https://a.example',
    p(`a${reference('b')}${reference('c')} [d]${citation('@e', false)}`) +
      footnote('b', 'f') +
      footnote('c', 'https://a.example'),
  ],
  ['- a\n- [X] b', ul(li(p('a'))) + tasks(task(true, p('b')))],
  ['a\n\n    b', `${p('a')}${p()}<pre><code>b</code></pre>`],
  ['a <u>b</u>', p('a <u>b</u>')],
  ['<aside>\na\n\n</aside>', p('\na')],
  ['<img src="a"\n  alt="b"> c\n- d', p('<img src="a" alt="b"> c') + ul(li(p('d')))],
  ['a <b\nand c> d', p('a &lt;b') + p('and c> d')],
  ['**https://a.example/_b_**, *c*', p('<strong>https://a.example/_b_</strong>, <em>c</em>')],
  ['**https://a.example/_b**c', p('<strong>https://a.example/_b</strong>c')],
  [
    '- [a\n  b](c)\n- d **e\n  f\n  g** `h\n  i`\n- j',
    ul(
      li(p('<a href="c">a</a>'), p('<a href="c">b</a>')),
      li(
        p('d <strong>e</strong>'),
        p('<strong>f</strong>'),
        p('<strong>g</strong> <code>h</code>'),
        p('<code>i</code>'),
      ),
      li(p('j')),
    ),
  ],
  ['the $n$th and the $(n+1)$st', p(`the ${tex('n')}th and the ${tex('(n+1)')}st`)],
  ['a $x$ and $E = mc^2$, ($y$).', p(`a ${tex('x')} and ${tex('E = mc^2')}, (${tex('y')}).`)],
  [
    '$$\\begin{aligned}\n    a &= b \\\\\n+ c\n\\end{aligned}$$\n- d\n  $$\n  x $$\n\ne',
    '<div data-type="block-tex" tex="\\begin{aligned}\n    a &amp;= b \\\\\n+ c\n\\end{aligned}"></div>' +
      ul(li(p('d'), '<div data-type="block-tex" tex="x"></div>')) +
      p('e'),
  ],
  [
    'So\n$$x^2$$\n- $$y^2$$\n\n> $$z^2$$',
    p('So') +
      '<div data-type="block-tex" tex="x^2"></div>' +
      ul(li(p(tex('y^2')))) +
      `<blockquote>${p(tex('z^2'))}</blockquote>`,
  ],
  [
    '$$\nx\n$$ {#eq:one}\nb\n\n$$\ny\n$$\nc\\',
    '<div data-type="block-tex" tex="x"></div>' +
      p('{#eq:one}') +
      p('b') +
      p() +
      '<div data-type="block-tex" tex="y"></div>' +
      p('c\\'),
  ],
  ['$$spent on food\nand more$$', p('$$spent on food') + p('and more$$')],
  ['So $$x\\,dx$$ and $$y$$.', p(`So ${tex('x\\,dx')} and ${tex('y')}.`)],
  ['a\\\nb\\\\\nc\\', p('a') + p('b\\') + p('c\\')],
  ['<div>a <textarea></div>\n\nb', `<p>a &lt;textarea></p>${p('b')}`],
  [
    'a <b>b\n```js x=1\nc\n```\nd</b>',
    `${p('a <b>b</b>')}<pre meta="x=1"><code class="language-js">c</code></pre>${p('<b>d</b>')}`,
  ],
  [
    '12. a\n17. b\n18. c\n18. d\n1. e',
    `<ol start="12">${li(p('a'))}</ol><ol start="17">${li(p('b'))}${li(p('c'))}</ol>` +
      `<ol start="18">${li(p('d'))}</ol><ol>${li(p('e'))}</ol>`,
  ],
  [
    '9. a\n  b\n10. c\n   `d`\n\n    e\n- f\n g\nh\n- i\n  - j\n  k',
    `<ol start="9">${li(p('a'), p('b'))}${li(p('c'), p('<code>d</code>'), p(), p('e'))}</ol>` +
      ul(li(p('f'))) +
      p('g') +
      p('h') +
      ul(li(p('i'), ul(li(p('j'))), p('k'))),
  ],
  [
    '[^a]: b\n*c* d\n  e\n[^f]: g\nh\n- i\n\n[^j]: k\n\nl',
    footnote('a', 'b<br><em>c</em> d<br>e') +
      footnote('f', 'g<br>h') +
      ul(li(p('i'))) +
      footnote('j', 'k') +
      p('l'),
  ],
  ['1. a\n\n2. b\n\n1. c', `<ol>${li(p('a'))}${li(p('b'))}</ol><ol>${li(p('c'))}</ol>`],
])('reads Markdown from elsewhere: %j', async (markdown, html) => {
  expect(await editorForm(markdown)).toBe(html)
})

test('code is written around a formula, a picture and a line break', async () => {
  const image = '<img src="b.png" alt="b">'
  // Markdown takes what stands between backticks literally, so a formula or a picture in there
  // would turn into its source. The mark ends in front of each such piece and begins again behind
  // it. Blanks at its edges land outside, where the two before `d` become one.
  const html = p(`<code>a ${tex('x')} c${reference('n')} ${image}  d<br>e</code>`)
  expect((await write(html)).value).toBe('`a` $ x $ `c`[^n] ![b](b.png) `d`\n`e`')
})

test('raised words go on being raised on the next line', async () => {
  // The break is written as a new line, which is read as a paragraph of its own, so each line gets
  // a whole pair of tags.
  expect((await write(p('a<sup>b<br>c</sup>'))).value).toBe('a<sup>b</sup>\n<sup>c</sup>')
})

describe('front matter', () => {
  test('is written before the body and read as a record', async () => {
    // The second argument is the YAML without its fences. A blank line follows them even when the
    // body is empty.
    expect((await write(p(), 'a: 1')).value).toBe('---\na: 1\n---\n\n')
    const { value, metadata } = await read((await write(p('b'), 'a: 1')).value, 'edit')
    expect([value, metadata.yaml]).toEqual(['<p dir="auto">b</p>', { a: 1 }])
  })

  test.each(['view', 'print'] as const)('is shown among the words in the %s form', async (mode) => {
    const { value } = await read('---\nMorning: coffee\n---\nNoon', mode)
    // The pattern collects the words that directly follow a tag, so the fences are shown to be
    // printed as well, whatever markup surrounds them.
    expect(value.match(/(?<=>)[^<]+/g)).toEqual(['---', 'Morning: coffee', '---', 'Noon'])
  })

  test.each([
    ['---\na: [\n\nb: 1\n---\nText', 'a: [\n\nb: 1'],
    ['---\na: 1\n...\n\nText', 'a: 1'],
    ['---\n# later\n---\nText', '# later'],
    ['---\n---\nText', ''],
  ])('stands beside the text, whatever it holds: %j', async (markdown, yaml) => {
    const { value, metadata } = await read(markdown, 'edit')
    // The source is compared and not the record, because an unclosed `[` cannot be parsed and a
    // lone comment holds no value, yet both must come back on saving.
    expect([value, metadata.yamlSource]).toEqual(['<p dir="auto">Text</p>', yaml])
    // An empty source stays empty here, so that the two fences follow each other directly. Any
    // other ends in one line break, although the writer is handed one already and must not add a
    // second.
    const lines = yaml && `${yaml}\n`
    expect((await write(value, `${yaml}\n`)).value).toBe(`---\n${lines}---\n\nText`)
  })

  test('is not what two rules enclose', async () => {
    expect(await editorForm('---\n\na\n\n---\nb')).toBe(`<hr>${p('a')}<hr>${p('b')}`)
    // A bare word without a key is no front matter. The second `---` then stands right under it
    // and makes it a heading.
    expect(await editorForm('---\na\n---\nb')).toMatch(/^<hr><h2.*>a<\/h2>/)
  })
})

describe('what the HTML schema lacks', () => {
  const lines = ['$x$ [^n] [( @a; @b )] [@a; @b]', '$$', 'y', '$$', '[^n]: b $z$']
  // Ends of paragraphs become line breaks before the remaining tags go, which leaves words that
  // can be compared with Markdown line by line.
  const wordsOf = (html: string) => html.replace(/<\/p>|<br>/g, '\n').replace(/<[^>]+>/g, '')

  test('is loaded as its source', async () => {
    // The empty last entry adds a final line break, to match the one that `wordsOf` makes of the
    // last paragraph's end.
    const source = ['---', 'a: 1', '---', ...lines, ''].join('\n')
    expect(wordsOf(await editorForm(source, 'html'))).toBe(source)
  })

  const load = async (markdown: string) => (await read(markdown, 'edit', 'html')).value
  // The way of a document that is saved as HTML and opened for viewing later: editor HTML to
  // stored HTML, then to the view form.
  const storedAndViewed = async (html: string) =>
    (await readHtml((await writeHtml(html)).value, 'view')).value

  test('is written to Markdown as what it stands for', async () => {
    const markdown =
      '$ x $ [^n] [( @a;@b )] [@a;@b]\n$$\ny\n$$\n* c\n    $$\n    d\n    $$\n\n[^n]: b $ z $'
    // Formulas and citations are mere words in this schema, but the writer must not escape their
    // dollar signs and brackets as it would those of ordinary text.
    expect((await write(await load(markdown))).value).toBe(markdown)
  })

  test('is stored as what its source says by then', async () => {
    const markdown = lines.join('\n')
    const loaded = await load(markdown)
    expect(await load((await writeHtml(loaded)).value)).toBe(loaded)
    expect(await storedAndViewed(loaded)).toBe((await read(markdown, 'view')).value)

    const changed = loaded.replace(/(?<=>[^<]*)[anxyz](?=[^>]*<)/g, 'new')
    const expected = markdown.replace(/[anxyz]/g, 'new')
    expect(await storedAndViewed(changed)).toBe((await read(expected, 'view')).value)
  })

  test.each([
    ['$x$', '$x'],
    ['$x$', '$$'],
    ['$x$', '$x$y$'],
    ['$x$', '$<img src="a">$'],
    ['[^n]', '[^(n)]'],
  ])('is stored as words where %s has become %s', async (source, words) => {
    // The new words come from a function because `$` is special in a replacement string, where
    // `$$` would yield a single dollar sign.
    const loaded = (await load(lines.join('\n'))).replace(source, () => words)
    expect((await writeHtml(loaded)).value).toContain(`<span>${words}</span>`)
  })
})

/**
 * Once repeated, these nest deeply or leave many openers without an end. `> ` fills the 60,000
 * characters with 30,000 marks for a quote inside a quote.
 */
const hostile = [
  '*',
  '*a',
  '[a](',
  '[a](b)',
  '\\**',
  '[a]: ',
  '<a ',
  '> ',
  '+ ',
  '1. ',
  '- 1) ',
  'a\n===\n',
  '> a\n\n',
  '- > a\nb\n',
  '1. a\n\nb\n\n',
]

test.each(hostile)('%j many times over is read, and saved the same twice', async (piece) => {
  // `repeat` drops a fraction, so the last piece, nine characters long, comes 6666 times.
  const text = `x\n${piece.repeat(60_000 / piece.length)}end`
  const save = async (markdown: string) => (await write(await editorForm(markdown))).value
  const first = await save(text)
  expect(first).toMatch(/end$/)
  // The first save may spell things differently from the input, but from then on saving must
  // change nothing.
  expect(await save(first)).toBe(first)
})

// The length is the point: a pattern that starts over at each character would take far too long. A
// fragment of the result is enough to show that reading came to an end.
test.each([
  ['blanks below a line', `a\n${' '.repeat(300_000)}b`, '<p>a</p>'],
  ['a long word between dollar signs', `a $5${'b'.repeat(200_000)}$ c`, '5b'],
  ['a citation of many works', `[${'@a;'.repeat(100_000)}]`, '@a;'],
  ['line separators above a rule', `---\n${'a\u2028'.repeat(100_000)}\n---\nb`, '<p>b</p>'],
])('%s: the reader is not held up', async (_, markdown, expected) => {
  expect(await editorForm(markdown)).toContain(expected)
})

test('a long address to which thousands refer is not repeated for each', async () => {
  const markdown = `${'![a] '.repeat(3000)}\n\n[a]: http://a.example/${'b'.repeat(80_000)}`
  const html = await editorForm(markdown)
  // Written out for each of the 3000 pictures, an address of 80,000 characters would come to about
  // 240 million.
  expect(html.length).toBeLessThan(1_000_000)
  expect(html).toContain('[a]: http://a.example/')
})

test('empty lines in a script and addresses behind a bracket do not hold up the save', async () => {
  // The bracket never closes, so a search for the end of a citation runs through all the works in
  // vain.
  expect((await write(p(`[${'@a '.repeat(100_000)}`))).value).toContain('@a @a')
  const lines = `a${'\n'.repeat(200_000)}b`
  // The line break before `</code>` only ends the last line, so the closing fence follows without
  // an empty line, while the 200,000 breaks inside are all kept.
  expect((await write(`<pre><code>${lines}\n</code></pre>`)).value).toBe(`\`\`\`\n${lines}\n\`\`\``)
})

test('a table that would be mostly empty cells shows its source', async () => {
  const wide = (cell: string) => `|${`${cell}|`.repeat(4000)}`
  // Short rows of a table are filled up to the width of its head, which would make 16 million
  // cells out of 4000 rows with one cell each.
  const rows = '|b|\n'.repeat(4000)
  expect(await editorForm(`${wide('a')}\n${wide('-')}\n${rows}`)).toContain('<p>|b|</p><p>|b|</p>')
})
