import type { Element, ElementContent } from 'hast'
import { isTickBox } from '../taskLists'
import { attribute, classesOf, isBlank, isBlock, isTag } from '../tree'
import { isPageBreakStyle } from '../vocabulary'

const FURTHER_BLOCKS = new Set(
  `address aside body caption center dd details dialog dir dt fieldset figcaption footer form
   header hgroup html legend li main menu nav optgroup option search summary tbody td tfoot th
   thead tr`.split(/\s+/),
)
const UNSEEN = new Set('head link meta noscript script style template title'.split(' '))

/** What stands on lines of its own, a box to tick included: it begins an item. */
export function standsAlone(node: ElementContent): boolean {
  if (node.type !== 'element') return false
  return isBlock(node) || FURTHER_BLOCKS.has(node.tagName) || isTickBox(node)
}

export function holdsBlock({ children }: Element): boolean {
  return children.some(
    (child) => standsAlone(child) || (child.type === 'element' && holdsBlock(child)),
  )
}

/** A browser ends what it copies with a break that is no part of it. */
export const endsCopy = (node: ElementContent) =>
  node.type === 'element' && classesOf(node).includes('Apple-interchange-newline')

export function isUnseen(node: ElementContent): boolean {
  if (node.type !== 'element') return isBlank(node) || node.type === 'comment'
  if (isTag(node, 'input')) return !isTickBox(node)
  if (isTag(node, 'img')) return !node.properties.src
  // Where a note had an attachment. Left open, it holds the words that follow.
  if (isTag(node, 'en-media')) return node.children.length === 0
  return UNSEEN.has(node.tagName) || endsCopy(node)
}

export function isPageBreak(node: Element): boolean {
  if (!isTag(node, 'div')) return false
  return isPageBreakStyle(attribute(node, 'style')) || classesOf(node).includes('pageBreak')
}
