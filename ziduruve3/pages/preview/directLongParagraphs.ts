import { beginsRightToLeft } from '../../formats/textDirection'
import { BLOCKS } from '../../ui/partTurningParagraphs'

const LONGEST = 50_000

/** Puts text that stands beside paragraphs into blocks: of the content itself, only the nodes are kept. */
function encloseLooseText(content: HTMLElement): HTMLElement[] {
  const blocks: HTMLElement[] = []
  let block: HTMLElement | null = null
  for (const node of [...content.childNodes]) {
    if (node instanceof Element && node.matches(BLOCKS)) {
      block = null
      continue
    }
    if (!block) {
      block = document.createElement('div')
      node.before(block)
      blocks.push(block)
    }
    block.append(node)
  }
  return blocks
}

/**
 * Gives one direction to each paragraph that goes on for longer than any page without a line end. Where
 * each line has its own, the browser reads the paragraph from its beginning for every line.
 */
export function directLongParagraphs(content: HTMLElement): void {
  const nodes = document.createTreeWalker(content, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  const long = new Set<HTMLElement>()
  let block: HTMLElement | null = null
  let length = 0
  while (nodes.nextNode()) {
    const node = nodes.currentNode
    if (!(node instanceof Text)) {
      if (node.nodeName === 'BR') length = 0
      continue
    }
    const around = node.parentElement?.closest<HTMLElement>(BLOCKS) ?? null
    if (around !== block) length = 0
    block = around
    for (const [index, line] of node.data.split('\n').entries()) {
      length = (index > 0 ? 0 : length) + line.length
      if (block && length > LONGEST) long.add(block)
    }
  }
  const loose = long.delete(content) ? encloseLooseText(content) : []
  for (const paragraph of [...long, ...loose]) {
    paragraph.dir ||= beginsRightToLeft(paragraph.textContent) ? 'rtl' : 'ltr'
    paragraph.style.unicodeBidi = 'isolate'
  }
}
