/*
 * splitLines and linesOf call each other down the tree, so a break at any depth divides every mark
 * around it.
 */
import type { PhrasingContent } from 'mdast'

/** Cuts inline content at its line breaks; marks and links are closed and opened again. */
export function splitLines(nodes: PhrasingContent[]): PhrasingContent[][] {
  const lines: PhrasingContent[][] = [[]]
  for (const node of nodes) {
    const [first = [], ...further] = linesOf(node)
    // A node's first line continues the current one and its others begin new ones, so a break,
    // being two empty lines, just starts another.
    lines.at(-1)?.push(...first)
    lines.push(...further)
  }
  return lines
}

function linesOf(node: PhrasingContent): PhrasingContent[][] {
  if (node.type === 'break') return [[], []]
  if (node.type === 'text' || node.type === 'inlineCode') {
    return node.value.split('\n').map((value) => (value ? [{ ...node, value }] : []))
  }
  if (!('children' in node) || node.children.length === 0) return [[node]]
  return splitLines(node.children).map((children) =>
    children.length ? [{ ...node, children }] : [],
  )
}
