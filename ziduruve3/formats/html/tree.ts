import type { Element, ElementContent, Nodes, Parents, Properties, Root, Text } from 'hast'
import { fromParse5 } from 'hast-util-from-parse5'
import { toHtml } from 'hast-util-to-html'
import { type DefaultTreeAdapterTypes, parseFragment } from 'parse5'

const blockTags = new Set(
  'p h1 h2 h3 h4 h5 h6 blockquote ul ol pre hr div table figure section article dl'.split(' '),
)

/** Without words they show nothing, and a parser opens them anew wherever they were not closed. */
const marks = new Set('a b big code em font i nobr s small strike strong tt u'.split(' '))

type ParsedParent = DefaultTreeAdapterTypes.ParentNode
type ParsedNode = DefaultTreeAdapterTypes.ChildNode

/** No walk through some thousand levels would end. Browsers stop nesting as well. */
const MAX_HALF_DEPTH = 100

const phrases = new Set(
  'abbr acronym bdi bdo cite del dfn ins kbd label mark q ruby samp span sub sup time var'.split(
    ' ',
  ),
)

/** A browser lays each block that stands in them out once more for every level. */
const MAX_PHRASE_DEPTH = 20

export function parseHtml(html: string): Root {
  const sourceCodeLocationInfo = /<noscript/i.test(html)
  const fragment = parseFragment(html, { scriptingEnabled: false, sourceCodeLocationInfo })
  limitDepth(fragment)
  limitPhrases(fragment)
  if (sourceCodeLocationInfo) openUnclosed(fragment)
  const tree = fromParse5(fragment) as Root
  if (/<(?:listing|plaintext|xmp)/i.test(html)) renameOldCode(tree)
  return tree
}

/** Viewers drop these with their words, and editors run their lines together. */
function renameOldCode(tree: Root): void {
  rewriteElements(tree, (node) => {
    if (/^(?:listing|plaintext|xmp)$/.test(node.tagName)) node.tagName = 'pre'
  })
}

/** Cuts far below the limit, so that what is kept of the structure never meets it again. */
function limitDepth(parent: ParsedParent, depth = 0): void {
  // Never shown, and nested in a way of its own.
  if ('content' in parent) parent.content.childNodes = []
  if (depth === MAX_HALF_DEPTH) {
    if (isDeeperThan(MAX_HALF_DEPTH, parent)) parent.childNodes = flattened(parent)
  } else {
    for (const child of parent.childNodes) if ('childNodes' in child) limitDepth(child, depth + 1)
  }
}

/** One that is not closed holds all that follows, and the next one in it. */
function limitPhrases(parent: ParsedParent, depth = 0): void {
  parent.childNodes = parent.childNodes.flatMap((child) => {
    if (!('childNodes' in child)) return child
    const isPhrase = phrases.has(child.nodeName)
    limitPhrases(child, isPhrase ? depth + 1 : depth)
    return isPhrase && depth >= MAX_PHRASE_DEPTH ? child.childNodes : child
  })
}

/** What a `noscript` holds is never shown: one that its page does not close would take the rest along. */
function openUnclosed(parent: ParsedParent): void {
  for (const child of parent.childNodes) {
    if (!('tagName' in child)) continue
    if (child.tagName === 'noscript' && !child.sourceCodeLocation?.endTag) child.tagName = 'span'
    openUnclosed(child)
  }
}

const childNodesOf = (node: ParsedNode): ParsedNode[] =>
  'childNodes' in node ? node.childNodes : []

function isDeeperThan(depth: number, parent: ParsedParent): boolean {
  let level = parent.childNodes
  for (let above = 0; above < depth && level.length > 0; above++)
    level = level.flatMap(childNodesOf)
  return level.length > 0
}

/** Every descendant but marks and templates in order, each element empty and before what it held. */
function flattened(parent: ParsedParent): ParsedNode[] {
  const flat: ParsedNode[] = []
  const waiting = parent.childNodes.toReversed()
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (!marks.has(node.nodeName) && !('content' in node)) flat.push(node)
    for (const child of childNodesOf(node).toReversed()) waiting.push(child)
    if ('childNodes' in node) node.childNodes = []
  }
  return flat
}

export function serializeHtml(tree: Nodes): string {
  return toHtml(tree, { characterReferences: { useNamedReferences: true } })
}

export function element(
  tagName: string,
  properties: Properties = {},
  children: ElementContent[] = [],
): Element {
  return { type: 'element', tagName, properties, children }
}

export function text(value: string): Text {
  return { type: 'text', value }
}

/** An element of one of the given tags; narrows only where it holds. */
export function isTag<Tag extends string>(
  node: Nodes | undefined,
  ...tagNames: Tag[]
): node is Element & { tagName: Tag } {
  return node?.type === 'element' && (tagNames as string[]).includes(node.tagName)
}

export function isBlock(node: Nodes): boolean {
  return node.type === 'element' && blockTags.has(node.tagName)
}

export function isBlank(node: Nodes): boolean {
  return node.type === 'text' && /^[ \t\r\n]*$/.test(node.value)
}

/** The value of an attribute as text, empty when it is absent. */
export function attribute(node: Element, name: string): string {
  return String(node.properties[name] ?? '')
}

export function classesOf(node: Element): string[] {
  const { className } = node.properties
  return Array.isArray(className) ? className.map(String) : []
}

/** Takes the attribute away with its last class. */
export function removeClass(node: Element, name: string): void {
  const rest = classesOf(node).filter((other) => other !== name)
  node.properties.className = rest.length > 0 ? rest : undefined
}

export function textOf(node: Nodes): string {
  if (node.type === 'text') return node.value
  return 'children' in node ? node.children.map(textOf).join('') : ''
}

/**
 * Visits the elements in document order, parents first. A rule may change its element in place
 * or return a wrapper that takes the element's position.
 */
export function rewriteElements(
  parent: Parents,
  rule: (node: Element, parent: Parents) => Element | void,
): void {
  parent.children.forEach((node, index) => {
    if (node.type !== 'element') return
    parent.children[index] = rule(node, parent) ?? node
    rewriteElements(node, rule)
  })
}
