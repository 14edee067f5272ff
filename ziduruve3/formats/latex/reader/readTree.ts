// Reads TeX source into our tree. Everything gives a node: what is never closed travels as source.
import { type Argument, type NodeOf, sourceOf, type SyntaxNode } from '../syntaxTree'
import { matchDelimiters } from './delimiters'
import { listingNode } from './listingNode'
import { primitiveAt } from './primitives'
import { ANY_ARGUMENTS, commandSignature, environmentSignature } from './signatures'
import { isFragmentCommand, isTabular, ruleSignature, type Signature } from './signatures'
import { blankOf, type Token, Tokenizer } from './tokens'

/** The slides on which a presentation shows something, as in `\item<2-| alert@1>`. */
const OVERLAY = /\s*<([^<>{}\\]{1,200})>\*?/y
/**
 * Must match the whole text between the angle brackets, so `2-| alert@1` passes as `2-| `,
 * `alert@` and `1`, while `<b>` fails on its letter and stays ordinary text.
 */
const SLIDES =
  /^(?:[-+.,()\d\s|:*]|(?:all|presentation|article|beamer|handout|trans|second)(?![a-z@])|[a-z]+@)+$/
/** How the formatter shields a character from the command before it, and marks from each other. */
const SHIELDED = /\s*\{[[*]\}/y
/** Ends an empty line, which the formatter begins with `\leavevmode`. */
const LINE_BREAK = /\s?\\(?:\\|(?:newline|linebreak)(?![a-zA-Z@]))/y
const PARENTHESES = /\s*\([^()\n]*\)/y
const SET_APART = /^\{(?:[[*]|`{1,2}|'{1,2}|-{2,3})\}$/
/** TeX reads over it, and the editor would make a blank of it. */
const LINE_END_IN_ADDRESS = /%?\n\s*/g
const ACCENTS = [...`'\`^"~=.`]
const FORMULAS = ['math', 'displaymath', 'equation', 'equation*']

/** What is nested more deeply travels as source: no walk through some thousand levels would end. */
const MAX_DEPTH = 50

const textNode = (source: string): SyntaxNode => ({ kind: 'text', source })
const rawNode = (source: string, name = ''): SyntaxNode => ({ kind: 'raw', name, source })

/**
 * A run that holds comments alone comes to an empty blank, so no node is made and the comment is
 * dropped. The node's source is the reduced blank, not the text that was read.
 */
function blankNode(source: string): SyntaxNode | undefined {
  const blank = blankOf(source)
  if (blank === '\n\n') return { kind: 'parbreak', source: blank }
  if (blank) return { kind: blank === '\n' ? 'softbreak' : 'space', source: blank }
}

/** Reads a part of a document. */
export function readTree(source: string, document = source): SyntaxNode[] {
  // The tokenizer learns its listings, short verbs and formula commands from the whole document,
  // while the nodes come from `source` alone. A fragment read without its document would lose
  // those declarations.
  return new TreeReader(source, new Tokenizer(document)).nodes(source.length)
}

/**
 * Recursive descent over one shared `position`: a reading method takes its piece, leaves the
 * position behind it and cuts the node's source with `since`. Nested content goes through
 * `inside`, which calls `nodes` again up to a known closer.
 */
class TreeReader {
  private position = 0
  private depth = 0
  /**
   * Raised by `inside` beyond the limit and lowered in `nodes` once the outermost piece is done;
   * in between, `inside` reads nothing more.
   */
  private isTooDeep = false
  /** How deep the rows of the table around the position stand. */
  private rowDepth = -1
  /**
   * Keyed by the offset where the opener starts. An opener without an entry counts as unclosed.
   */
  private readonly closers: Map<number, Token>

  constructor(
    private readonly source: string,
    private readonly tokenizer: Tokenizer,
  ) {
    this.closers = matchDelimiters(source, tokenizer).closers
  }

  nodes(end: number): SyntaxNode[] {
    const nodes: SyntaxNode[] = []
    while (this.position < end) {
      const start = this.position
      const read = [this.node(end)].flat()
      // A piece that nested too deeply has holes in its tree, as the skipped levels gave no nodes.
      // So the outermost piece is replaced by its source, and the flag is cleared for the next
      // one: 51 groups in one another become a single raw node.
      const isWhole = this.depth === 0 && this.isTooDeep
      nodes.push(...(isWhole ? [rawNode(this.since(start))] : read))
      if (isWhole) this.isTooDeep = false
    }
    return nodes
  }

  /** Reads the piece at the position and moves behind it. */
  private node(end: number): SyntaxNode | SyntaxNode[] {
    const token = this.token()
    this.position = token.end
    const source = this.since(token.start)
    switch (token.kind) {
      case 'text':
        return textNode(source)
      case 'blank':
        return blankNode(source) ?? []
      case 'verbatim':
        return this.verbatim(token, source)
      case 'listing':
        return listingNode(token.name, source)
      case 'begin':
        return this.environment(token, end)
      case 'end':
        return rawNode(source)
      case 'special':
        return this.special(token, end)
      case 'word':
        return this.word(token, end)
      case 'symbol':
        return this.symbol(token, end)
    }
  }

  private special({ name, start }: Token, end: number): SyntaxNode {
    switch (name) {
      case '{':
        return this.group(start, end)
      case '$':
        return this.formula(start, end)
      case '~':
        return { kind: 'tie', source: name }
      case '&':
        return { kind: 'alignmentTab', source: name }
      case '#':
      case '}':
        return rawNode(name)
      default:
        return textNode(name)
    }
  }

  private group(start: number, end: number): SyntaxNode {
    const closer = this.closers.get(start)
    if (!closer) return this.unclosed(start, end)
    // The content is read before the source is cut, because `inside` is what moves the position
    // behind the closing brace.
    const content = this.inside(start + 1, closer)
    const source = this.since(start)
    return SET_APART.test(source)
      ? textNode(source.slice(1, -1))
      : { kind: 'group', source, content }
  }

  private formula(start: number, end: number): SyntaxNode {
    const closer = this.closers.get(start)
    if (!closer) return this.unclosed(start, end, true)
    this.position = closer.end
    const source = this.since(start)
    const name = ['$', ')'].includes(closer.name) ? 'math' : 'displaymath'
    // The opener is as wide as its closer, so one width trims both sides: for `\(x\)` it is 2 and
    // leaves `x`.
    const delimiter = closer.end - closer.start
    return { kind: 'math', source, name, formula: source.slice(delimiter, -delimiter) }
  }

  private symbol({ name, start }: Token, end: number): SyntaxNode {
    if (name === '(' || name === '[') return this.formula(start, end)
    if (name === '\\') {
      const isStarred = this.source[this.position] === '*'
      if (isStarred) this.position++
      return this.lineBreak(isStarred ? '\\*' : name, start)
    }
    if (commandSignature(name) !== undefined) return this.modelled(name, start, [])
    if (ACCENTS.includes(name)) this.arguments('g')
    return rawNode(this.since(start), name)
  }

  private word({ name, start }: Token, end: number): SyntaxNode | SyntaxNode[] {
    const signature = commandSignature(name)
    // Modelled commands skip this test. The match starts at the backslash and not behind the name,
    // since the patterns include the command itself.
    const primitive = signature === undefined && primitiveAt(this.source, start)
    if (primitive) {
      this.position = primitive.end
      if (primitive.takesArguments) this.arguments('oog')
      return rawNode(this.since(start), name)
    }
    const overlay = this.overlay()
    // The command and its open brace must travel together, so the reading starts again at the
    // command and takes the rest of the paragraph.
    if (this.source[this.position] === '{' && !this.closers.has(this.position)) {
      return this.unclosed(start, end)
    }
    if (name === 'newline' || name === 'linebreak') return this.lineBreak(name, start)
    if (name === 'leavevmode' && this.isBefore(LINE_BREAK)) return []

    const takesOverlay = name === 'item' || isFragmentCommand(name)
    // An overlay on a command that cannot hold one, as in `\textbf<2>{x}`, sends the whole command
    // down the raw path. So does a missing group: `arguments` then gives undefined with the
    // position unmoved, and the second attempt takes what is there.
    const isModelled = signature !== undefined && (!overlay || takesOverlay)
    const args = isModelled ? this.arguments(signature) : undefined
    if (!args) {
      const taken = this.arguments(ANY_ARGUMENTS)
      const source = this.since(start)
      if (taken?.length === 0 && /[a-zA-Z@]$/.test(source)) this.skipBlank()
      return rawNode(source, name)
    }
    if (name === 'item') return this.item(start, args, overlay)
    const shown = overlay ? [{ optional: true, source: overlay, inner: '', content: [] }] : []
    return this.modelled(name, start, [...shown, ...args])
  }

  private modelled(name: string, start: number, args: Argument[]): NodeOf<'command'> {
    // An empty group only ends the control word.
    const isEnded = args.length === 0 && this.source.startsWith('{}', this.position)
    if (isEnded) this.position += 2
    const source = this.since(start)
    // `\LaTeX world` loses its blank as in TeX, but in `\LaTeX{} world` the blank remains and
    // becomes a node. Symbols such as `\%` swallow none.
    if (args.length === 0 && !isEnded && /[a-zA-Z]$/.test(name)) this.skipBlank()
    const options = args.filter(({ optional }) => optional)
    const groups = args.filter(({ optional }) => !optional)
    return { kind: 'command', source, name, options, groups }
  }

  /** An item can have its overlay on either side of its label. */
  private item(start: number, args: Argument[], before: string): SyntaxNode[] {
    const overlay = before + this.overlay()
    const item = this.modelled('item', start, args)
    // `\item<2->[a]` gives an item with the source `\item[a]` and a raw node `<2->`, so the
    // overlay is not held twice.
    return overlay ? [{ ...item, source: `\\item${sourceOf(args)}` }, rawNode(overlay)] : [item]
  }

  private isBefore(pattern: RegExp): boolean {
    pattern.lastIndex = this.position
    return pattern.test(this.source)
  }

  private lineBreak(name: string, start: number): SyntaxNode {
    const [option] = this.arguments(name === 'newline' ? '' : 'o') ?? []
    const source = this.since(start)
    // The content of a table at depth 0 is read at depth 1, which is its `rowDepth`. A `\\` in a
    // group within a cell stands at depth 2, so it breaks a line and ends no row.
    const endsRow = name.startsWith('\\') && this.depth === this.rowDepth
    const rules = endsRow ? this.rules() : ''
    this.skipBlank()
    return { kind: 'linebreak', source, name, option: option?.inner ?? '', rules }
  }

  /** The rules between two rows, with the comments there. */
  private rules(): string {
    const start = this.position
    while (this.skipRule());
    return this.since(start)
  }

  private skipRule(): boolean {
    const { kind, name, start, end } = this.token()
    // A blank passes as a rule without arguments, which keeps blanks and comments between the
    // rules. `undefined` ends the run.
    const signature = kind === 'blank' ? '' : kind === 'word' ? ruleSignature(name) : undefined
    this.position = end
    const isRule = signature !== undefined && this.arguments(signature) !== undefined
    if (!isRule) this.position = start
    return isRule
  }

  private overlay(): string {
    OVERLAY.lastIndex = this.position
    const [found = '', slides = ''] = OVERLAY.exec(this.source) ?? []
    const overlay = SLIDES.test(slides) ? found : ''
    this.position += overlay.length
    return overlay.trim()
  }

  private verbatim({ name, start }: Token, source: string): SyntaxNode {
    if (!name) {
      const escape = source.charAt(0)
      return { kind: 'verb', source, starred: false, escape, text: source.slice(1, -1) }
    }
    if (name.startsWith('verb')) {
      // The backslash adds one to the name: in `\verb*|x|` the name is 5 long, the sign stands at
      // 6 and the text starts at 7.
      const escape = source.charAt(name.length + 1)
      const text = source.slice(name.length + 2, -1)
      return { kind: 'verb', source, starred: name.includes('*'), escape, text }
    }
    const open = source.indexOf('{')
    const address = source.slice(open + 1, -1).replace(LINE_END_IN_ADDRESS, '')
    const url = address.replace(/\\([%#&_~])/g, '$1')
    if (name === 'url') return { kind: 'link', source, url, options: '', content: null }
    const text = name === 'href' && this.arguments('m')?.[0]
    if (!text) return rawNode(source, name)
    const options = source.slice('\\href'.length, open).trim()
    return { kind: 'link', source: this.since(start), url, options, content: text.content }
  }

  private environment({ name, start }: Token, end: number): SyntaxNode {
    const closer = this.closers.get(start)
    if (!closer) return this.unclosed(start, end)
    if (FORMULAS.includes(name)) {
      const formula = this.source.slice(this.position, closer.start)
      this.position = closer.end
      return { kind: 'math', source: this.since(start), name, formula }
    }
    const args = this.arguments(environmentSignature(name)) ?? []
    const outerRows = this.rowDepth
    // One more than the current depth, because `inside` adds one before it reads the rows. The
    // outer value comes back afterwards, so that a table in a cell does not disturb the rows
    // around it.
    if (isTabular(name)) this.rowDepth = this.depth + 1
    const rules = isTabular(name) ? this.rules() : ''
    const content = this.inside(this.position, closer)
    this.rowDepth = outerRows
    return { kind: 'environment', source: this.since(start), name, args, rules, content }
  }

  /** Up to the end of its paragraph or its line, without the comments there. */
  private unclosed(start: number, end: number, inLine = false): SyntaxNode {
    let last = start
    for (this.position = start; this.position < end;) {
      const token = this.token()
      this.position = token.end
      const isBlank = token.kind === 'blank'
      const blank = isBlank ? blankOf(this.since(token.start)) : ''
      if (blank === '\n\n' || (inLine && (blank === '\n' || token.name === '\\'))) break
      if (!isBlank) last = token.end
    }
    // Blanks at the end are handed back to the next reading. The opener itself is no blank, so the
    // position moves on at least by that and `nodes` cannot loop forever.
    this.position = last
    return rawNode(this.since(start))
  }

  /** The arguments that follow, blanks before them included; undefined when one is missing. */
  private arguments(signature: Signature): Argument[] | undefined {
    const from = this.position
    // The spans are noted first and read into nodes after the whole signature fits, so a missing
    // group costs no reading and leaves nothing to undo but the position.
    const taken: { open: number; closer: Token }[] = []
    const take = (openers: string) => {
      const back = this.position
      this.skipBlank()
      const open = this.position
      const closer = openers.includes(this.source.charAt(open)) && this.closers.get(open)
      // For `\section{A}` with `om`, the "o" finds no bracket and goes back, then the "m" takes
      // the group.
      this.position = closer ? closer.end : back
      if (closer) taken.push({ open, closer })
      return Boolean(closer)
    }
    for (const kind of signature) {
      if (kind === '(') this.skipParentheses()
      else if (kind === '*') while (!this.isShielded() && take('[{'));
      else if (!take(kind === 'o' ? '[' : '{') && kind === 'm') {
        this.position = from
        return undefined
      }
    }
    const end = this.position
    const args = taken.map(({ open, closer }) => this.argument(open, closer))
    this.position = end
    return args
  }

  private skipParentheses(): void {
    PARENTHESES.lastIndex = this.position
    this.position += PARENTHESES.exec(this.source)?.[0].length ?? 0
  }

  private isShielded(): boolean {
    SHIELDED.lastIndex = this.position
    return SHIELDED.test(this.source)
  }

  private argument(open: number, closer: Token): Argument {
    const optional = this.source[open] === '['
    const source = this.source.slice(open, closer.end)
    const content = optional ? [] : this.inside(open + 1, closer)
    return { optional, source, inner: source.slice(1, -1), content }
  }

  /** The nodes up to a closer, behind which it moves. */
  private inside(start: number, closer: Token): SyntaxNode[] {
    this.position = start
    this.depth++
    if (this.depth > MAX_DEPTH) this.isTooDeep = true
    // Once the flag is up, nothing below is walked, but the position still jumps behind the
    // closer, so the callers can go on.
    const nodes = this.isTooDeep ? [] : this.nodes(closer.start)
    this.depth--
    this.position = closer.end
    return nodes
  }

  private skipBlank(): void {
    if (!/[ \t\n%]/.test(this.source.charAt(this.position))) return
    const { start, end } = this.token()
    // A blank line ends a paragraph, so it stays for `nodes` and keeps groups beyond it from being
    // taken as arguments.
    if (blankOf(this.source.slice(start, end)) !== '\n\n') this.position = end
  }

  private token(): Token {
    return this.tokenizer.at(this.source, this.position)
  }

  private since(start: number): string {
    return this.source.slice(start, this.position)
  }
}
