import { findParts, hasTurns } from '../formats/textDirection'

export const BLOCKS = 'p, pre, li, dt, dd, h1, h2, h3, h4, h5, h6, div, blockquote, td, th'
const TURNING = `bdi, bdo, [dir]:not(${BLOCKS}, ul, ol, table)`

/** An empty block within a paragraph. The browser lays out separately what stands above and below it. */
export function blockCut(): HTMLElement {
  const cut = document.createElement('span')
  cut.style.display = 'block'
  return cut
}

/** As the browser reads it: an element with a direction of its own is a mark to it. */
function textOf(node: Node): string {
  if (node instanceof Text) return node.data
  if (node.nodeName === 'BR') return '\n'
  return node instanceof Element && node.matches(TURNING) ? '\u2068' : ''
}

/** Goes on below where a paragraph has changed its direction thousands of times. */
export function partTurningParagraphs(content: Element): void {
  const isDirected = content.querySelector(`[dir=rtl], ${TURNING}`) !== null
  if (!isDirected && !hasTurns(content.textContent)) return
  const nodes = document.createTreeWalker(content, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  const part = document.createRange()
  let [block, partsIn] = [content, findParts()]
  part.setStart(block, 0)
  while (nodes.nextNode()) {
    const node = nodes.currentNode
    const around = node.parentElement!.closest(BLOCKS) ?? content
    if (around !== block) {
      ;[block, partsIn] = [around, findParts()]
      part.setStart(block, 0)
    }
    let start = 0
    for (const place of partsIn(textOf(node))) {
      if (node instanceof Text) part.setEnd(node, place - start)
      else if (place > 0) part.setEndAfter(node)
      else part.setEndBefore(node)
      start = place
      // Marks and links are closed at its end, and opened again below.
      const above = part.extractContents()
      above.append(blockCut())
      part.insertNode(above)
      part.collapse(false)
    }
  }
}
