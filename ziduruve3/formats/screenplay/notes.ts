/**
 * A stretch that a note could span, with the closing brackets if they end it. Words in brackets of their own, as in
 * "[[check [1]]]", belong to it.
 */
const STRETCH = /((?:(?<!\[)\[[^[\]\\\n]+\](?!\](?!\]))|[^[\\\]]+|\[|\\[\\[\]])+)(\]\])?/g
const OPENING = /\[\[(?=[^[])/

export interface NotePiece {
  text: string
  isNote: boolean
}

/**
 * Cuts text at its `[[notes]]`. It looks back from each closing pair rather than forward from each
 * opening one, which would take quadratic time on text full of unclosed brackets.
 */
export function splitAtNotes(text: string): NotePiece[] {
  const pieces: NotePiece[] = []
  let consumed = 0
  for (const { 0: whole, 1: stretch = '', 2: closing, index } of text.matchAll(STRETCH)) {
    const opening = closing ? stretch.search(OPENING) : -1
    if (opening < 0) continue
    pieces.push(
      { text: text.slice(consumed, index + opening), isNote: false },
      { text: stretch.slice(opening + 2).replace(/\\(.)/g, '$1'), isNote: true },
    )
    consumed = index + whole.length
  }
  pieces.push({ text: text.slice(consumed), isNote: false })
  return pieces.filter((piece) => piece.text !== '')
}

/** Escapes what would end the note early and spill its text into the script. */
export function writeNote(text: string): string {
  const written = text.replace(
    /^\[|(?<!\[)(\[[^[\]\\\n]+\])|[\\\]]/g,
    (found, bracketed?: string) => bracketed ?? `\\${found}`,
  )
  return `[[${written}]]`
}
