/** Hebrew, Arabic and their neighbours, with their presentation forms. */
const RIGHT_TO_LEFT = '\\u0590-\\u08FF\\uFB1D-\\uFDFF\\uFE70-\\uFEFC'
const BEGINS_RIGHT_TO_LEFT = new RegExp(`^\\P{L}*[${RIGHT_TO_LEFT}]`, 'u')

/** As a browser decides where nothing else is said: by the first letter. */
export function beginsRightToLeft(text: string): boolean {
  return BEGINS_RIGHT_TO_LEFT.test(text)
}

/** From a letter of one direction to the last that follows it before any of the other. */
function stretches(own: string, other: string, before = ''): RegExp {
  const between = `(?:(?!${other})[^()])*`
  return new RegExp(
    `${before}${own}(?:${between}(?:${own}|[\\p{M}\\p{N}]|\\(${between}\\)))*`,
    'gu',
  )
}

const RIGHT_TO_LEFT_LETTER = `[${RIGHT_TO_LEFT}]`
const OTHER_LETTER = `(?!${RIGHT_TO_LEFT_LETTER})\\p{L}`
const RIGHT_TO_LEFT_STRETCHES = stretches(RIGHT_TO_LEFT_LETTER, OTHER_LETTER)
/** In "-5°C" the number belongs to its unit. Bounded, because a long row of digits would take minutes. */
const ITS_NUMBER = '(?:(?:(?<!\\p{L})[-+])?\\p{N}[^\\p{L}\\s()]{0,8})?'
const OTHER_STRETCHES = stretches(OTHER_LETTER, RIGHT_TO_LEFT_LETTER, ITS_NUMBER)

export interface Stretch {
  end: number
  rightToLeft: boolean
}

/** Cuts a paragraph where its direction changes. Signs between two directions have its own. */
export function stretchesOf(text: string, rightToLeft: boolean): Stretch[] {
  const foreign = text.matchAll(rightToLeft ? OTHER_STRETCHES : RIGHT_TO_LEFT_STRETCHES)
  const cuts = [...foreign].flatMap(({ index, 0: stretch }): Stretch[] => [
    { end: index, rightToLeft },
    { end: index + stretch.length, rightToLeft: !rightToLeft },
  ])
  return [...cuts, { end: text.length, rightToLeft }]
}
