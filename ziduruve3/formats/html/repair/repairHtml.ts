import type { Element } from 'hast'
import { attribute, isTag, parseHtml, rewriteElements, serializeHtml } from '../tree'
import { repairTree } from './repairTree'

const TEXT_COLOR = /(?<=^|;)\s*color\s*:\s*([^;!]+)(?:!\s*important)?/gi
const COLOR_OF_PARENT = /^(inherit|unset|currentcolor)\b/i

/** Markup that goes into the open document, in the editor form. */
export function repairHtml(html: string, prepare: (node: Element) => void = () => {}): string {
  const tree = parseHtml(html)
  rewriteElements(tree, prepare)
  repairTree(tree)
  return serializeHtml(tree)
}

/**
 * The same for a paste. A browser copies the look of the whole page with each piece of text;
 * `isInk` tells which colours are no more than that.
 */
export function repairPastedHtml(html: string, isInk: (color: string) => boolean): string {
  // Another editor copies no looks, but says how its slice, unrepaired, would fit in.
  const isFromEditor = html.includes('data-pm-slice')
  return repairHtml(html, (node) => {
    const { properties } = node
    properties.dataPmSlice = undefined
    if (!isFromEditor && properties.style) {
      properties.style = attribute(node, 'style').replace(TEXT_COLOR, (_, color) => {
        if (COLOR_OF_PARENT.test(color)) return ''
        return `color: ${isInk(color) ? 'initial' : color}`
      })
    }
    if (properties.color && isInk(attribute(node, 'color'))) properties.color = undefined
    // Pages fill gaps with such pictures, and the text is no place for a picture's data.
    if (isTag(node, 'img') && attribute(node, 'src').startsWith('data:')) properties.src = undefined
  })
}
