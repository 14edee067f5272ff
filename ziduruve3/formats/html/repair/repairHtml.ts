import { UNREACHABLE } from '@shared/html/unreachable'
import type { Element, ElementContent, Root } from 'hast'
import { attribute, isBlank, isTag, parseHtml, rewriteElements, serializeHtml } from '../tree'
import type { Schema } from '../htmlToEditorHtml'
import { presentHighlight } from '../presentTree'
import { adoptAtom, restoreAtoms, showSources, writeSources } from '../sources'
import { isUnseen, standsAlone } from './blockLevel'
import { isDrawnEmoji } from './emojiPictures'
import { keepChosenColors, type Paint } from './pastedColors'
import { addReachedLine, repairTree } from './repairTree'

/** Markup that goes into the open document, in the editor form. */
export function repairHtml(
  html: string,
  schema: Schema,
  prepare: (tree: Root) => void = () => {},
): string {
  const tree = parseHtml(html)
  prepare(tree)
  repairTree(tree, schema === 'html')
  if (schema === 'html') showSources(tree)
  rewriteElements(tree, (node) => (isTag(node, 'span') ? presentHighlight(node) : undefined))
  return serializeHtml(tree)
}

/** The same for a paste, which may go before the words of a line. */
export function repairPastedHtml(
  html: string,
  schema: Schema,
  paint: Paint,
  isBeforeWords = false,
): string {
  return repairHtml(html, schema, (tree) => {
    // Another editor copies no looks, but says how its slice, unrepaired, would fit in.
    if (!html.includes('data-pm-slice')) keepChosenColors(tree, paint)
    rewriteElements(tree, preparePasted)
    dropCutItems(tree)
    endLinesOutside(tree)
    if (isBeforeWords) addReachedLine(tree)
  })
}

/** A slice of the other kind of document fits as it is, but for formulas, notes and citations. */
export function adaptSlice(html: string, schema: Schema): string {
  const tree = parseHtml(html)
  if (schema === 'html') showSources(tree)
  else restoreAtoms(tree)
  return serializeHtml(tree)
}

/** A slice of another editor, for a script. */
export function adaptSliceToScript(html: string): string {
  const tree = parseHtml(html)
  writeSources(tree)
  return serializeHtml(tree)
}

/** The editor skips a break that ends a highlight, a `font` or the like: the lines would run together. */
function endLinesOutside(parent: Root | Element): void {
  parent.children = (parent.children as ElementContent[]).flatMap((node) => {
    if (node.type !== 'element' || isTag(node, 'pre')) return [node]
    endLinesOutside(node)
    if (standsAlone(node)) return [node]
    const end = node.children.findLastIndex((child) => !isTag(child, 'br')) + 1
    return [node, ...node.children.splice(end)]
  })
}

/** Of the items around a nested one with which a copy begins, browsers copy the bullets alone. */
function dropCutItems(tree: Root): void {
  const isSeen = (node: ElementContent) => !isUnseen(node)
  const list = (tree.children as ElementContent[]).find(isSeen)
  while (isTag(list, 'ul', 'ol')) {
    const index = list.children.findIndex(isSeen)
    let inner = list.children[index]
    while (isTag(inner, 'li', 'div')) {
      const parts: ElementContent[] = inner.children.filter(isSeen)
      inner = parts.length === 1 ? parts[0] : undefined
    }
    if (!isTag(inner, 'ul', 'ol') || inner === list.children[index]) return
    list.children = inner.children.concat(list.children.slice(index + 1))
  }
}

function preparePasted(node: Element): void {
  const { properties } = node
  properties.dataPmSlice = undefined
  adoptAtom(node)
  // The editor skips the break that ends a paragraph only where nothing at all follows it.
  if (isTag(node, 'p')) {
    const last = node.children.findLastIndex((child) => !isBlank(child))
    if (isTag(node.children[last], 'br')) node.children.length = last + 1
  }
  // Pages fill gaps with such pictures, and the text is no place for a picture's data.
  const address = isTag(node, 'img') ? attribute(node, 'src') : ''
  const isSeen = !address.startsWith('data:') && !UNREACHABLE.test(address)
  if (!isSeen || isDrawnEmoji(node)) properties.src = undefined
}
