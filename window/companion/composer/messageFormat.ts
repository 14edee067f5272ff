import { truncateText } from '@shared/values'
import { MAX_MESSAGE_LENGTH } from '../core/records'

// The text of an attached PDF travels inside the message, after what was typed.
const PDF_SEPARATOR = '\n\n---ZUZO_PDF_ATTACHMENT---\n'

/** One text after the other, where there are two. */
export const inLines = (...texts: (string | undefined)[]) => texts.filter(Boolean).join('\n')

/** What was typed before the text that it goes on with was there again. Who stopped at a blank is in a sentence. */
export function continued(text: string | undefined, typed: string | undefined): string {
  const isInSentence = /\s$/.test(text ?? '') || /^[\s.,;:!?…)\]’”]/.test(typed ?? '')
  return isInSentence ? `${text ?? ''}${typed ?? ''}` : inLines(text, typed)
}

/** The length to which the longest texts are cut, so that a long document leaves room for the others. */
function fairLength(texts: string[], room: number): number {
  const lengths = texts.map((text) => text.length).sort((a, b) => a - b)
  for (const [index, length] of lengths.entries()) {
    const share = Math.max(0, Math.floor(room / (lengths.length - index)))
    if (length > share) return share
    room -= length
  }
  return Infinity
}

export function composeMessage(typed: string, pdfs: { name: string; text: string }[]): string {
  const words = typed.trim()
  let room = MAX_MESSAGE_LENGTH - words.length
  const documents = pdfs.flatMap(({ name, text }) => {
    const heading = `${PDF_SEPARATOR}Filename: ${name.replace(/[\r\n]/g, ' ')}\nExtracted text:\n`
    // A part of it would be taken for words of the user. The file itself is uploaded all the same.
    if (heading.length > room) return []
    room -= heading.length
    return { heading, text }
  })
  const texts = documents.map(({ text }) => text)
  const length = fairLength(texts, room)
  const blocks = documents.map(({ heading, text }) => heading + text.slice(0, length))
  return truncateText([words, ...blocks].join(''), MAX_MESSAGE_LENGTH)
}

export const typedTextOf = (message: string) => message.split(PDF_SEPARATOR)[0] ?? ''

export function pdfAttachmentNames(message: string): string[] {
  const names = message.matchAll(/---ZUZO_PDF_ATTACHMENT---\nFilename: (.*)/g)
  return [...names].map(([, name = '']) => name)
}
