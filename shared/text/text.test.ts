/*
 * Checks the text helpers in two ways: small tables pin exact results for ordinary text, and
 * inputs of thousands of repeats must still come out bounded in size, with their last words in
 * place. The cutting functions are tested directly, while the Markdown tests go through the whole
 * conversion to HTML. Where limitPieces splits a text, both halves are looked at: the part drawn
 * as markup and the rest shown as source or words.
 */
import { expect, test } from 'vitest'
import { allowedAttributeValue } from '../html/sanitizer'
import { isDense, limitPieces } from './limitPieces'
import { markdownToHtml } from './markdownToHtml'
import { truncateHtml } from './truncateHtml'
import { truncateMarkdown } from './truncateMarkdown'

// An entity or an emoji counts as one character, tags and comments as none: a, &amp;, b, &lt; and
// one emoji make five. The closing ul also takes the open li off the stack, so no closer is added
// for it.
test.each([
  ['<p>abc</p><p>d</p>', '<p>abc</p><p>d</p>'],
  ['<p>abcde</p><p>f</p>', '<p>abcde</p>'],
  ['<p>ab<b>c<br>defg</b></p>', '<p>ab<b>c<br>de</b></p>'],
  ['<p><a title="a>b">abcdef</a></p>', '<p><a title="a>b">abcde</a></p>'],
  ['<!-- note -->a&amp;b&lt;😀😀', '<!-- note -->a&amp;b&lt;😀'],
  ['<ul><li>ab</ul>1 < 2', '<ul><li>ab</ul>1 <'],
  ['<title>Re: x</title><STYLE>p {}</STYLE ><p>abcdef</p>', '<p>abcde</p>'],
  ['<![if !lists]>1. <![endif]>abc', '<![if !lists]>1. <![endif]>ab'],
])('five characters of the HTML %j', (html, expected) => {
  expect(truncateHtml(html, 5)).toBe(expected)
})

// The text is first shortened to 160 characters, 32 for each one kept. These are nothing but half
// a tag, and dropping it would leave nothing, so they are counted as plain text.
test('a tag that never ends does not stall the cut', () => {
  expect(truncateHtml(`<a ${'x="y" '.repeat(2000)}`, 5)).toBe('<a x=')
})

// A cut is noted only after a visible character, with the spans open there. In abcde**f** it stays
// before the opening stars, so no empty span is left behind.
test.each([
  ['**abcde**', '**abcde**'],
  ['abcd efg', 'abcd...'],
  ['**ab _cdef_ g**', '**ab _cd_**...'],
  ['**abcd efg**', '**abcd**...'],
  ['abcde**f**', 'abcde...'],
  ['`a*b*cdef`', '`a*b*c`...'],
  ['a_b_cdef', 'a_b_c...'],
  ['* ab\n* cd', '* ab...'],
  ['```\nabcdefg\n```', '```\nabcd\n```\n...'],
])('five characters of the Markdown %j', (markdown, expected) => {
  expect(truncateMarkdown(markdown, 5)).toBe(expected)
})

const HOSTILE = [
  '*_'.repeat(40_000) + 'x' + '_*'.repeat(40_000),
  '<div>'.repeat(40_000),
  '<!--'.repeat(40_000),
  '<a "'.repeat(40_000),
  '**a'.repeat(40_000),
  `<p style="color:${'a'.repeat(400_000)}">x</p>`,
]

test.each(HOSTILE)('a preview of %.9j… is short', (text) => {
  // Of the div tags, 32 * 256 = 8192 characters are read, which hold 1638 whole ones. With a
  // closer of six characters for each, the result has 18,018.
  expect(truncateHtml(text, 256).length).toBeLessThan(20_000)
  expect(truncateMarkdown(text, 256).length).toBeLessThan(4000)
  expect(allowedAttributeValue('style', `color:${text}`)).toBeDefined()
})

test('a preview passes over a long comment and a picture', () => {
  const long = 'a'.repeat(10_000_000)
  // The picture's tag is dropped for being longer than 1000 characters, so One, the blank and t
  // make the five.
  expect(truncateHtml(`<!--${long}--><p><img src="${long}">One two`, 5)).toBe('<p>One t</p>')
})

test.each(['> ', '- ', '>', '+ ', '1. ', '- 2) ', '> + '])(
  'the text after 3000 times %j is still given',
  (marker) => {
    expect(markdownToHtml(`${marker.repeat(3000)}x\n\nend`)).toMatch(/x[^]*end/)
  },
)

test.each(['a ', 'a\\a\\*', '- [ ] a@b.c ', '[^a]: '])(
  '%j many times over, below a bracket that nothing closes, hides no other text',
  (piece) => {
    const markdown = `[\n${piece.repeat(300_000 / piece.length)}\n\nend`
    // The last word may be drawn as a paragraph or stand in a block of code.
    expect(markdownToHtml(markdown)).toMatch(/\bend<\/(?:p|code)>/)
  },
)

const day = '## Day 1\n\n- *Up* at six\n- Walked to the [old bridge](https://a.test)\n\n'

// Four tildes open the block, so the three inside do not close it, and the bars and stars there
// are no markup.
test.each([
  ['a diary', day.repeat(5000)],
  ['a long block of code', `# a\n~~~~\n${'- |*a*|\n~~~\n'.repeat(10_000)}~~~~\n\nend`],
])('%s is drawn to its end', (_, markdown) => {
  expect(limitPieces(markdown, 'md')).toEqual({ drawn: markdown, rest: '' })
})

test.each([
  ['md', '| a | b |\n', '| Monday 3 March | Bread and soap | Anna | 12.50 |\n'],
  ['md', '|', 'either || or the other words\n'],
  ['md', '1. 1. a\n', 'x + '],
  ['md', '\n', '- several words\n'],
  ['md', 'a\r', '- several words\r'],
  ['md', '<b id=a>b', '<tr><td>12.03.2024</td><td>Bread and soap</td></tr>\n'],
  ['html', '<li>a', '<li dir="auto">some words'],
  ['html', '<td>1', '<tr><td><p>12.03.2024</p></td><td><p>Bread and soap</p></td></tr>'],
  ['html', '<ul class="task"><li>one two three</ul>', '<ul><li>one two three</ul>'],
  ['html', '<p>a<b>b', '<p>some words,<br>and <b>two</b> more'],
  ['html', `<p>a<a href="${'b'.repeat(400)}">b`, `<li>a<a href="${'b'.repeat(400)}">b</a>`],
  ['fountain', 'one\ttwo\n(x)\n', '\t\t\tONE\n\t\ttwo and more words\n\n'],
])('of %s, 100 KB of %j are dense, and of %j are not', (format, dense, other) => {
  expect(isDense(dense.repeat(100_000 / dense.length), format)).toBe(true)
  expect(isDense(other.repeat(100_000 / other.length), format)).toBe(false)
})

test('a list that goes ever deeper is read in time, and the one after it is a list', () => {
  const stairs = Array.from({ length: 310 }, (_, depth) => `${'  '.repeat(depth)}- a`).join('\n')
  const html = markdownToHtml(`${stairs}\n\nend\n\n- b`)
  expect(html.match(/<ul>/g)?.length).toBeLessThan(110)
  expect(html).toMatch(/<li>b<\/li>\n<\/ul>$/)
})

test.each(['- a <b>\n', '# a <b>\n', '|a <b>|c|\n', 'a <b>\n\n'])(
  'of thousands of lines %j and no more, the later ones are shown as their source',
  (line) => {
    const { drawn, rest } = limitPieces(line.repeat(12_000), 'md')
    const lines = drawn.match(/\n/g)?.length
    expect(lines).toBeGreaterThan(1000)
    expect(lines).toBeLessThan(10_001)
    // Without a match the source stays empty and the comparison below fails. That comparison also
    // catches a line lost or doubled where the text is split.
    const [, source = ''] = /^<pre><code>([^<]*)<\/code><\/pre>$/.exec(rest) ?? []
    const shown = source.replaceAll('&lt;', '<').replaceAll('&gt;', '>')
    expect(drawn + shown).toBe(line.repeat(12_000))
  },
)

test('where many texts are drawn at once, less of a dense one is', () => {
  const row = '|a|b|\n'
  const html = markdownToHtml(`${row}|-|-|\n${row.repeat(1000)}`, 2000)
  // Drawn in full, the 1000 rows below the header would give exactly 2000 of these cells.
  expect(html.match(/<td/g)!.length).toBeLessThan(2000)
  expect(html.endsWith(`${row}</code></pre>`)).toBe(true)
})

// A cell holds five elements, so the 2500 drawn ones make 12,500. In the rest each cell becomes
// one line, and a bare < is escaped like a written &lt;.
test('of thousands of elements and no more, the later ones are shown as their words', () => {
  const cell = '<td class="b"><p>a<b>b</b> &lt; <u>c</u> < <i>d</i></p></td> '
  const { drawn, rest } = limitPieces(cell.repeat(5000), 'html')
  expect(drawn).toBe(cell.repeat(2500))
  expect(rest).toBe(`<pre><code>${'\nab &lt; c &lt; d'.repeat(2500)}\n</code></pre>`)
})

// A numbered item stays in the list when its number is one higher, or when 0 or 1 is repeated. So
// 17 after 13 starts a new list, as does a second 12, but not a second 1. In the wide table, short
// rows must end after their own cell: filled up, 1500 rows of 1500 columns would make 2.25 million
// cells.
test.each([
  ['- '.repeat(60), '<hr>'],
  ['a\nb', '<p>a<br>\nb</p>'],
  ['a\rb', '<p>a<br>\nb</p>'],
  ['~~a~~', '<del>a</del>'],
  ['a\n~~~ Friday ~~~ \nb', '<p>a<br>\n~~~ Friday ~~~<br>\nb</p>'],
  ['~~~ a ~~~\n```\nb\n```', '<p>~~~ a ~~~</p>\n<pre><code>b\n'],
  ['~~~ sh\n~/a\n~~~ \nb', '~/a\n</code></pre>\n<p>b</p>'],
  [`|${'a|'.repeat(1500)}\n|${'-|'.repeat(1500)}\n${'|b|\n'.repeat(1500)}`, '<td>b</td>\n</tr>'],
  ['[see me@a.test', '[see <a href="mailto:me@a.test" target="_blank"'],
  ['see https://a.test', '<a href="https://a.test" target="_blank" rel="noopener noreferrer">'],
  ['https://a.test/_b_/c *d*', '<a href="https://a.test/_b_/c"'],
  ['|My day|\n|-|\n|1|', '<th id="my_day">'],
  ['[note]: http://a.test', '<p>[note]: http://a.test</p>'],
  ['[^1]: a *note*\n\nb', '<p>[^1]: a *note*</p>'],
  ['[a][1] b[^1]\n\n[1]: /c\n\n[^1]: d', '<p><a href="/c"'],
  ['[1]: /a\n[1]: /b\n\n[c][1]', '<p>[1]: /b</p>\n<p><a href="/a"'],
  ['12. a\n13. b\n17. c\n1. d', '<ol start="17">\n<li>c</li>\n</ol>\n<ol>\n<li>d</li>'],
  ['12. a\n12. b', '<ol start="12">\n<li>b</li>'],
  ['1. a\n1. b', '<li>a</li>\n<li>b</li>'],
  ['- [x] done', '<input type="checkbox" checked disabled>'],
  ['> a\n\n> b', '</blockquote>\n<blockquote>'],
  ['<SCRIPT src=x>\na()\n</script>', '<p>&#x3C;SCRIPT src=x><br>\na()<br>\n&#x3C;/script></p>'],
  ['Dear <husband>, List<String> <b>x</b>', 'Dear &#x3C;husband>, List&#x3C;String> <b>x</b>'],
])('the Markdown %.60j gives %j', (markdown, html) => {
  expect(markdownToHtml(markdown)).toContain(html)
})
