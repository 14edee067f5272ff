import type { Element, ElementContent } from 'hast'
import { element, isTag } from '../../html/tree'
import { isBlank, isCommand, type NodeOf, sourceOf, type SyntaxNode } from '../syntaxTree'
import { withoutOuterBlanks } from '../syntaxTree'
import { leavesLineOpen } from '../vocabulary'
import { convertInline, lineBreak } from './inlines'
import type { Scope } from './scope'
import { ALIGNMENT_COMMANDS } from './signatures'

/** Undefined for a node that is inline. */
type ConvertBlock = (node: SyntaxNode, scope: Scope) => Element[] | undefined

const isPlainBreak = (node: SyntaxNode) => node.source === '\\\\'
const mayDeclare = (node: SyntaxNode) =>
  node.kind === 'raw' || (node.kind === 'command' && ALIGNMENT_COMMANDS.has(node.name))

/** The braces of `\item{text}` mean nothing, unless they may confine something like `\bf`. */
function withoutItemBraces([first, ...rest]: SyntaxNode[]): SyntaxNode[] {
  if (!first) return []
  const isIdle = first.kind === 'group' && !first.content.some(mayDeclare)
  return [...(isIdle ? first.content : [first]), ...rest]
}

function convertListItem(nodes: SyntaxNode[], scope: Scope, convertBlock: ConvertBlock) {
  const parts: Element[] = []
  let content: ElementContent[] = []
  let run: SyntaxNode[] = []

  function endRun() {
    const converted = convertInline(withoutOuterBlanks(run), scope)
    if (converted.length > 0 && content.length > 0) {
      // Where no line can be ended, an empty paragraph keeps the blank line.
      if (leavesLineOpen(content)) content.push(lineBreak('\\'))
      else parts.push(element('p', {}, content.splice(0)), element('p'))
    }
    // Too many words for the arguments of a call.
    for (const node of converted) content.push(node)
    run = []
  }
  function endParagraph() {
    endRun()
    if (content.length > 0 || parts.length === 0) parts.push(element('p', {}, content))
    content = []
  }

  const end = nodes.findLastIndex((node) => !isBlank(node) && !isPlainBreak(node)) + 1
  const inner = withoutItemBraces(withoutOuterBlanks(nodes.slice(0, end)))
  for (const [index, node] of inner.entries()) {
    const blocks = node.kind === 'parbreak' ? undefined : convertBlock(node, scope)
    if (blocks) {
      endParagraph()
      parts.push(...blocks)
      const isJoined = (inner[index - 1] ?? inner[index + 1])?.kind !== 'parbreak'
      for (const block of blocks)
        if (isJoined && isTag(block, 'table')) block.properties.joined = 'true'
    } else if (node.kind === 'parbreak') endRun()
    else run.push(node)
  }
  endParagraph()
  return parts
}

/** Undefined for a list without items, which the editor cannot hold. */
export function convertList(
  tag: string,
  { args, content }: NodeOf<'environment'>,
  outer: Scope,
  convertBlock: ConvertBlock,
): Element | undefined {
  const starts = content.flatMap((node, index) => (isCommand(node, 'item') ? [index] : []))
  if (starts.length === 0) return undefined

  const scope = { ...outer, level: { align: '' }, keepsAlignmentCommands: true }
  const items = starts.map((start, index) => {
    const [item, ...nodes] = content.slice(start, starts[index + 1])
    const label = item?.kind === 'command' ? item.options[0]?.inner : undefined
    // `\item[]` hides the bullet, but an empty attribute would count as none.
    const attribute = label === '' ? '{}' : label
    return element('li', { attribute }, convertListItem(nodes, scope, convertBlock))
  })

  // Settings in front of the first item ride along with the list's arguments.
  const settings = withoutOuterBlanks(content.slice(0, starts[0]))
    .map(({ source }) => (/^\\[a-z@]+$/i.test(source) ? `${source} ` : source))
    .join('')
  const attribute = sourceOf(args) + (settings && `\n${settings.trimEnd()}`)
  return element(tag, { attribute: attribute || undefined }, items)
}
