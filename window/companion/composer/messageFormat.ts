import { truncateText } from '@shared/values'
import { MAX_MESSAGE_LENGTH } from '../core/records'

// The text of an attached PDF travels inside the message, after what was typed.
const PDF_SEPARATOR = '\n\n---ZUZO_PDF_ATTACHMENT---\n'

/** One text after the other, where there are two. */
export const inLines = (...texts: (string | undefined)[]) => texts.filter(Boolean).join('\n')

export function composeMessage(typed: string, pdfs: { name: string; text: string }[]): string {
  const blocks = pdfs.map(
    ({ name, text }) => `Filename: ${name.replace(/[\r\n]/g, ' ')}\nExtracted text:\n${text}`,
  )
  return truncateText([typed.trim(), ...blocks].join(PDF_SEPARATOR), MAX_MESSAGE_LENGTH)
}

export const typedTextOf = (message: string) => message.split(PDF_SEPARATOR)[0] ?? ''

export function pdfAttachmentNames(message: string): string[] {
  const names = message.matchAll(/---ZUZO_PDF_ATTACHMENT---\nFilename: (.*)/g)
  return [...names].map(([, name = '']) => name)
}
