const LONGEST_WORD = 1000
/**
 * Some pages of words, or a part of a word that is longer. Accents and vowel signs without letters, and skin
 * tones without faces, take the browser longest, unless each part fits in a line.
 */
const PIECE = new RegExp(
  `(?:\\S{0,${LONGEST_WORD}}\\s){1,1500}|[\\p{M}\\p{Emoji_Modifier}]{50}|\\S{1,${LONGEST_WORD}}`,
  'gu',
)
const ENDS_AT_BLANK = /\s$/

/**
 * Cuts long texts into several nodes, and says where a line may end in words that are longer than any
 * page is wide. For each line the browser may read the whole node, and the rest of the word.
 */
export function breakLongTexts(content: Element): void {
  const texts = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  const long: Text[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (text.length > LONGEST_WORD) long.push(text)
  }
  for (const text of long) {
    const pieces = text.data.match(PIECE) ?? []
    const nodes = pieces.flatMap((piece, index) => {
      const isInsideWord = index > 0 && !ENDS_AT_BLANK.test(pieces[index - 1]!)
      return isInsideWord ? [document.createElement('wbr'), piece] : [piece]
    })
    text.replaceWith(...nodes)
  }
}
