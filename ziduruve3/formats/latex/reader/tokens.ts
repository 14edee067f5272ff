// TeX source in the pieces that tell where a construct ends. Verbatim text is a single piece, since
// its braces and dollar signs mean nothing.
import { closingDelimiter } from '../sourceText'
import { LISTINGS } from '../vocabulary'

export interface Token {
  kind: 'blank' | 'text' | 'special' | 'word' | 'symbol' | 'begin' | 'end' | 'verbatim' | 'listing'
  /** The special character, or the name of the command or of the environment. */
  name: string
  start: number
  end: number
}

const TOKEN =
  /(?<blank>(?:[ \t\n]|%.*)+)|\\(?:(?<edge>begin|end)[ \t]*\{(?<environment>[^{}]*)\}|(?<word>(?!@[^a-zA-Z@])[a-zA-Z@]+\*?)|(?<symbol>[^]))|(?<special>[{}[\]$&~#^_])|[^\\{}[\]$&~#^_% \t\n]+|[^]/uy

/** An argument that nothing closes must not cost a reading of all that follows. */
const LONGEST_VERBATIM = 5000
const OPTIONS = String.raw`\[[^\]\n]{0,500}\]`
const INLINE_CODE = String.raw`Verb\*?|path|lstinline(?:${OPTIONS})?|mintinline(?:${OPTIONS})?\{[^{}]*\}`
const DELIMITED = new RegExp(
  String.raw`\\(verb\*?|${INLINE_CODE})([^\sA-Za-z*@{[]).{0,${LONGEST_VERBATIM}}?\2`,
  'y',
)
const BRACED = new RegExp(
  String.raw`\\(url|nolinkurl|href(?:\s*${OPTIONS})?|${INLINE_CODE})\s*(?=\{)`,
  'y',
)

const OWN_LISTING =
  /\\(?:DefineVerbatimEnvironment|lstnewenvironment|newtcblisting|newminted\[|excludecomment|(?:re)?newenvironment(?=[^\n]{0,500}\\(?:[vV]erbatim|lstlisting|minted|alltt)\b))\s*\{?([a-zA-Z]+\*?)[\]}]/g
/** A command of the document's own that begins or ends a formula, such as `\be` and `\ee`. */
const OWN_FORMULA_EDGE =
  /\\(?:(?:re)?newcommand|providecommand|def)\*?\s*\{?\\([a-zA-Z@]+)\}?\s*\{\s*(?:\\end\{\w+\*?\}\s*)*\\(begin|end)\{((?:equation|displaymath|math|eqnarray|align|alignat|flalign|gather|multline)\*?)\}/g
/** A character that delimits inline code by itself. The classes for manuals bring one along. */
const SHORT_VERB =
  /\\(?:MakeShortVerb|DefineShortVerb|lstMakeShortInline)\*?(?:\[[^\]]*\])?\s*\{?\\?([^\sA-Za-z{])|\\documentclass(?:\[[^\]]*\])?\{(?:ltx(?:doc|guide|news)|l3doc|ams(?:ldoc|dtx))\}/g

function matchAt(pattern: RegExp, source: string, position: number): RegExpExecArray | null {
  pattern.lastIndex = position
  return pattern.exec(source)
}

/** A command whose argument is verbatim. */
function verbatimCommand(source: string, start: number): Token | undefined {
  const delimited = matchAt(DELIMITED, source, start)
  const match = delimited ?? matchAt(BRACED, source, start)
  if (!match) return undefined
  const most = BRACED.lastIndex + LONGEST_VERBATIM
  const close = delimited
    ? DELIMITED.lastIndex
    : closingDelimiter(source, BRACED.lastIndex, most) + 1
  const [name = ''] = match[1]!.split(/[\s[{]/)
  return close > 0 ? { kind: 'verbatim', name, start, end: close } : undefined
}

/** Where a formula ends that a command of the document's own begins, by the name of that command. */
function ownFormulas(document: string): Map<string, RegExp> {
  const edges = [...document.matchAll(OWN_FORMULA_EDGE)].map(
    ([, name = '', edge, environment]) => ({
      name,
      isBegin: edge === 'begin',
      environment,
    }),
  )
  const begins = edges.filter(({ isBegin }) => isBegin)
  const either = (commands: typeof edges) => commands.map(({ name }) => name).join('|')
  return new Map(
    begins.map(({ name, environment }) => {
      const ends = edges.filter((edge) => !edge.isBegin && edge.environment === environment)
      // No formula holds an empty line or another one, so a search need not go on behind them.
      const end = `\\\\(?:(?<end>${either(ends) || '(?!)'})|${either(begins)})(?![a-zA-Z@])|\\n[ \\t]*\\n`
      return [name, new RegExp(end, 'g')]
    }),
  )
}

export class Tokenizer {
  private readonly listings: Set<string>
  private readonly shortVerbs: Set<string>
  private readonly formulas: Map<string, RegExp>

  /** The document can declare verbatim text of its own. */
  constructor(document: string) {
    const own = [...document.matchAll(OWN_LISTING)].map(([, name = '']) => name)
    this.listings = new Set([...LISTINGS, ...own])
    this.shortVerbs = new Set([...document.matchAll(SHORT_VERB)].map(([, sign = '|']) => sign))
    this.formulas = ownFormulas(document)
  }

  /** Whether TeX reads no further on the line where the source ends. */
  endsInListing(source: string): boolean {
    const [, name = ''] = /\\end\{([^{}]*)\}$/.exec(source.trimEnd()) ?? []
    return this.listings.has(name)
  }

  at(source: string, start: number): Token {
    const verbatim = source[start] === '\\' && verbatimCommand(source, start)
    if (verbatim) return verbatim

    const groups = matchAt(TOKEN, source, start)?.groups ?? {}
    const { blank, edge, environment = '', word, symbol, special } = groups
    const token = (kind: Token['kind'], name = '') => ({ kind, name, start, end: TOKEN.lastIndex })
    if (blank) return token('blank')
    if (edge === 'begin' && this.listings.has(environment)) {
      const closing = `\\end{${environment}}`
      const close = source.indexOf(closing, TOKEN.lastIndex)
      if (close >= 0) return { ...token('listing', environment), end: close + closing.length }
    }
    if (edge) return token(edge === 'begin' ? 'begin' : 'end', environment)
    const formulaEnd = this.formulas.get(word ?? '')
    // In its definition, a brace follows the command.
    if (formulaEnd && !/[{}]/.test(source.charAt(TOKEN.lastIndex))) {
      const isClosed = matchAt(formulaEnd, source, TOKEN.lastIndex)?.groups?.end
      if (isClosed) return { ...token('listing', word), end: formulaEnd.lastIndex }
    }
    if (word) return token('word', word)
    if (symbol) return token('symbol', symbol)
    return special ? token('special', special) : this.text(source, start, TOKEN.lastIndex)
  }

  private text(source: string, start: number, end: number): Token {
    if (this.shortVerbs.size === 0) return { kind: 'text', name: '', start, end }
    const isSign = (position: number) => this.shortVerbs.has(source.charAt(position))
    if (isSign(start)) {
      const close = source.indexOf(source.charAt(start), start + 1)
      const isClosed = close >= 0 && !source.slice(start, close).includes('\n')
      return {
        kind: isClosed ? 'verbatim' : 'text',
        name: '',
        start,
        end: isClosed ? close + 1 : start + 1,
      }
    }
    let last = start + 1
    while (last < end && !isSign(last)) last++
    return { kind: 'text', name: '', start, end: last }
  }
}

/** What TeX makes of blanks and comments: a blank line, a line end, a blank or nothing. */
export function blankOf(source: string): '\n\n' | '\n' | ' ' | '' {
  // A comment takes its line end along; what follows stands at the start of a line.
  const lines = source.replace(/%.*\n?/g, '%')
  if (/[\n%][ \t]*\n/.test(lines)) return '\n\n'
  if (lines.includes('\n')) return '\n'
  return /^[ \t]/.test(lines) ? ' ' : ''
}
