/*
 * Turns syntax nodes that stand within a line into text and inline elements. Each node is
 * converted by its kind, commands by their name; a converter that returns undefined makes its
 * caller keep the node's source in a span, so nothing unknown is lost. Arguments run through the
 * same conversion with a scope copied for them, but the copies share one level object, through
 * which an alignment command reaches the surrounding block. Afterwards repeated blanks and empty
 * texts are removed and split highlights joined.
 */
import type { Element, ElementContent } from 'hast'
import { attribute, element, isTag, text } from '../../html/tree'
import { type NodeOf, sourceOf, type SyntaxNode } from '../syntaxTree'
import { FONT_FAMILIES, NO_BREAK_SPACE, typeOf, withLigatures } from '../vocabulary'
import { convertInlineMath } from './mathAndCode'
import { commandSpan, environmentSpan, type Scope, span } from './scope'
import { ALIGNMENT_COMMANDS, CHARACTER_COMMANDS, CITATIONS } from './signatures'
import { COLOR_COMMANDS, FONT_STYLES, REFERENCES } from './signatures'

type Command = NodeOf<'command'>

/**
 * Takes one number with one unit: "-1.5em" gives "-1.5" and "em", whereas "1em plus 2pt" or a
 * length command does not match and stays source.
 */
const AMOUNT = /^\s*([-+]?(?:\d+(?:\.\d*)?|\.\d+))\s*(pt|pc|in|bp|cm|mm|dd|cc|sp|em|ex)\s*$/
/**
 * The lookahead stops the name from being cut short: without it, `\def\foo` with nothing behind it
 * would match as `\fo` with the body "o".
 */
const DEFINITION = /^\\def\s*(\\(?:[a-zA-Z@]+(?![a-zA-Z@])|[^\na-zA-Z@]))([^]+)$/

/**
 * Mixes types and tag names, as the check in convertInline falls back to the tag when an element
 * has no type.
 */
const NOT_IN_CAPTIONS = new Set('br img vskip def environment'.split(' '))

function convertTextString(source: string, { isTypewriter, hasShorthands }: Scope): string {
  if (isTypewriter) return source
  const typeset = withLigatures(source)
  // Where no language package makes something of it, a straight double quote is a closing
  // quotation mark.
  return hasShorthands ? typeset : typeset.replaceAll('"', '”')
}

/** What language packages make quotation marks, accents and the like of, and a save would escape. */
const SHORTHAND = /("[|<>]|<<|>>|[<>^])/

function convertText(source: string, scope: Scope): ElementContent[] {
  const isPlain = scope.isTypewriter || !scope.hasShorthands
  // Splitting by a pattern with a group keeps the matches at the odd places: `a"|b` gives "a",
  // `"|` and "b", and the middle one stays a command.
  return (isPlain ? [source] : source.split(SHORTHAND)).map((piece, index) =>
    index % 2 ? commandSpan(piece) : text(convertTextString(piece, scope)),
  )
}

/** Of several such in a row TeX prints one. */
const isBlankText = (node?: ElementContent) => node?.type === 'text' && node.value === ' '

/** A long highlight is written word by word. */
function joinHighlights(content: ElementContent[]): ElementContent[] {
  const joined: ElementContent[] = []
  for (const node of content) {
    // With a single node so far, blank is undefined and nothing is joined.
    const [before, blank] = joined.slice(-2)
    const isNext = isTag(node, 'mark') && isTag(before, 'mark') && blank && isBlankText(blank)
    if (isNext && attribute(node, 'style') === attribute(before, 'style')) {
      joined.pop()
      // The blank moves into the first mark together with the words, so "a", a blank and "b" in
      // one colour end up in a single mark.
      before.children.push(blank, ...node.children)
    } else joined.push(node)
  }
  return joined
}

export function convertInline(nodes: SyntaxNode[], scope: Scope): ElementContent[] {
  // The order matters: joining looks for exactly one blank between two marks, so the blanks have
  // to be reduced first.
  const content = nodes
    .flatMap((node) =>
      [convertNode(node, scope)].flat().map((result) => {
        const kind = typeOf(result) || (result.type === 'element' ? result.tagName : '')
        return scope.inCaption && NOT_IN_CAPTIONS.has(kind) ? commandSpan(node.source) : result
      }),
    )
    .filter((result, index, all) => !isBlankText(result) || !isBlankText(all[index - 1]))
    .filter((result) => result.type !== 'text' || result.value)
  return joinHighlights(content)
}

export function convertArgument(nodes: SyntaxNode[] = [], scope: Scope): ElementContent[] {
  return convertInline(nodes, { ...scope, inArgument: true })
}

export function lineBreak(name: string, option = ''): Element {
  // An empty option becomes undefined, so that no empty attribute is set.
  return element('br', { name, attribute: option || undefined })
}

function convertNode(node: SyntaxNode, scope: Scope): ElementContent | ElementContent[] {
  switch (node.kind) {
    case 'text':
      return convertText(node.source, scope)
    case 'space':
    case 'softbreak':
    case 'parbreak':
      return text(' ')
    case 'tie':
      return text(NO_BREAK_SPACE)
    case 'linebreak':
      // Where the scope allows a single line only, a break counts as a blank.
      return scope.singleLine ? text(' ') : lineBreak(node.name, node.option)
    case 'command':
      return convertCommand(node, scope) ?? commandSpan(node.source)
    case 'raw':
      return convertRaw(node) ?? convertUnknown(node, scope)
    case 'alignmentTab':
      return commandSpan(node.source)
    case 'math':
      // Other mathematics can get here inside an argument, for instance, and is then kept as
      // source.
      return node.name === 'math' ? convertInlineMath(node) : environmentSpan(node.source)
    case 'environment':
    case 'code':
      return environmentSpan(node.source)
    case 'group':
      return span('group', { group: node.source })
    case 'link': {
      // A link without a text of its own shows its address.
      const content = node.content ? convertArgument(node.content, scope) : [text(node.url)]
      if (content.length === 0) return commandSpan(node.source)
      return element('a', { href: node.url, attribute: node.options || undefined }, content)
    }
    case 'verb':
      // The mark excludes every other, so it would cancel the command around it.
      if (scope.inArgument) return commandSpan(node.source)
      return element('code', { starred: String(node.starred), escape: node.escape }, [
        text(node.text),
      ])
  }
}

function convertVerticalSpace(name: string, amount: string): Element | undefined {
  // An amount that does not match leaves all parts undefined, so the command travels as source.
  const [, sizing, unit] = AMOUNT.exec(amount) ?? []
  return sizing && unit ? span('vskip', { name, sizing, unit }) : undefined
}

/** The commands with arguments outside of braces for which the editor has a dialog. */
function convertRaw({ name, source }: NodeOf<'raw'>): Element | undefined {
  if (name === 'vskip') return convertVerticalSpace(name, source.slice('\\vskip'.length))
  const [, token, raw] = (name === 'def' && DEFINITION.exec(source)) || []
  return token ? span('def', { token, raw }) : undefined
}

/** Like an environment, a command that ends the paragraph gets no `\\` beside it. */
function convertUnknown({ name, source }: NodeOf<'raw'>, { paragraphEnds }: Scope): Element {
  const hasArguments = source.endsWith('}')
  return hasArguments && paragraphEnds.has(name) ? environmentSpan(source) : commandSpan(source)
}

/** Undefined when the command has to travel as source. */
function convertCommand(
  node: Command,
  scope: Scope,
): ElementContent | ElementContent[] | undefined {
  const { name, options, groups } = node
  // A function, so that the argument is converted only in the branches that use it: converting can
  // change the alignment level.
  const argument = () => convertArgument(groups[0]?.content, scope)

  const character = CHARACTER_COMMANDS.get(name)
  if (character) return text(character)
  const family = FONT_FAMILIES.get(name)
  if (family) {
    // Set anew for each family, so another font inside `\texttt` gets its ligatures again.
    const inner = { ...scope, isTypewriter: name === 'texttt' }
    const style = `font-family: ${family}`
    return element('span', { style }, convertArgument(groups[0]?.content, inner))
  }
  const align = ALIGNMENT_COMMANDS.get(name)
  if (align && !scope.keepsAlignmentCommands) {
    // The level object is changed in place because copies of the scope share it; a new object
    // would not reach the paragraph. Pending marks a command that no aligned block has taken up
    // yet. In a caption the command is dropped without effect.
    if (!scope.inCaption) Object.assign(scope.level, { align, isPending: true })
    return []
  }
  if (FONT_STYLES.includes(name)) return convertFontStyles(node, scope)
  if (COLOR_COMMANDS.includes(name)) return convertColor(node, scope)
  if (CITATIONS.includes(name)) return convertCite(node)
  if (REFERENCES.includes(name)) return span('label', { name, raw: groups[0]?.inner })
  if (name === 'vspace') return convertVerticalSpace(name, groups[0]?.inner ?? '')
  if (name === 'textsuperscript') return element('sup', {}, argument())
  if (name === 'textsubscript') return element('sub', {}, argument())
  if (name === 'LaTeX' || name === 'TeX') return span('symbol', { symbol: name })
  if (name === 'includegraphics' && groups[0]?.inner) {
    // The tree holds the plain file name: `50\%.png` becomes `50%.png`.
    const src = groups[0].inner.replace(/\\([%${}])/g, '$1')
    return element('img', { src, attribute: sourceOf(options) })
  }
}

/**
 * Flags to be added up: bold italics are 6.
 */
const UNDERLINE = 1
const ITALIC = 2
const BOLD = 4
/** From the innermost element to the outermost. */
const STYLE_TAGS = [
  [UNDERLINE, 'u'],
  [ITALIC, 'em'],
  [BOLD, 'strong'],
] as const

function styleInside(name: string, style: number): number {
  // Emphasis toggles: `\emph{a \emph{b}}` gives "a" the style 2 and "b" the style 0, upright
  // again.
  if (name === 'emph') return style ^ ITALIC
  if (name === 'textit') return style | ITALIC
  return style | (name === 'textbf' ? BOLD : UNDERLINE)
}

/** Nested font commands become runs side by side, since `\emph` can also undo italics. */
function convertFontStyles(command: Command, scope: Scope): ElementContent[] {
  // `\textbf{a \emph{b}}` becomes two runs, "a" with style 4 and "b" with style 6. Neighbours of
  // equal style share a run, and only font commands nested directly in one another are flattened.
  const runs: { style: number; nodes: SyntaxNode[] }[] = []
  function flatFontStyle(node: SyntaxNode, style: number) {
    const run = runs.at(-1)
    if (node.kind === 'command' && FONT_STYLES.includes(node.name)) {
      const inner = styleInside(node.name, style)
      node.groups[0]?.content.forEach((child) => flatFontStyle(child, inner))
    } else if (run?.style === style) run.nodes.push(node)
    else runs.push({ style, nodes: [node] })
  }
  flatFontStyle(command, 0)

  // The tags are wrapped around each run from the inside out, so style 6 puts em within strong.
  return runs.flatMap(({ style, nodes }) =>
    STYLE_TAGS.reduce(
      (content, [flag, tag]) => (style & flag ? [element(tag, {}, content)] : content),
      convertArgument(nodes, scope),
    ),
  )
}

function toCssColor({ name, options, groups }: Command, scope: Scope): string | undefined {
  const value = groups[0]?.inner.trim() ?? ''
  const model = options[0]?.inner
  if (name === 'qkcolorboxhtml' || model === 'HTML') {
    return /^[\da-f]{6}$/i.test(value) ? `#${value.toLowerCase()}` : undefined
  }
  if (name === 'qkcolorboxrgb' || model === 'RGB') {
    if (!/^\d+\s*,\s*\d+\s*,\s*\d+$/.test(value)) return undefined
    // Channels above 255 are capped and each takes two digits: "255, 0, 300" gives #ff00ff.
    const hex = (channel: string) => Math.min(Number(channel), 255).toString(16).padStart(2, '0')
    return `#${value.split(',').map(hex).join('')}`
  }
  // Without a model the value is a colour's name; any model not handled above leaves the command
  // as source.
  return model === undefined ? scope.colorOf(value) : undefined
}

function convertColor(node: Command, scope: Scope): Element | undefined {
  const color = toCssColor(node, scope)
  if (!color) return undefined
  // The first group is the colour and the second the coloured text.
  const content = convertArgument(node.groups[1]?.content, scope)
  return node.name === 'textcolor'
    ? element('span', { style: `color: ${color}` }, content)
    : element('mark', { style: `background-color: ${color}` }, content)
}

function convertCite({ name, options, groups }: Command): Element {
  // Counted from the end, since a single option is the suffix: `\cite[p. 5]{k}` has an empty
  // prefix, and `\cite[see][p. 5]{k}` has both.
  const [prefix = '', suffix = ''] = [options.at(-2)?.inner, options.at(-1)?.inner]
  return span('citation', { name, id: groups[0]?.inner, prefix, suffix })
}
