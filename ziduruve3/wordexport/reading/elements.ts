import type { Element, Nodes } from 'hast'
import { attribute, classesOf, isBlock, isTag } from '../../formats/html/tree'

const UNSHOWN_TAGS = ['script', 'noscript', 'style', 'template', 'title']
const FURTHER_BLOCK_TAGS = `li dt dd tr td th caption figcaption header footer aside details summary
  center`.split(/\s+/)

export function isIgnored(node: Nodes): boolean {
  if (node.type !== 'element') return node.type !== 'text'
  return attribute(node, 'dataIgnoreRender').includes('docx') || UNSHOWN_TAGS.includes(node.tagName)
}

export function standsOnItsOwnLine(node: Nodes): boolean {
  return isBlock(node) || isTag(node, ...FURTHER_BLOCK_TAGS)
}

/** The last value that the element's own style gives the property, in lower case; else "". */
export function styleOf(element: Element, property: string): string {
  const declarations = attribute(element, 'style').toLowerCase().split(';')
  const pairs = declarations.map((declaration) => declaration.split(':').map((part) => part.trim()))
  return pairs.findLast(([name]) => name === property)?.[1] ?? ''
}

export function isPageBreak(element: Element): boolean {
  if (element.tagName !== 'div') return false
  return (
    styleOf(element, 'page-break-after') === 'always' || classesOf(element).includes('pageBreak')
  )
}

/** Word refuses the whole file for one that is larger. */
const LARGEST_NUMBER = 0x7fffffff

/** An attribute that counts something; 0 unless it is a positive whole number. */
export function countIn(element: Element, name: string): number {
  const value = Number(attribute(element, name))
  return Number.isInteger(value) && value > 0 && value <= LARGEST_NUMBER ? value : 0
}
