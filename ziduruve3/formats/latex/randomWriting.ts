/** Seeded documents in the LaTeX editor's form, as someone may write them there. */
import { escapeHtml } from '@shared/html/escapeHtml'
import { SeededChoice } from '../seededChoice'

/**
 * The first list is cut at its blanks, so an entry that holds a blank itself, such as "= 5 cm",
 * has to stand in the second.
 */
const SIGNS = [
  ...'= = < > % \\ [ ] * { } $ & # _ ~ ^ | ! ? " \' ` ‘ ’ “ ” – — - -- ... é ©'.split(' '),
  ...['= 7', '= 5 cm', '<=', '[a]', '7', '12 pt', 'C:\\new', '\\par', '\\end{verbatim}', '\u00a0'],
]
/**
 * Unbalanced braces, a dollar sign inside, a trailing percent sign, a blank line and the empty
 * formula: contents that delimiters cannot simply be put around.
 */
const FORMULAS = ['x^2', '\\frac{1', 'a}', 'a$b', 'x \\mbox{ if $y$}', 'a %', '\\', 'a\n\nb', '']
const COMMANDS = ['\\ldots', '\\quad', '\\noindent', '\\fbox{a}']

export class RandomWriting extends SeededChoice {
  readonly html: string

  constructor(seed: number) {
    super(seed)
    // Drawn once, after the call of super has passed on the seed, and from then on only read.
    this.html = this.several(6, () => this.block())
  }

  /**
   * Escaping comes last, over the joined pieces, so that a sign such as "<" stands in the HTML as
   * text and cannot open a tag.
   */
  private text(): string {
    const sign = () => this.pick(['', ' ']) + this.pick(SIGNS) + this.pick(['', ' '])
    return escapeHtml(this.several(4, () => this.oneOf(sign, sign, () => this.word())))
  }

  private inline(): string {
    const chip = (type: string, name: string, value: string) =>
      `<span data-type="${type}" ${name}="${escapeHtml(value)}"></span>`
    return this.several(4, () =>
      this.oneOf(
        () => this.text(),
        () => this.text(),
        () => `<strong>${this.text()}</strong>`,
        () => `<em>${this.text()}</em>`,
        () => `<a href="https://a.example/${this.pick(['', '}', 'a_b'])}">${this.text()}</a>`,
        () => `<code>${this.text()}</code>`,
        () => chip('inline-tex', 'tex', this.pick(FORMULAS)),
        () => chip('command', 'command', this.pick(COMMANDS)),
        () => `<br name="newline">${this.word()}`,
      ),
    )
  }

  private paragraph(): string {
    // The word at the end keeps the paragraph from closing on a sign's trailing blank.
    return `${this.pick(['', '', '<p></p>'])}<p>${this.inline()}${this.word()}</p>`
  }

  private block(): string {
    // The cell is built once and then repeated, so the three cells of a row hold the same text,
    // while another call draws anew.
    const row = () => `<tr>${`<td><p>${this.text()}${this.word()}</p></td>`.repeat(3)}</tr>`
    return this.oneOf(
      () => this.paragraph(),
      () => this.paragraph(),
      () =>
        `<p>${this.word()}</p><h1 data-type="section" numbered="true">${this.inline()}</h1><p>${this.word()}</p>`,
      () => `<ul>${this.several(3, () => `<li><p>${this.inline()}${this.word()}</p></li>`)}</ul>`,
      () => `<table><tbody>${this.several(3, row)}</tbody></table>`,
      () => `<pre><code>${this.text()}\n${this.text()}</code></pre>`,
      () => `<div data-type="lstlisting" language="text" content="${this.text()}"></div>`,
      () => `<div data-type="block-tex" tex="${escapeHtml(this.pick(FORMULAS))}"></div>`,
    )
  }
}
