import type { Element, Nodes } from 'hast'
import { toHtml } from 'hast-util-to-html'
import { visit } from 'unist-util-visit'
import { withoutRowSpans } from '../../html/repair/tableGrid'
import { attribute, element, isTag, parseHtml } from '../../html/tree'
import { mergeRuns } from '../runs'
import { NoteNode, TextNode, type Emphasis, type InlineNode } from '../syntaxTree'
import { restoreBlanks } from './blanks'

const EMPHASIS_OF_TAG = new Map<string, keyof Emphasis>([
  ['strong', 'isBold'],
  ['em', 'isItalic'],
  ['u', 'isUnderline'],
])

export function childElements(parent: Element): Element[] {
  return parent.children.filter((child) => child.type === 'element')
}

/** The top-level blocks of a document; bare text among them counts as a paragraph. */
export function readBlocks(html: string): Element[] {
  return parseHtml(html).children.flatMap((node): Element[] => {
    if (node.type === 'element') return [node]
    if (node.type !== 'text' || node.value.trim() === '') return []
    return [element('p', {}, [node])]
  })
}

export function sectionMarks(heading: Element): string {
  return '#'.repeat(Number(heading.tagName.slice(1)) || 1)
}

/** The editor puts a cell's text in a paragraph; the converter does not. */
function lineOfCell(cell: Element): Element {
  const [first, ...others] = cell.children
  return isTag(first, 'p') && others.length === 0 ? first : cell
}

/** The cells of a table, row by row. Empty ones fill the further places of a merged cell. */
export function readCells(table: Element): Element[][] {
  const rows = childElements(table)
    .filter((group) => group.tagName !== 'colgroup')
    .flatMap(childElements)
  return withoutRowSpans(rows).map((row) =>
    childElements(row).flatMap((cell) => {
      const others = Math.max(Number(attribute(cell, 'colSpan')) - 1, 0) || 0
      return [lineOfCell(cell), ...Array.from({ length: others }, () => element('td'))]
    }),
  )
}

/**
 * Makes the function that reads an element's content as runs. It fails on markup other than notes
 * and `tagNames`: flattening a list, say, would run its words together.
 */
export function runReader(...tagNames: string[]): (parent: Element | undefined) => InlineNode[] {
  const expected = `${tagNames.slice(0, -1).join(', ')} or ${tagNames.at(-1)}`

  function collect(node: Nodes, emphasis: Partial<Emphasis>): InlineNode[] {
    if (node.type === 'text') return [new TextNode(restoreBlanks(node.value), emphasis)]
    if (node.type !== 'element') return []
    if (node.properties.dataType === 'note') return [new NoteNode(attribute(node, 'note'))]
    if (!tagNames.includes(node.tagName)) throw new Error(`Invalid tag name: Must be ${expected}`)
    const flag = EMPHASIS_OF_TAG.get(node.tagName)
    const inner = flag ? { ...emphasis, [flag]: true } : emphasis
    return node.children.flatMap((child) => collect(child, inner))
  }

  return (parent) => mergeRuns(parent?.children.flatMap((child) => collect(child, {})) ?? [])
}

/** The same HTML with ordinary blanks, for an editor that keeps white space by itself. */
export function withPlainBlanks(html: string): string {
  const tree = parseHtml(html)
  visit(tree, 'text', (text) => {
    text.value = restoreBlanks(text.value)
  })
  return toHtml(tree)
}
