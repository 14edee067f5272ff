/** Hebrew, Arabic and their neighbours, with their presentation forms. */
const RIGHT_TO_LEFT =
  '\\u0590-\\u08FF\\uFB1D-\\uFDFF\\uFE70-\\uFEFC\\u{10800}-\\u{10FFF}\\u{1E800}-\\u{1EFFF}'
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

/** They cannot be seen, and direct the text around or between them. */
const MARKS = '\\u200E\\u200F\\u202A-\\u202E\\u2066-\\u2069'
const HAS_TURNS = new RegExp(`[${RIGHT_TO_LEFT}${MARKS}]`, 'u')
/**
 * A browser turns at each mark, each number and each stretch of right-to-left words. It reads a long stretch
 * anew for every line, so that each few words of it count.
 */
const TURN_OR_LINE_END = new RegExp(
  `\\n|[${MARKS}]|\\p{Nd}+(?:[.,:/]\\p{Nd}+)*|` +
    `[${RIGHT_TO_LEFT}](?:(?![\\n\\p{Nd}])[${RIGHT_TO_LEFT}\\s\\p{P}]){0,24}[${RIGHT_TO_LEFT}]*`,
  'gu',
)
const MOST_TURNS = 2000

/** Elsewhere, numbers run as the words do. */
export const hasTurns = (text: string) => HAS_TURNS.test(text)

/**
 * Makes the function that tells where to part a paragraph, given its texts one after the other. The time
 * to lay it out grows with the square of its turns. Nobody writes as many without a line end, at which it is
 * parted unseen.
 */
export function findParts(): (text: string) => number[] {
  let turns = 0
  return (text) =>
    [...text.matchAll(TURN_OR_LINE_END)].flatMap(({ 0: found, index }) => {
      const isLineEnd = found === '\n'
      if (!isLineEnd) turns += 1
      if (turns < (isLineEnd ? MOST_TURNS / 2 : MOST_TURNS)) return []
      turns = 0
      return [isLineEnd ? index + 1 : index]
    })
}
