import type { Element, Nodes } from 'hast'
import { toHtml } from 'hast-util-to-html'
import { visit } from 'unist-util-visit'
import { attribute, element, parseHtml } from '../../html/tree'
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

/** The cells of a table, row by row. */
export function readCells(table: Element): Element[][] {
  return childElements(table)
    .filter((group) => group.tagName !== 'colgroup')
    .flatMap(childElements)
    .map(childElements)
}

function collectRuns(node: Nodes, emphasis: Partial<Emphasis>): InlineNode[] {
  if (node.type === 'text') return [new TextNode(restoreBlanks(node.value), emphasis)]
  if (node.type !== 'element') return []
  if (node.properties.dataType === 'note') return [new NoteNode(attribute(node, 'note'))]
  const flag = EMPHASIS_OF_TAG.get(node.tagName)
  const inner = flag ? { ...emphasis, [flag]: true } : emphasis
  return node.children.flatMap((child) => collectRuns(child, inner))
}

/** Everything inside an element as runs. Unknown markup gives its text: a save must not fail. */
export function readRuns(parent: Element | undefined): InlineNode[] {
  return parent ? mergeRuns(collectRuns(parent, {})) : []
}

/** The same HTML with ordinary blanks, for an editor that keeps white space by itself. */
export function withPlainBlanks(html: string): string {
  const tree = parseHtml(html)
  visit(tree, 'text', (text) => {
    text.value = restoreBlanks(text.value)
  })
  return toHtml(tree)
}
