import { UNREACHABLE } from '@shared/html/unreachable'
import type { Element } from 'hast'
import { attribute, isBlank, isTag, parseHtml, rewriteElements, serializeHtml } from '../tree'
import type { Schema } from '../htmlToEditorHtml'
import { presentHighlight } from '../presentTree'
import { showSources } from '../sources'
import { isDrawnEmoji } from './emojiPictures'
import { repairTree } from './repairTree'

const TEXT_COLOR = /(?<=^|;)\s*color\s*:\s*([^;!]+)(?:!\s*important)?/gi
const BACKGROUND = /(?<=^|;)\s*background(?:-color)?\s*:\s*(#\w+|[a-z]+(?:\([^)]*\))?)[^;]*/gi
/** The style of the element with which Chromium encloses what it copies, the page's background included. */
const ENCLOSES_COPY = /float:\s*none/i
const COLOR_OF_PARENT = /^(inherit|unset|currentcolor)\b/i

/** Markup that goes into the open document, in the editor form. */
export function repairHtml(
  html: string,
  schema: Schema,
  prepare: (node: Element) => void = () => {},
): string {
  const tree = parseHtml(html)
  rewriteElements(tree, prepare)
  repairTree(tree)
  if (schema === 'html') showSources(tree)
  rewriteElements(tree, (node) => (isTag(node, 'span') ? presentHighlight(node) : undefined))
  return serializeHtml(tree)
}

/**
 * The same for a paste. A browser copies the look of the whole page with each piece of text;
 * `isInk` and `isPaper` tell which colours are no more than that.
 */
export function repairPastedHtml(
  html: string,
  schema: Schema,
  { isInk, isPaper }: Record<'isInk' | 'isPaper', (color: string) => boolean>,
): string {
  // Another editor copies no looks, but says how its slice, unrepaired, would fit in.
  const isFromEditor = html.includes('data-pm-slice')
  return repairHtml(html, schema, (node) => {
    const { properties } = node
    properties.dataPmSlice = undefined
    if (!isFromEditor && properties.style) {
      const style = attribute(node, 'style')
      const enclosesCopy = ENCLOSES_COPY.test(style)
      properties.style = style
        .replace(TEXT_COLOR, (_, color) => {
          if (COLOR_OF_PARENT.test(color)) return ''
          return `color: ${isInk(color) ? 'initial' : color}`
        })
        .replace(BACKGROUND, (_, color) =>
          enclosesCopy || isPaper(color) ? '' : `background-color: ${color}`,
        )
    }
    if (properties.color && isInk(attribute(node, 'color'))) properties.color = undefined
    // The editor skips the break that ends a paragraph only where nothing at all follows it.
    if (isTag(node, 'p')) {
      const last = node.children.findLastIndex((child) => !isBlank(child))
      if (isTag(node.children[last], 'br')) node.children.length = last + 1
    }
    // Pages fill gaps with such pictures, and the text is no place for a picture's data.
    const address = isTag(node, 'img') ? attribute(node, 'src') : ''
    const isSeen = !address.startsWith('data:') && !UNREACHABLE.test(address)
    if (!isSeen || isDrawnEmoji(node)) properties.src = undefined
  })
}
