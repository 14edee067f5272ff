import { beginsRightToLeft } from '../formats/textDirection'

/**
 * Gives every list, quotation and heading the direction of its first letter. An automatic one
 * would pass over the paragraphs inside, which have a direction of their own.
 */
export function directBlocks(root: HTMLElement): void {
  const blocks = root.querySelectorAll<HTMLElement>('ul, ol, blockquote, h1, h2, h3, h4, h5, h6')
  for (const block of blocks) {
    if (!block.dir) block.dir = beginsRightToLeft(block.textContent) ? 'rtl' : 'ltr'
  }
}
