/*
 * Flattens a code block that contains blocks, breaks or pictures into one with a single text,
 * followed by a paragraph of its pictures if it has some. Text and pictures are gathered in
 * separate walks over the same children. Other blocks are returned untouched.
 */
import type { Element, ElementContent } from 'hast'
import { element, isTag, text } from '../tree'
import { standsAlone } from './blockLevel'

/** A code block holds only text: what else made its lines becomes line feeds. */
export function codeParts(block: Element): Element[] {
  const parts = descendants(block)
  if (!parts.some((part) => standsAlone(part) || isTag(part, 'br', 'img', 'picture'))) {
    return [block]
  }
  // The first `code` lends its attributes to the new one.
  const code = parts.find((part) => isTag(part, 'code')) ?? element('code')
  const source = text(codeText(block.children).replace(/\n$/, ''))
  const pictures = picturesIn(block)
  return [
    { ...block, children: [{ ...code, children: [source] }] },
    ...(pictures.length > 0 ? [element('p', {}, pictures)] : []),
  ]
}

/** A picture left open holds all that follows, whose text is in the code already. */
function picturesIn({ children }: Element): Element[] {
  return children.flatMap((child) => {
    if (child.type !== 'element') return []
    if (isTag(child, 'img')) return [child]
    if (!isTag(child, 'picture')) return picturesIn(child)
    const own = child.children.filter((node) => isTag(node, 'source', 'img'))
    const others = child.children.filter((node) => !isTag(node, 'source', 'img'))
    // The second element is only a vessel for searching the rest and is not returned itself.
    return [{ ...child, children: own }, ...picturesIn({ ...child, children: others })]
  })
}

function descendants({ children }: Element): Element[] {
  return children.flatMap((child) =>
    child.type === 'element' ? [child, ...descendants(child)] : [],
  )
}

function codeText(nodes: ElementContent[]): string {
  return nodes.reduce((before, node) => {
    if (node.type === 'text') return before + node.value
    if (isTag(node, 'br')) return `${before}\n`
    if (node.type !== 'element') return before
    const inner = codeText(node.children)
    if (!standsAlone(node)) return before + inner
    // `a<div>b</div><div>c</div>` gives "a\nb\nc\n": a block starts a new line only if the text
    // before has not ended one. The caller cuts the last line feed.
    const lineFeed = before && !before.endsWith('\n') ? '\n' : ''
    return before + lineFeed + inner + (inner.endsWith('\n') ? '' : '\n')
  }, '')
}
