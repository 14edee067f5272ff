/*
 * Turns a syntax tree into short strings that are easy to compare. The root's children are
 * flattened one level, so that a character is followed by its own children; each node then gives
 * its kind and its content, parted by a blank. Where the content is empty, the kind stands alone
 * without the blank.
 */
import type { BlockNode, DialogueNode, InlineNode, RootNode } from './syntaxTree'

function runText(run: InlineNode): string {
  if (run.type === 'note') return `{${run.value}}`
  const flags = [run.isBold && 'b', run.isItalic && 'i', run.isUnderline && 'u'].filter(Boolean)
  return flags.length > 0 ? `<${flags.join('')}:${run.value}>` : run.value
}

function kindOf(node: BlockNode | DialogueNode): string {
  if (node.type === 'section') return `section${node.level}`
  if (node.type === 'sceneHeading' && node.sceneNumber) return `sceneHeading#${node.sceneNumber}`
  // Fields that are exactly true join the type by their names less two letters, so that isOpen
  // would read as open.
  const flags = Object.entries(node).filter(([, value]) => value === true)
  return [node.type, ...flags.map(([flag]) => flag.slice(2).toLowerCase())].join(':')
}

function contentOf(node: BlockNode | DialogueNode): string {
  const textOf = (parent: { children: InlineNode[] }) => parent.children.map(runText).join('')
  if (node.type === 'character') return `${node.name}|${node.extension}`
  // Commas part the cells and slashes the rows: two rows of two read a,b/c,d.
  if (node.type === 'table') return node.content.map((row) => row.map(textOf).join()).join('/')
  return node.type === 'pageBreak' ? '' : textOf(node)
}

/** A syntax tree as one short line for each node, for the parsers' tests. */
export function outlineOf(root: RootNode): string[] {
  return root.children
    .flatMap<BlockNode | DialogueNode>((node) =>
      node.type === 'character' ? [node, ...node.children] : [node],
    )
    .map((node) => [kindOf(node), contentOf(node)].filter(Boolean).join(' '))
}
