/**
 * The text without what stands between each opening and its closing mark. It looks back from the
 * closing marks: forward, every opening that nothing closes would cost a whole reading.
 */
export function cutOut(text: string, opening: RegExp, closing: RegExp): string {
  if (!opening.test(text)) return text
  const pieces = text.split(closing)
  const rest = pieces.pop()
  return pieces.map((piece) => piece.split(opening, 1)[0]).join('') + rest
}
