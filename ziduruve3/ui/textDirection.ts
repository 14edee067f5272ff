/** Hebrew, Arabic and their neighbours, with the forms that old texts hold. */
const RIGHT_TO_LEFT =
  /^[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u

/**
 * Gives every list, quotation and heading the direction of its first letter. An automatic one
 * would pass over the paragraphs inside, which have a direction of their own.
 */
export function directBlocks(root: HTMLElement): void {
  const blocks = root.querySelectorAll<HTMLElement>('ul, ol, blockquote, h1, h2, h3, h4, h5, h6')
  for (const block of blocks) {
    const [letter = ''] = /\p{L}/u.exec(block.textContent) ?? []
    if (!block.dir) block.dir = RIGHT_TO_LEFT.test(letter) ? 'rtl' : 'ltr'
  }
}
