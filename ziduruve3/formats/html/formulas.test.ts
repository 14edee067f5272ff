/*
 * Checks that drawn formulas are read back as one `inline-tex` span with the expected source. Most
 * cases run the adopting step alone between parsing and serialising, while the last goes from
 * stored form to editor form and back.
 */
import katex from 'katex'
import { expect, test } from 'vitest'
import { convert as store } from './editorHtmlToHtml'
import { adoptFormulas } from './formulas'
import { convert as present } from './htmlToEditorHtml'
import { parseHtml, serializeHtml } from './tree'

function adopted(html: string): string {
  const tree = parseHtml(html)
  adoptFormulas(tree)
  return serializeHtml(tree)
}

const formula = (tex: string) => `<span data-type="inline-tex" tex="${tex}"></span>`
/**
 * The `s` flag lets the match run over line feeds, and the lazy quantifier ends it at the first
 * closing tag.
 */
const withoutSource = (html: string) => html.replace(/<annotation.*?<\/annotation>/s, '')

// The second column is what gets rebuilt from MathML alone, so it may differ in spelling: `r^2`
// gains braces and `\pi` becomes the sign itself.
test.each([
  ['A=\\pi r^2', 'A=πr^{2}'],
  ['\\frac{1}{2}\\sqrt[3]{x_i}', '\\frac{1}{2}\\sqrt[3]{x_{i}}'],
  ['\\sum_{i=1}^n \\sin x\\%', '∑_{i=1}^{n}\\operatorname{sin}x\\%'],
  ['\\begin{matrix}a&b\\\\c&d\\end{matrix}', '\\begin{matrix}a & b \\\\ c & d\\end{matrix}'],
])('%s, as a browser copies it, is one formula again', (written, read) => {
  const drawn = katex.renderToString(written)
  expect(adopted(`<p>so ${drawn}.</p>`)).toBe(
    `<p>so ${formula(written.replaceAll('&', '&amp;'))}.</p>`,
  )
  // The copy lacks the source, which the page does not show.
  expect(adopted(withoutSource(drawn))).toBe(formula(read.replaceAll('&', '&amp;')))
  // Rebuilt TeX need not equal what was written, but KaTeX must still accept it.
  expect(() => katex.renderToString(read)).not.toThrow()
})

test('a formula copied out of an entry is one formula', () => {
  const drawn = katex.renderToString('x^2')
  // The drawing is put inside the span that has the source, and must not yield a second formula.
  expect(adopted(formula('x^2').replace('></', `>${drawn}</`))).toBe(formula('x^2'))
})

test('a formula that an encyclopedia shows as MathML or as a picture is read once', () => {
  const math = '<math alttext="{x^{2}}"><mi>x</mi></math>'
  const both = `<span class="mwe-math-element"><span>${math}</span><img src="a.svg" alt="x"></span>`
  expect(adopted(both)).toBe(formula('{x^{2}}'))
  const picture = '<span class="mwe-math-element"><img src="a.svg" alt="x"></span>'
  expect(adopted(picture)).toBe(picture)
})

test('a formula as deep as a text may be does not hold up its reader', () => {
  // The rows are left open and the parser closes them. Work that doubled with each of the 150
  // levels would never finish.
  const deep = `<math>${'<mrow>'.repeat(150)}<mi>x</mi>`
  expect(adopted(deep)).toBe(formula('x'))
})

test('a formula stays in its quotation or item where it is written as its source', async () => {
  const formula = '<div data-type="block-tex" tex="x">x</div>'
  const stored = `<blockquote><p>a</p>${formula}<p>b</p></blockquote><ul><li>${formula}</li></ul>`
  const shown = (await present(stored, 'edit', 'html')).value
  expect(shown).toContain('<blockquote><p>a</p><p dir="auto"><span')
  expect((await store(shown)).value).toBe(stored)
})
