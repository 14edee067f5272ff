/** In Latin digits, since the two ends of a range in others would be hard to tell apart. */
const formatterOf = (locale: string) =>
  new Intl.DateTimeFormat(`${locale}-u-nu-latn`, {
    ...{ year: 'numeric', month: '2-digit', day: '2-digit' },
  })

/** Marks that only direct the writing. */
const DIRECTIONS = /[\u061c\u200e\u200f]/g

/** As the language writes them, such as "01/31/2024 - 02/29/2024". */
export function formatDateRange(locale: string, dates: readonly Date[]): string {
  const formatter = formatterOf(locale)
  const ends = [dates[0], dates.at(-1)].filter((date) => date !== undefined)
  return ends.map((date) => formatter.format(date).replace(DIRECTIONS, '')).join(' - ')
}

function orderOf(locale: string): string[] {
  const types = formatterOf(locale)
    .formatToParts()
    .map(({ type }) => type)
  return ['year', 'month', 'day'].toSorted(
    (a, b) => types.findIndex((type) => type === a) - types.findIndex((type) => type === b),
  )
}

/** The digits of every script that counts from a code ending in zero, as those of Arabic and Thai do. */
const numberOf = (digits: string) =>
  Number(Array.from(digits, (digit) => digit.charCodeAt(0) % 16).join(''))

function dateOf(digits: string[], order: string[]): Date | undefined {
  const isYearFirst = digits[0]!.length === 4
  const valueOf = (part: string) => {
    const position = (isYearFirst ? ['year', 'month', 'day'] : order).indexOf(part)
    return numberOf(digits[position] ?? '')
  }
  const [month, day] = [valueOf('month'), valueOf('day')]
  // Thai calendars are 543 years ahead.
  const year = valueOf('year') > 2400 ? valueOf('year') - 543 : valueOf('year')
  const date = new Date(year, month - 1, day)
  const isReal = year >= 1000 && date.getMonth() === month - 1 && date.getDate() === day
  return isReal ? date : undefined
}

/** Reads one day, or the first and the last of a range in either order. Undefined for anything else. */
export function parseDateRange(locale: string, text: string): Date[] | undefined {
  const plain = text.replace(DIRECTIONS, '').trim()
  const numbers = plain.match(/\p{Nd}+/gu) ?? []
  const isWhole = /^\p{Nd}[\p{Nd}\s./年月日–—-]*[\p{Nd}.日]$/u.test(plain)
  if (!isWhole || (numbers.length !== 3 && numbers.length !== 6)) return undefined
  const order = orderOf(locale)
  const dates = [numbers.slice(0, 3), numbers.slice(3)]
    .filter((digits) => digits.length > 0)
    .map((digits) => dateOf(digits, order))
  if (!dates.every((date) => date !== undefined)) return undefined
  return dates.toSorted((a, b) => a.getTime() - b.getTime())
}
