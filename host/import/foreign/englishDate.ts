/*
 * Reads a date by trying luxon's ISO parser first and then three patterns for written dates, each
 * with an optional time. Text that fits none of them, or names a day that does not exist, gives
 * null.
 */
import { DateTime, Info } from 'luxon'

/**
 * The place in this list plus one is the number of the month.
 */
const MONTHS = Info.months('long', { locale: 'en-US' }).map((month) => month.toLowerCase())

const DAY = String.raw`(?<day>\d{1,2})(?:st|nd|rd|th)?`
const MONTH = String.raw`(?<month>[a-z]{3,9})\.?`
const YEAR = String.raw`(?<year>\d{4})`
const CLOCK = String.raw`(?<hour>\d{1,2})[:.](?<minute>\d\d)(?:[:.](?<second>\d\d))?`
const TIME = String.raw`(?: (?:at )?${CLOCK}(?: ?(?<half>[ap])\.? ?m\.?)?)?`
const PATTERNS = [
  String.raw`${YEAR}-(?<month>\d\d)-${DAY}`,
  String.raw`(?:[a-z]+\.? )?${MONTH} ${DAY} ${YEAR}`,
  String.raw`(?:[a-z]+\.? )?${DAY} (?:of )?${MONTH} ${YEAR}`,
].map((day) => new RegExp(`^${day}${TIME}$`))

/**
 * Reads an ISO-8601 date, or an English one such as "Sunday, November 3, 2019 8:49 PM", in the
 * local zone. `Date.parse` would not do: it finds a date in "Entry 1".
 */
export function readEnglishDate(text: string): Date | null {
  const iso = DateTime.fromISO(text.trim().replace(' ', 'T'))
  // Asks for a year and a hyphen, so a bare number such as `12` is no date.
  if (iso.isValid && /^\s*\d{4}-/.test(text)) return iso.toJSDate()

  const words = text
    .toLowerCase()
    .replace(/[\s,]+/g, ' ')
    .trim()
  const parts = PATTERNS.map((pattern) => pattern.exec(words)?.groups).find(Boolean)
  if (!parts) return null

  const hour = Number(parts.hour ?? 0)
  // 12:05 AM gives 12 % 12 + 0 = 0, and 8:49 PM gives 8 + 12 = 20. An unknown word such as `entry`
  // gives -1 + 1 = 0, a month that luxon finds invalid. `sept` is found as the start of
  // `september`.
  const date = DateTime.fromObject({
    year: Number(parts.year),
    month:
      Number(parts.month) || MONTHS.findIndex((month) => month.startsWith(String(parts.month))) + 1,
    day: Number(parts.day),
    hour: parts.half ? (hour % 12) + (parts.half === 'p' ? 12 : 0) : hour,
    minute: Number(parts.minute ?? 0),
    second: Number(parts.second ?? 0),
  })
  return date.isValid ? date.toJSDate() : null
}
