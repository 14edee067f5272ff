import { Tokenizer } from '../reader/tokens'
import { closingDelimiter, ESCAPE_OR_COMMENT, withoutComments } from '../sourceText'

/** The preamble of a document for which nobody has chosen one. */
export const DEFAULT_PREAMBLE = String.raw`\documentclass{article}
\title{Title Page}
\author{Author Name}
\date{2022-Jan-01}
`

const HIGHLIGHT_COMMANDS = String.raw`
\newcommand{\qkcolorboxrgb}[2]{{\fboxsep0pt\colorbox[RGB]{#1}{\strut #2}}}
\newcommand{\qkcolorboxhtml}[2]{{\fboxsep0pt\colorbox[HTML]{#1}{\strut #2}}}
`

const LOADING = /\\(?:usepackage|RequirePackage|documentclass)(?:\s*\[[^\]]*\])?\s*\{([^}]*)\}/g
/** Any other class or package may load xcolor itself, after which an option would clash. */
const WITHOUT_XCOLOR =
  `article report book letter amsart amsbook amsmath amssymb amsfonts amsthm babel
  enumitem fontenc geometry graphicx hyperref inputenc lmodern ragged2e url verbatim`.split(/\s+/)
/** These change the commands of what is loaded before them, so they stay last, in this order. */
const LATE_PACKAGES = ['hyperref', 'bookmark', 'glossaries', 'glossaries-extra', 'cleveref']

const MATH_PACKAGES = ['amsmath', 'amssymb']
/** What a class loads itself, at a place or with options that a second loading clashes with. */
const BROUGHT_BY_CLASS = new Map([
  ['acmart', MATH_PACKAGES],
  ['moderncv', ['hyperref']],
])
/** These bring signs of the packages for mathematics, too, which TeX refuses behind them. */
const SIGN_PACKAGES =
  `fdsymbol mathabx mathdesign MnSymbol newpxmath newtx newtxmath oz pxfonts semantic
  txfonts unicode-math wasysym`.split(/\s+/)
/** The packages for mathematics would undo what a document made of these, such as bold vectors. */
const OWN_SIGN =
  /^[ \t]*\\(?:renewcommand\*?|def|let)[ \t]*\{?\\(?:vec|hat|bar|d?dot|tilde|mathring|hbar|[lc]?dots|colon|iff|angle|frac|Box)(?![a-zA-Z@])/gm

const OWN_COMMAND =
  /\\(?:(?:re)?newcommand|providecommand)\*?\s*\{?(\\[a-zA-Z@]+)\}?\s*(?:\[[^\]]*\]\s*){0,2}(?=\{)/g

/** The document's own commands that begin or end a list, or begin an entry or a section. */
function ownEntries(preamble: string): Set<string> {
  const commands = [...preamble.matchAll(OWN_COMMAND)].filter(({ index, 0: start }) => {
    const open = index + start.length
    const body = preamble.slice(open, closingDelimiter(preamble, open))
    const isWhole = body.split('\\begin{').length === body.split('\\end{').length
    return !isWhole || /\\(?:item|(?:sub)*section|chapter)(?![a-zA-Z@])/.test(body)
  })
  return new Set(commands.map(([, name = '']) => name))
}

/** What a preamble loads, and where; the comments are blanked out, so the positions hold. */
function readLoadings(preamble: string): { position: number; names: string[] }[] {
  const code = preamble.replace(ESCAPE_OR_COMMENT, (match) =>
    match.startsWith('%') ? ' '.repeat(match.length) : match,
  )
  return [...code.matchAll(LOADING)].map(({ index, 1: list = '' }) => ({
    position: index,
    names: list.split(',').map((name) => name.trim()),
  }))
}

/** A copy of the preamble, to which is added what the body turns out to need. */
export class Preamble {
  private readonly ensured = new Set<string>()
  /** Reads the body as it will be read with this preamble. */
  readonly tokenizer: Tokenizer
  private readonly ownEntries: Set<string>

  /** The formulas that already compile with the preamble as it is. */
  constructor(
    public text: string,
    private readonly givenFormulas: ReadonlySet<string>,
  ) {
    this.tokenizer = new Tokenizer(text)
    this.ownEntries = ownEntries(text)
  }

  isOwnEntry(command: string): boolean {
    return this.ownEntries.has(/^\\[a-zA-Z@]+/.exec(command)?.[0] ?? '')
  }

  checkAndAddPackage(name: string): void {
    const line = `\\usepackage{${name}}`
    if (!this.isNew(name) || withoutComments(this.text).includes(line)) return
    const loaded = readLoadings(this.text).flatMap(({ names }) => names)
    if (loaded.some((other) => BROUGHT_BY_CLASS.get(other)?.includes(name))) return
    this.load(name, line)
  }

  checkAndAddColors(): void {
    if (!this.isNew('xcolor')) return
    const loaded = readLoadings(this.text).flatMap(({ names }) => names)
    if (loaded.includes('xcolor')) return
    const options = 'dvipsnames,svgnames'
    const line = loaded.every((name) => WITHOUT_XCOLOR.includes(name))
      ? `\\usepackage[${options}]{xcolor}`
      : `\\PassOptionsToPackage{${options}}{xcolor}\n\\usepackage{xcolor}`
    this.load('xcolor', line)
  }

  /** An article has none. Whoever chose that class may have given it some. */
  checkAndAddChapters(): void {
    if (!this.text.startsWith(DEFAULT_PREAMBLE)) return
    this.text = this.text.replace('{article}', '{report}')
  }

  checkAndAddHighlightCommand(): void {
    this.checkAndAddColors()
    if (!this.isNew('highlight')) return
    if (!withoutComments(this.text).includes('\\newcommand{\\qkcolorbox')) {
      this.text += HIGHLIGHT_COMMANDS
    }
  }

  /** These clash with some packages for symbols, so they are not added needlessly. */
  checkAndAddMath(formula: string): void {
    if (this.givenFormulas.has(formula)) return
    for (const name of MATH_PACKAGES) this.checkAndAddPackage(name)
  }

  private isNew(need: string): boolean {
    const isNew = !this.ensured.has(need)
    this.ensured.add(need)
    return isNew
  }

  private load(name: string, line: string): void {
    const loadings = readLoadings(this.text)
    const isMath = MATH_PACKAGES.includes(name)
    const later = LATE_PACKAGES.slice(LATE_PACKAGES.indexOf(name) + 1)
    if (isMath) later.push(...SIGN_PACKAGES)
    const followers = loadings.filter(({ names }) => names.some((other) => later.includes(other)))
    const positions = followers.map(({ position }) => position)
    if (isMath) positions.push(...Array.from(this.text.matchAll(OWN_SIGN), ({ index }) => index))
    // What stands in front of the class is mostly a file that the document writes, such as a package.
    const start = this.text.lastIndexOf('\\documentclass')
    const next = Math.min(...positions.filter((position) => position > start))
    // Loaded with options further down, it must not come before those.
    const isLoaded = loadings.some(({ names }) => names.includes(name))
    if (next === Infinity || isLoaded) this.text += `\n${line}`
    else this.text = `${this.text.slice(0, next)}${line}\n${this.text.slice(next)}`
  }
}
