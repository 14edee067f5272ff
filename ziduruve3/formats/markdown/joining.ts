import type { Nodes, Paragraph } from 'mdast'
import { PAGE_BREAK_STYLE } from '../html/vocabulary'

export const PAGE_BREAK_LINE = `<div style="${PAGE_BREAK_STYLE}"></div>`

const selfDelimiting = new Set(['heading', 'code', 'blockTex'])
const apartFromPageBreak = new Set([...selfDelimiting, 'blockquote', 'list', 'footnotex'])
const closePairs = new Set([
  'paragraph paragraph',
  'paragraph list',
  'list list',
  'listItem listItem',
  'footnotex footnotex',
])

export function emptyParagraph(): Paragraph {
  return { type: 'paragraph', children: [] }
}

export function isEmptyParagraph(node: Nodes | undefined): boolean {
  return node?.type === 'paragraph' && node.children.length === 0
}

/** The house style: how many line breaks separate two neighbouring blocks. */
export function lineBreaksBetween(earlier: Nodes, later: Nodes): 1 | 2 {
  if (earlier.type === 'list' && later.type === 'list' && !earlier.ordered === !later.ordered) {
    return 2
  }
  // A quotation right below another would continue it.
  if (earlier.type === 'blockquote' && later.type === 'blockquote') return 2
  if (earlier.type === 'html') {
    if (apartFromPageBreak.has(later.type)) return 2
    if (isEmptyParagraph(later)) return 1
  }
  const close =
    selfDelimiting.has(earlier.type) ||
    selfDelimiting.has(later.type) ||
    later.type === 'blockquote' ||
    closePairs.has(`${earlier.type} ${later.type}`)
  return close ? 1 : 2
}

/**
 * The inverse: how many empty paragraphs make the writer put `lineBreaks` between two blocks.
 * An absent block is the edge of a quotation.
 */
export function emptyParagraphsBetween(
  earlier: Nodes | undefined,
  later: Nodes | undefined,
  lineBreaks: number,
): number {
  if (earlier && later && lineBreaks <= lineBreaksBetween(earlier, later)) return 0
  const before = earlier ? lineBreaksBetween(earlier, emptyParagraph()) : 0
  const after = later ? lineBreaksBetween(emptyParagraph(), later) : 0
  return Math.max(0, lineBreaks - before - after + 1)
}
