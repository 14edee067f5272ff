import type { Element, ElementContent, Root } from 'hast'
import { element, isTag, text } from '../tree'

/** At each key, the browser lays out the whole block in which it was pressed. */
export const MOST_LINES = 500

/** It takes the browser many seconds to lay out some ten thousand breaks. */
const MOST_SHOWN_BREAKS = 5000

/** So Office documents and Apple's programs break lines within a paragraph. */
export const LINE_SEPARATOR = /[\v\u2028\u2029]/

const separated = ({ value }: { value: string }) =>
  value.split(LINE_SEPARATOR).map((line) => (line ? [text(line)] : []))

/** Marks and links are closed at each line end, and opened again. */
function linesOf(nodes: ElementContent[]): ElementContent[][] {
  const lines: ElementContent[][] = [[]]
  for (const node of nodes) {
    let own: ElementContent[][] = [[node]]
    if (isTag(node, 'br')) own = [[], []]
    else if (node.type === 'text') own = separated(node)
    else if (node.type === 'element') {
      own = linesOf(node.children).map((children) => [{ ...node, children }])
    }
    const [first = [], ...further] = own
    lines.at(-1)!.push(...first)
    for (const line of further) lines.push(line)
  }
  return lines
}

function countLineEnds(nodes: ElementContent[]): number {
  return nodes.reduce((count, node) => {
    if (isTag(node, 'br')) return count + 1
    if (node.type === 'text') return count + node.value.split(LINE_SEPARATOR).length - 1
    return node.type === 'element' ? count + countLineEnds(node.children) : count
  }, 0)
}

export const isLong = (nodes: ElementContent[]) => countLineEnds(nodes) >= MOST_LINES

function partsOf(block: Element): Element[] {
  if (!isLong(block.children)) return [block]
  const lines = linesOf(block.children)
  return Array.from({ length: Math.ceil(lines.length / MOST_LINES) }, (_, part) => {
    const own = lines.slice(part * MOST_LINES, (part + 1) * MOST_LINES)
    return { ...block, children: own.flatMap((line) => [element('br'), ...line]).slice(1) }
  })
}

/** Makes several paragraphs of one with thousands of lines. Those of cells and footnotes must stay one. */
export function partLongBlocks(parent: Root | Element): void {
  const nodes = parent.children as ElementContent[]
  parent.children = nodes.flatMap((node): ElementContent[] => {
    if (node.type !== 'element') return [node]
    if (isTag(node, 'p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6')) return partsOf(node)
    const holdsOne = isTag(node, 'td', 'th') || node.properties.dataType === 'footnote'
    if (!holdsOne) partLongBlocks(node)
    return [node]
  })
}

/** The editor breaks lines at separators, and no browser does. Code keeps them in both. */
export function breakSeparatedLines(tree: Root): void {
  if (countLineEnds(tree.children as ElementContent[]) <= MOST_SHOWN_BREAKS) breakWithin(tree)
}

function breakWithin(parent: Root | Element): void {
  const nodes = parent.children as ElementContent[]
  parent.children = nodes.flatMap((node): ElementContent[] => {
    if (node.type === 'text') {
      return separated(node)
        .flatMap((line) => [element('br'), ...line])
        .slice(1)
    }
    if (node.type === 'element' && !isTag(node, 'pre')) breakWithin(node)
    return [node]
  })
}
