/** Seeded documents in the editor form, for the converters' round-trip tests. */
import { SeededChoice } from './seededChoice'

const noise = [
  ...'. , ! ? : ; ( ) [ ] * _ ~ ~~ # - + = | $ $$ \\ ` &amp; &lt; &gt; " @ ^ é 日本 🙂'.split(' '),
  ...['1. ', '- [ ] ', '---', '$ 5 $', '[^n]', '[@id]', '&amp;copy;', '&lt;b&gt;', '&nbsp;'],
]

export class RandomDocument extends SeededChoice {
  readonly html: string

  constructor(
    seed: number,
    private readonly schema: 'md' | 'html',
  ) {
    super(seed)
    this.html = this.several(8, () => this.block(0))
  }

  private text(): string {
    const edge = () => this.pick(['', '', ' ', this.pick(noise)])
    return edge() + this.word() + edge()
  }

  private marked(): string {
    const tags = ['strong', 'em', 's'].filter(() => this.below(2) === 0)
    return tags.reduceRight((inner, tag) => `<${tag}>${inner}</${tag}>`, this.text())
  }

  private inlineOfSchema(): string {
    if (this.schema === 'html') {
      const mark = '<mark data-color="red" style="background-color: red; color: unset;">'
      return this.oneOf(
        () => `<u>${this.text()}</u>`,
        () => `<span style="color: blue;">${mark}${this.text()}</mark></span>`,
      )
    }
    const wrapped = this.pick(['true', 'false'])
    return this.oneOf(
      () =>
        `<span data-type="inline-tex" tex="${this.word()}${this.pick(['^2', '|', '\\$'])}"></span>`,
      () => `<span data-type="reference" name="${this.word()}"></span>`,
      () => `<span data-type="citation" name="@${this.word()}" wrapped="${wrapped}"></span>`,
    )
  }

  private inline(): string {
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
    const child = () =>
      depth < 2 && this.below(4) === 0 ? this.quotation(depth + 1) : this.paragraph()
    return `<blockquote>${this.several(3, child)}</blockquote>`
  }

  private list(depth: number): string {
    const content = () =>
      this.paragraph() + (this.below(3) === 0 ? this.several(3, () => this.block(depth + 1)) : '')
    const items = () => this.several(3, () => `<li>${content()}</li>`)
    const task = () =>
      `<li data-checked="${this.pick(['true', 'false'])}" data-type="taskItem">` +
      `<label><input type="checkbox"><span></span></label><div>${content()}</div></li>`
    return this.oneOf(
      () => `<ul>${items()}</ul>`,
      () => `<ol start="${this.pick([0, 3, 99])}">${items()}</ol>`,
      () => `<ul data-type="taskList">${this.several(3, task)}</ul>`,
    )
  }

  private table(): string {
    const row = (tag: string) =>
      `<tr><${tag}><p>${this.inline()}</p></${tag}><${tag} align="right"><p></p></${tag}></tr>`
    return `<table><tbody>${row(this.pick(['th', 'td']))}${row('td')}</tbody></table>`
  }

  private blockOfSchema(): string {
    if (this.schema === 'html') return this.paragraph()
    return this.oneOf(
      () => `<div data-type="block-tex" tex="${this.word()} \\\\\n  ${this.word()}"></div>`,
      () => `<div data-type="footnote" name="note">${this.paragraph()}</div>`,
    )
  }

  private block(depth: number): string {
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
      () => this.blockOfSchema(),
    )
  }
}
