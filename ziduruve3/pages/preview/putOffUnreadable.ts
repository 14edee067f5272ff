/** No language has as many. */
const MOST_LETTERS = 10_000
const PIECE = /[^]{1,1000}/gu

function isUnreadable(text: string): boolean {
  const letters = new Set<number>()
  for (let at = 0; at < text.length && letters.size <= MOST_LETTERS; at++) {
    letters.add(text.charCodeAt(at))
  }
  return letters.size > MOST_LETTERS
}

/**
 * Parts what nobody can have written into blocks that are laid out as they come into view. The browser measures
 * each letter anew that it has not kept in mind, and of a million different ones it would keep none.
 */
export function putOffUnreadable(content: Element): void {
  if (!isUnreadable(content.textContent)) return
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) {
    const blocks = (text.data.match(PIECE) ?? []).map((piece) => {
      const block = document.createElement('span')
      block.className = 'putOff'
      block.textContent = piece
      return block
    })
    text.replaceWith(...blocks)
  }
}
