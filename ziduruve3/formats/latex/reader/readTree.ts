// From the parser's nodes to our own, slicing each one's source by its position.
import type { latexParser } from 'latex-utensils'
import { boundedParse } from '../boundedParse'
import { type Argument, sourceOf, type SyntaxNode } from '../syntaxTree'
import { signatureOf } from './signatures'

type Parsed = latexParser.Node
type ParsedArgument = latexParser.Group | latexParser.OptionalArg
type Located = Pick<latexParser.Group, 'location'>

const AMOUNT = /^\s*([-+]?(?:\d+\.?\d*|\.\d+))\s*(pt|pc|in|bp|cm|mm|dd|cc|sp|em|ex)\s*$/
/** The slides on which a presentation shows something, as in `\item<2->`. */
const OVERLAY = /^<[-+.,()\d]+>/
/** How the formatter shields a character from the command before it. */
const SHIELDED = /^\{[[*]\}$/

const start = (node: Located) => node.location.start.offset
const end = (node: Located) => node.location.end.offset
const textNode = (source: string): SyntaxNode => ({ kind: 'text', source })

const INLINE_LISTING = /\\(?:lstinline|mintinline\{\w+\})(?:\[[^\]\n]*\])?([^\s\w{}[]).*?\1/g

function parse(source: string): Parsed[] {
  // The parser would read such code as text. A `\verb` of the same length keeps the positions.
  const masked = source.replace(
    INLINE_LISTING,
    (code) => `${'\\verb|'.padEnd(code.length - 1, 'x')}|`,
  )
  return boundedParse(masked)
}

/** The nodes of the `document` environment with which the source begins. */
export function readBody(source: string): SyntaxNode[] {
  const [body] = new TreeReader(source).nodes(parse(source).slice(0, 1))
  if (body?.kind !== 'environment') throw new Error('The text holds no complete document')
  return [...asContent(body.args, false), ...body.content]
}

function groupNode(source: string, content: SyntaxNode[]): SyntaxNode {
  return SHIELDED.test(source) ? textNode(source.charAt(1)) : { kind: 'group', source, content }
}

/** Arguments that their command does not take are what follows it. */
export function asContent(args: Argument[], keepsFirstGap: boolean): SyntaxNode[] {
  return args.flatMap(({ optional, source, inner, gap, content }, index) => {
    // The parser drops the blanks of an optional argument, so its text is read anew.
    const nodes = optional
      ? [textNode('['), ...new TreeReader(inner).nodes(parse(inner)), textNode(']')]
      : [groupNode(source, content)]
    if (!gap || (index === 0 && !keepsFirstGap)) return nodes
    return [{ kind: gap.includes('\n') ? 'softbreak' : 'space', source: gap }, ...nodes]
  })
}

function verticalSpace(name: string, amount: string, source: string): SyntaxNode | undefined {
  const [, sizing, unit] = AMOUNT.exec(amount) ?? []
  return sizing && unit ? { kind: 'vskip', source, name, sizing, unit } : undefined
}

/** `\vskip` takes its amount from the text after it: "12pt", or "12", a blank and "pt". */
function joinVskips(nodes: SyntaxNode[]): SyntaxNode[] {
  const joined: SyntaxNode[] = []
  let consumed = 0
  nodes.forEach((node, index) => {
    if (consumed-- > 0) return
    for (const length of node.source === '\\vskip' ? [1, 3] : []) {
      const amount = sourceOf(nodes.slice(index + 1, index + 1 + length))
      const vskip = verticalSpace('vskip', amount, `\\vskip ${amount}`)
      if (!vskip) continue
      consumed = length
      return void joined.push(vskip)
    }
    joined.push(node)
  })
  return joined
}

class TreeReader {
  constructor(private readonly text: string) {}

  nodes(parsed: Parsed[]): SyntaxNode[] {
    return joinVskips(parsed.flatMap((node, index) => this.node(node, parsed[index - 1])))
  }

  private node(node: Parsed, previous?: Parsed): SyntaxNode | SyntaxNode[] {
    if (node.kind === 'space') return { kind: 'space', source: ' ' }
    if (node.kind === 'softbreak') return { kind: 'softbreak', source: '\n' }
    if (node.kind === 'ignore' || node.kind === 'math.character') return []

    const source = this.slice(node)
    switch (node.kind) {
      case 'text.string': {
        const follows = previous?.kind === 'command' && previous.args.length === 0
        const [overlay] = (follows && OVERLAY.exec(source)) || []
        if (!overlay) return textNode(source)
        return [{ kind: 'raw', name: '', source: overlay }, textNode(source.slice(overlay.length))]
      }
      case 'superscript':
      case 'subscript':
        return textNode(source)
      case 'parbreak':
      case 'alignmentTab':
        return { kind: node.kind, source }
      case 'activeCharacter':
        return { kind: 'tie', source }
      case 'linebreak': {
        const option = this.slice(node.arg).slice(1, -1)
        return { kind: 'linebreak', source, name: [node.name].flat().join(''), option }
      }
      case 'arg.group':
        return groupNode(source, this.nodes(node.content))
      case 'command':
        return this.command(node, source)
      case 'command.label':
        return { kind: 'label', source, name: node.name, key: node.label }
      case 'command.url':
        return { kind: 'link', source, url: node.url, options: '', content: null }
      case 'command.href': {
        const content = this.nodes(node.content)
        return { kind: 'link', source, url: node.url, options: this.slice(node.arg), content }
      }
      case 'command.def': {
        const { token } = node
        const definition = source.slice(source.indexOf(token, '\\def'.length) + token.length)
        return { kind: 'def', source, token, definition }
      }
      case 'verb': {
        if (!source.startsWith('\\verb')) return { kind: 'raw', name: '', source }
        const { name, escape } = node
        const text = source.slice(name.length + 2, -1)
        return { kind: 'verb', source, starred: name.includes('*'), escape, text }
      }
      case 'inlineMath':
      case 'displayMath': {
        const name = node.kind === 'inlineMath' ? 'math' : 'displaymath'
        const delimiter = name === 'math' && source.startsWith('$') ? 1 : 2
        return { kind: 'math', source, name, formula: source.slice(delimiter, -delimiter) }
      }
      case 'env.math.align':
      case 'env.math.aligned':
        return { kind: 'math', source, name: node.name, formula: this.inside(node) }
      case 'env.verbatim':
      case 'env.lstlisting':
      case 'env.minted':
        return this.code(node, source)
      case 'env': {
        const args = this.args(node.args, this.afterBegin(node))
        const content = this.nodes(node.content)
        return { kind: 'environment', source, name: node.name, args, content }
      }
      default:
        return source.startsWith('\\begin')
          ? { kind: 'environment', source, name: '', args: [], content: [] }
          : { kind: 'raw', name: '', source }
    }
  }

  private command(node: latexParser.Command, source: string): SyntaxNode | SyntaxNode[] {
    const { name } = node
    const signature = signatureOf(name)
    const raw: SyntaxNode = { kind: 'raw', name, source }
    if (name === 'vspace') {
      const amount = source.slice('\\vspace{'.length, -1)
      return (node.args.length === 1 && verticalSpace(name, amount, source)) || raw
    }
    if (!signature) return raw

    const rest = this.args(node.args, start(node) + 1 + name.length)
    const take = (optional: boolean, most: number) => {
      const count = rest.findIndex((arg, index) => arg.optional !== optional || index >= most)
      return rest.splice(0, count < 0 ? rest.length : count)
    }
    const options = take(true, signature.options)
    const groups = take(false, signature.groups)
    if (groups.length < signature.required) return raw
    // An empty group only ends the control word.
    const terminator = signature.groups === 0 && rest[0]?.source === '{}' ? rest.splice(0, 1) : []

    const taken = [...options, ...groups, ...terminator]
    return [
      { kind: 'command', source: `\\${name}${sourceOf(taken)}`, name, options, groups },
      ...asContent(rest, taken.length > 0),
    ]
  }

  private code(
    node: latexParser.Verbatim | latexParser.Lstlisting | latexParser.Minted,
    source: string,
  ): SyntaxNode {
    // Brackets and braces on the first line of the code reach us as arguments, too.
    let taken: ParsedArgument[] = []
    if (node.kind === 'env.minted') {
      // A single argument comes without a list around it.
      const given = [node.args].flat()
      taken = given.slice(0, given.findIndex(({ kind }) => kind === 'arg.group') + 1)
    } else if (node.kind === 'env.lstlisting' && node.arg) {
      const gap = this.text.slice(start(node), start(node.arg))
      if (!gap.includes('\n')) taken = [node.arg]
    }
    const args = this.args(taken, this.afterBegin(node))
    const last = taken.at(-1)
    return {
      kind: 'code',
      source,
      name: node.name,
      options: sourceOf(args.filter(({ optional }) => optional)),
      language: args.find(({ optional }) => !optional)?.inner ?? '',
      text: this.inside(node, last && end(last)),
    }
  }

  private args(args: ParsedArgument[], from: number): Argument[] {
    return args.map((arg, index) => {
      const previous = args[index - 1]
      const optional = arg.kind === 'arg.optional'
      const source = this.slice(arg)
      return {
        optional,
        source,
        inner: source.slice(1, -1),
        gap: this.text.slice(previous ? end(previous) : from, start(arg)),
        content: optional ? [] : this.nodes(arg.content),
      }
    })
  }

  private slice(node?: Located | null): string {
    return node ? this.text.slice(start(node), end(node)) : ''
  }

  private afterBegin(environment: Located): number {
    return this.text.indexOf('}', start(environment)) + 1
  }

  private inside(environment: Located, from = this.afterBegin(environment)): string {
    return this.text.slice(from, this.text.lastIndexOf('\\end', end(environment) - 1))
  }
}
