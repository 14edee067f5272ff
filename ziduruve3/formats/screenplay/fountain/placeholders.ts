import { splitAtNotes, writeNote } from '../notes'
import { NoteNode, TextNode, type Emphasis, type InlineNode } from '../syntaxTree'

const PLACEHOLDER = /\[\[notes\d+\]\]/g
const AROUND_PLACEHOLDER = /(\[\[notes\d+\]\])/

export function withoutPlaceholders(text: string): string {
  return text.replace(PLACEHOLDER, '')
}

const MARK = '[!-/:-@[-`{-~]'
const ESCAPED = new RegExp(`\\\\(${MARK})`, 'g')
const ESCAPING = new RegExp(`\\\\(?=${MARK}|$)`, 'g')

/** Only a mark can be escaped: in `C:\temp` the backslash is a character of its own. */
export function unescape(text: string): string {
  return text.replace(ESCAPED, '$1')
}

export function escapeBackslashes(text: string): string {
  return text.replace(ESCAPING, '\\\\')
}

/**
 * Notes may hold anything, line feeds included. While lines are classified, in reading and in
 * writing alike, a one-word placeholder stands in for each.
 */
export class NotePlaceholders {
  private readonly notesMap = new Map<string, string>()

  add(note: string): string {
    const placeholder = `[[notes${this.notesMap.size}]]`
    this.notesMap.set(placeholder, note)
    return placeholder
  }

  hideNotes(text: string): string {
    return splitAtNotes(text)
      .map((piece) => (piece.isNote ? this.add(piece.text) : piece.text))
      .join('')
  }

  showNotes(text: string): string {
    return text.replace(PLACEHOLDER, (placeholder) => {
      const note = this.notesMap.get(placeholder)
      return note === undefined ? placeholder : writeNote(note)
    })
  }

  /** The plain reading: notes and escapes, but no emphasis markers. */
  processText(text: string, emphasis?: Emphasis): InlineNode[] {
    return text
      .split(AROUND_PLACEHOLDER)
      .filter((piece) => piece !== '')
      .map((piece) => {
        const note = this.notesMap.get(piece)
        return note === undefined ? new TextNode(unescape(piece), emphasis) : new NoteNode(note)
      })
  }
}
