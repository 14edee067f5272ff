const LONGEST = 1000
const LONG_WORD = new RegExp(`\\S{${LONGEST}}(?=\\S)`, 'gu')

/**
 * Says where a line may end in words that are longer than any page is wide. To find that out, the
 * browser would read the rest of such a word for each of its lines.
 */
export function breakLongWords(content: Element): void {
  const texts = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  const long: Text[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (text.length > LONGEST) long.push(text)
  }
  for (const text of long) {
    const ends = [...text.data.matchAll(LONG_WORD)].map(({ 0: word, index }) => index + word.length)
    for (const end of ends.reverse()) text.splitText(end).before(document.createElement('wbr'))
  }
}
