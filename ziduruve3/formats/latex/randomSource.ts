/** Seeded LaTeX sources that compile, for the round-trip test. */
import { SeededChoice } from '../seededChoice'

/**
 * Keeps backslashes as typed. A real line break therefore has to be inserted as `${'\n'}`.
 */
const tex = String.raw

/**
 * Works like a grammar: blocks hold environments, lists, tables or lines, and lines hold words,
 * groups, commands and formulas. The whole source is built in the constructor.
 */
export class RandomSource extends SeededChoice {
  readonly body: string

  constructor(seed: number) {
    super(seed)
    this.body = this.several(6, () => this.block(0))
  }

  private gap(): string {
    // Gaps with a comment end it with a line break, or it would swallow the next part.
    return this.pick(['', ' ', ' ', ' ', '  ', '\n', ' % note\n  ', '%\n'])
  }

  private formula(): string {
    const word = this.word()
    return this.oneOf(
      () => tex`$${word} \in [0,1)$`,
      () => tex`\(${word}^2\)`,
      () => tex`$x \mbox{ if $${word}$ holds}$`,
      () => tex`\begin{math}${word}\end{math}`,
    )
  }

  private group(): string {
    const declaration = this.pick(['\\bf', '\\Large', '\\color{red}', '\\small\\it'])
    return `{${declaration} ${this.word()}${this.pick(['', ' '])}}`
  }

  private command(): string {
    const word = this.word()
    return this.oneOf(
      () => tex`\textbf{${word}}`,
      () => tex`\emph{${this.group()} ${word}}`,
      () => tex`\mbox{${word}}`,
      () => tex`\footnote{${word}}`,
      () => tex`\verb|${word}{$|`,
      () => tex`\LaTeX{}${word}`,
      () => tex`\LaTeX ${word}`,
      () => tex`${word}\@ \dots ${this.word()}`,
      () => tex`\noindent [${word}]`,
      () => word + this.pick(['\\_', '\\%', '\\&', '\\,', '~', '\\S ', '\\S{}']),
    )
  }

  private inline(): string {
    return this.several(5, () => {
      const part = this.oneOf(
        () => this.word(),
        () => this.word(),
        () => this.group(),
        () => this.command(),
        () => this.formula(),
      )
      return part + this.gap()
    })
  }

  private line(): string {
    // Cuts trailing blanks and comments, so `a % note` becomes `a`. The lookbehind spares an
    // escaped `\%`.
    return this.inline().replace(/(?:\s|(?<!\\)%[^\n]*(?:\n|$))*$/, '')
  }

  private environment(depth: number): string {
    const head = this.pick([
      '{center}',
      '{quote}',
      '{flushright}',
      '{minipage}{5cm}',
      '{theorem}[Name]',
      '{sloppypar}',
    ])
    // Leaves the name with its opening brace only: `{minipage}{5cm}` gives `{minipage`, and the
    // template below adds the closing one.
    const [name] = head.split('}')
    const body = this.several(2, () => this.block(depth + 1))
    return tex`\begin${head}${this.pick(['\n', ' ', '\n\n'])}${body}\end${name}}`
  }

  private list(depth: number): string {
    const item = () => {
      // A nested block brings its own line break at the end, so only an item without one needs it
      // here.
      const more = this.below(3) === 0 ? `\n${this.block(depth + 1)}` : '\n'
      return tex`\item${this.pick([' ', '\n', '[a] '])}${this.line()}${more}`
    }
    return tex`\begin{itemize}${'\n'}${this.several(3, item)}\end{itemize}`
  }

  private table(): string {
    // Each holds a line break, so that a comment cannot hide the next row.
    const rules = [
      '\n',
      '\n\\hline\n',
      ' \\midrule[1pt]\n  ',
      '\n%note\n\\cmidrule(lr){1-2}\n',
      ' % note\n',
    ]
    // Both forms fill exactly two columns, as do all the column settings below.
    const cells = () =>
      this.oneOf(
        () => tex`${this.line()} & ${this.line()}`,
        () => tex`\multicolumn{2}{c}{${this.word()} ${this.formula()}}`,
      )
    const row = () => tex`${cells()} \\${this.pick(rules)}`
    return tex`\begin{tabular}{${this.pick(['ll', '|p{3cm}|r|', 'p{3cm}l'])}}${'\n'}${this.several(3, row)}\end{tabular}`
  }

  /**
   * Depth counts the nesting. From 2 on, the cases for environments, lists and tables fall back to
   * a plain line. The `\raggedright` case passes 2 at any depth, so the blocks inside it start at
   * 3 and open no list or table.
   */
  private block(depth: number): string {
    const block = this.oneOf(
      () => this.line(),
      () => this.line(),
      () => tex`${this.line()}\\${this.pick(['', '[2mm]'])}${'\n'}${this.word()}`,
      () => tex`\section{${this.word()} ${this.formula()}}`,
      () => tex`\[${this.word()} \in (0,1]\]`,
      () => tex`\begin{eqnarray}${this.word()} & = & 1\end{eqnarray}`,
      () => tex`\begin{verbatim}${`\n$ {${this.word()}\n`}\end{verbatim}`,
      () => tex`\centering${this.pick([' ', '\n'])}${this.line()}`,
      () => tex`\raggedright${'\n'}${this.environment(2)}`,
      () => tex`\parindent=0pt${'\n'}${this.word()}`,
      () => tex`${this.word()} \vskip 3pt`,
      () => tex`${this.word()}\par`,
      () => (depth < 2 ? this.environment(depth) : this.line()),
      () => (depth < 2 ? this.list(depth) : this.line()),
      () => (depth < 2 ? this.table() : this.line()),
    )
    // Each ending closes the line, so the next block or `\end` starts on a fresh one, even after a
    // comment.
    return block + this.pick(['\n', '\n\n', '\n% note\n'])
  }
}
