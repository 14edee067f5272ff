import type { Element } from 'hast'
import { toText } from 'hast-util-to-text'
import { visit } from 'unist-util-visit'

/** What its reader sees. The library alone takes ever longer for each blank of a long row of them. */
export function shownText(element: Element): string {
  const copy = structuredClone(element)
  visit(copy, 'text', (node) => {
    node.value = node.value.replace(/[\t ]+/g, ' ')
  })
  return toText(copy)
}
