import { formatEntryDate } from '@shared/journal/dates'
import type { DateTokens } from '@shared/journal/records'
import { currentLocale } from '@window/services/i18n'

export interface Day {
  year: number
  month: number
  day: number
}

export function dayOf({ yearToken, monthToken, dayToken }: DateTokens): Day {
  return { year: yearToken, month: monthToken, day: dayToken }
}

export function dayOfDate(date: Date): Day {
  return { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() }
}

/** `YYYY-MM-DD`, which also names the day's page. */
export function dayKey({ year, month, day }: Day): string {
  const digits = (value: number, length: number) => String(value).padStart(length, '0')
  return `${digits(year, 4)}-${digits(month, 2)}-${digits(day, 2)}`
}

export function parseDayKey(key: string): Day | null {
  const [year = 0, month = 0, day = 0] = key.split('-').map(Number)
  const isReal = dayKey(dayOfDate(new Date(`${key}T12:00`))) === key
  return isReal && year ? { year, month, day } : null
}

/** Its beginning, as if in UTC. `Date.UTC` would take the year 1 for 1901. */
export const startOfDay = ({ year, month, day }: Day): number =>
  new Date(0).setUTCFullYear(year, month - 1, day)

export function dayLabel(day: Day, style: Intl.DateTimeFormatOptions): string {
  return formatEntryDate(currentLocale.value, startOfDay(day), {
    style: { ...style, timeZone: 'UTC' },
  })
}

/**
 * What the clocks showed where the entry was written, as if they had shown UTC. Days, ranges and the
 * order within them go by this, and not by the instant: that is what the writer calls the day.
 */
export function writtenAt(tokens: DateTokens): number {
  return startOfDay(dayOf(tokens)) + (tokens.hourToken * 60 + tokens.minuteToken) * 60_000
}

/** What those clocks showed, and their zone unless it is our own. */
export function entryDateLabel(
  entry: DateTokens & { timezone: string },
  style: Intl.DateTimeFormatOptions,
): string {
  return formatEntryDate(currentLocale.value, writtenAt(entry), {
    style: { ...style, timeZone: 'UTC' },
    tz: entry.timezone || 'UTC',
  })
}
