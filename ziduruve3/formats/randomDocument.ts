/** Seeded documents for the round-trip tests: in the editor form, or as other products write them. */
import { SeededChoice } from './seededChoice'

/**
 * Pieces with a meaning in Markdown or HTML. The second list holds those that contain a blank,
 * which the split would tear apart, and doubly escaped text: `&amp;copy;` must stay the visible
 * characters "&copy;".
 */
const noise = [
  ...'. , ! ? : ; ( ) [ ] * _ ~ ~~ # - + = | $ $$ \\ ` &amp; &lt; &gt; " @ ^ é 日本 🙂'.split(' '),
  ...['1. ', '- [ ] ', '---', '$ 5 $', '[^n]', '[@id]', '&amp;copy;', '&lt;b&gt;', '&nbsp;'],
]

/**
 * Builds one HTML string per seed by drawing from the inherited choices. The schema decides which
 * inline and block forms join the common ones. What a seed yields depends on the order of the
 * draws, so adding, removing or moving one changes the documents of existing seeds.
 */
export class RandomDocument extends SeededChoice {
  readonly html: string

  constructor(
    seed: number,
    private readonly schema: 'md' | 'html' | 'foreign',
  ) {
    super(seed)
    // This has to follow `super` and the assignment of `schema`, because the block methods read
    // both.
    this.html = this.several(8, () => this.block(0))
  }

  private text(): string {
    // The inner pick runs before the outer one, so an edge consumes its noise draw even when it
    // turns out empty or blank.
    const edge = () => this.pick(['', '', ' ', this.pick(noise)])
    return edge() + this.word() + edge()
  }

  private marked(): string {
    const tags = ['strong', 'em', 's'].filter(() => this.below(2) === 0)
    // The reduction starts from the text and wraps the last tag first, so with all three chosen
    // the result is `<strong><em><s>…</s></em></strong>`. With none chosen it is plain text.
    return tags.reduceRight((inner, tag) => `<${tag}>${inner}</${tag}>`, this.text())
  }

  private inlineOfSchema(): string {
    // Underline and colours go to both HTML schemas; the Markdown schema gets formulas, references
    // and citations instead.
    if (this.schema !== 'md') {
      const mark = '<mark data-color="red" style="background-color: red; color: unset;">'
      return this.oneOf(
        () => `<u>${this.text()}</u>`,
        () => `<span style="color: blue;">${mark}${this.text()}</mark></span>`,
      )
    }
    const wrapped = this.pick(['true', 'false'])
    // The formula endings include a pipe, which would also separate table cells in Markdown, and
    // an escaped dollar sign, which must not end the formula.
    return this.oneOf(
      () =>
        `<span data-type="inline-tex" tex="${this.word()}${this.pick(['^2', '|', '\\$'])}"></span>`,
      () => `<span data-type="reference" name="${this.word()}"></span>`,
      () => `<span data-type="citation" name="@${this.word()}" wrapped="${wrapped}"></span>`,
    )
  }

  private inline(): string {
    // `marked` is listed twice to make it more frequent. The code sample touches the word before
    // it and ends in an asterisk, so neither spacing nor escaping may creep in.
    return this.several(4, () =>
      this.oneOf(
        () => this.text(),
        () => this.marked(),
        () => this.marked(),
        () => this.inlineOfSchema(),
        () => `${this.word()}<code>${this.word()}*</code>`,
        () => `<a href="https://example.com/${this.word()}">${this.word()}</a>`,
        () => `<img src="a.png" alt="${this.word()}">`,
        () => '<br>',
      ),
    )
  }

  private paragraph(): string {
    return `<p dir="auto">${this.below(4) === 0 ? '' : this.inline()}</p>`
  }

  private quotation(depth: number): string {
    // Quotations nest through depths 0, 1 and 2, and the innermost holds only paragraphs.
    const child = () =>
      depth < 2 && this.below(4) === 0 ? this.quotation(depth + 1) : this.paragraph()
    return `<blockquote>${this.several(3, child)}</blockquote>`
  }

  private list(depth: number): string {
    // An item begins with a paragraph, as the editor's items do, and may go on with blocks one
    // level deeper.
    const content = () =>
      this.paragraph() + (this.below(3) === 0 ? this.several(3, () => this.block(depth + 1)) : '')
    const items = () => this.several(3, () => `<li>${content()}</li>`)
    const task = () =>
      `<li data-checked="${this.pick(['true', 'false'])}" data-type="taskItem">` +
      `<label><input type="checkbox"><span></span></label><div>${content()}</div></li>`
    // A list starting at 99 reaches three digits with its second item, which changes the width of
    // the marker and so the indentation in Markdown.
    return this.oneOf(
      () => `<ul>${items()}</ul>`,
      () => `<ol start="${this.pick([0, 3, 99])}">${items()}</ol>`,
      () => `<ul data-type="taskList">${this.several(3, task)}</ul>`,
    )
  }

  private table(): string {
    // The second column is empty and right-aligned. The first row may consist of `td` cells,
    // although a Markdown table needs a header row.
    const row = (tag: string) =>
      `<tr><${tag}><p>${this.inline()}</p></${tag}><${tag} align="right"><p></p></${tag}></tr>`
    return `<table><tbody>${row(this.pick(['th', 'td']))}${row('td')}</tbody></table>`
  }

  private foreignTable(): string {
    // HTML parsing reads "100%" as 100 and caps a colspan at 1000, so 9000 exceeds what a browser
    // would use.
    const span = () => this.pick(['', ' colspan="100%"', ' colspan="9000"', ' rowspan="3"'])
    const cell = () =>
      `<td${span()}>${this.oneOf(
        () => this.inline(),
        () => `<b><p>${this.inline()}</p><p>${this.inline()}</p></b>`,
        () => this.block(2),
      )}</td>`
    const row = () => `<tr>${this.several(3, cell)}</tr>`
    return `<table><caption>${this.word()}</caption>${this.several(3, row)}</table>`
  }

  private foreignBlock(depth: number): string {
    const blocks = () => (depth < 2 ? this.several(2, () => this.block(depth + 1)) : this.text())
    // Some of these are misplaced on purpose of the mix: `li` and `dt` stand outside a list, and
    // `b` may enclose whole blocks.
    const wrappers = ['div', 'section', 'center', 'form', 'b', 'blockquote', 'li', 'dt', 'h3']
    const wrapper = this.pick(wrappers)
    // HTML ignores the closing slash on an unknown element, so what follows the box is parsed as
    // its child.
    const box = () => `<en-todo checked="${this.pick(['true', 'false'])}"/>`
    // A form exposes its controls by name: with an input called "nodeName", `form.nodeName` is
    // that input and not a string. The image called "body" does the same to `document.body`.
    return this.oneOf(
      () => `<${wrapper}>${blocks()}</${wrapper}>`,
      () => `<form><input name="${this.pick(['nextSibling', 'nodeName'])}">${blocks()}</form>`,
      () => `<ul class="task"><li>${this.text()}</li><ul><li>${blocks()}</li></ul></ul>`,
      () => `<ol>${this.text()}<li><div>${this.inline()}</div>${blocks()}</li>${blocks()}</ol>`,
      () => `<div>${box()}${this.inline()}<br>${box()}${this.text()}</div>`,
      () => `<img name="body" src="a.png">${this.inline()}`,
      () => `<pre>${this.text()}<br><div>${this.word()}</div>${this.word()}</pre>`,
      () => this.foreignTable(),
    )
  }

  private blockOfSchema(depth: number): string {
    if (this.schema === 'html') return this.paragraph()
    if (this.schema === 'foreign') return this.foreignBlock(depth)
    // The formula spans two lines: two backslashes, a line break and two blanks stand between its
    // words.
    return this.oneOf(
      () => `<div data-type="block-tex" tex="${this.word()} \\\\\n  ${this.word()}"></div>`,
      () => `<div data-type="footnote" name="note">${this.paragraph()}</div>`,
    )
  }

  private block(depth: number): string {
    // The code sample has leading blanks, empty lines and a line of three backticks, which a
    // Markdown fence of the same length could not enclose. A quotation restarts at depth 0 because
    // it holds nothing but quotations and paragraphs.
    return this.oneOf(
      () => this.paragraph(),
      () => this.paragraph(),
      () => `<h2>${this.inline()}</h2>`,
      () => this.quotation(0),
      () => (depth < 2 ? this.list(depth) : this.paragraph()),
      () =>
        `<pre><code class="language-js">  ${this.text()}\n\n\`\`\`\n${this.word()}</code></pre>`,
      () => this.pick(['<hr>', '<div class="pageBreak"></div>']),
      () => this.table(),
      () => this.blockOfSchema(depth),
    )
  }
}
