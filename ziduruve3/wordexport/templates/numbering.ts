import type { ILevelsOptions } from 'docx'
import type { Numbering } from '../model'

/** Where the text of an item begins. */
export const itemIndent = (level: number) => 720 * (level + 1)

function levels(marker: (level: number) => Partial<ILevelsOptions>): ILevelsOptions[] {
  return Array.from({ length: 9 }, (_, level) => ({
    level,
    alignment: 'left',
    style: { paragraph: { indent: { left: itemIndent(level), hanging: 360 } } },
    ...marker(level),
  }))
}

const numbers = (start: number, format: Numbering) =>
  levels((level) => ({ format, text: `%${level + 1}.`, start }))
const bullets = (text: string) => levels(() => ({ format: 'bullet', text }))

export const config = [
  { reference: 'numbers', levels: numbers(1, 'decimal') },
  { reference: 'unchecked', levels: bullets('☐') },
  { reference: 'checked', levels: bullets('☑') },
]

/** As `numbers`, for a list that does not begin at 1, or has letters. */
export function numbersFrom(start: number, format: Numbering) {
  return { reference: `${format}From${start}`, levels: numbers(start, format) }
}
