import type { Element, Parents } from 'hast'
import { standsAlone } from '../html/repair/blockLevel'
import { attribute, isTag } from '../html/tree'
import { typeOf } from './vocabulary'

const OPENING = /(?<![^\s([{])"(?=\S|$)/g
const OBJECT = '\ufffc'

export const isTypewriter = (node: Element) =>
  isTag(node, 'code', 'pre') ||
  typeOf(node) === 'texttt' ||
  attribute(node, 'style').includes('monospace')

/** Straight marks turned towards the words they quote. TeX makes other signs of them. */
export function curlQuotes(text: string, before = ''): string {
  return `${before}${text}`.replace(OPENING, '“').replaceAll('"', '”').slice(before.length)
}

/** The same within elements. Gives the last character of the line. */
export function curlQuotesIn(parent: Parents, before = ''): string {
  for (const node of parent.children) {
    if (node.type === 'text') {
      node.value = curlQuotes(node.value, before)
      before = node.value.at(-1) ?? before
    } else if (node.type === 'element') {
      const isBreak = standsAlone(node) || isTag(node, 'br')
      const isObject = isTypewriter(node) || node.children.length === 0
      const last = isObject ? OBJECT : curlQuotesIn(node, isBreak ? '' : before)
      before = isBreak ? '' : last
    }
  }
  return before
}
