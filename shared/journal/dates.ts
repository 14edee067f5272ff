import { DateTime, IANAZone } from 'luxon'
import { logError } from '../runtime'
import type { DateTokens } from './records'

const LAST_YEAR = 275_000

/** Whether every clock can show it, and a calendar the days around it. */
export const isEntryDate = (date: Date | number | string) =>
  Math.abs(new Date(date).getTime()) < Date.UTC(LAST_YEAR, 0)

/**
 * A zone that is missing or unknown counts as UTC, and a date that no clock shows as the first of all:
 * without numbers here, the entry would be missing from the journal's order, and so from every view.
 */
export function entryDateTokens(instant: number | string, zone?: string | null): DateTokens {
  const named = IANAZone.create(zone || 'UTC')
  const date = DateTime.fromJSDate(new Date(instant), { zone: named.isValid ? named : 'utc' })
  const local = Number.isNaN(date.minute) ? DateTime.fromMillis(0, { zone: 'utc' }) : date
  return {
    yearToken: local.year,
    monthToken: local.month,
    dayToken: local.day,
    hourToken: local.hour,
    minuteToken: local.minute,
  }
}

export interface EntryDateOptions {
  style?: Intl.DateTimeFormatOptions
  /** The entry's zone, named in the label when its clocks differ from this computer's. */
  tz?: string | null
  weekday?: boolean
}

const formatters = new Map<string, Intl.DateTimeFormat>()

/** Making a formatter costs far more than using it, and lists format a date per row. */
function formatter(locale: string, style: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  // A formatter keeps the zone it was made in, and a laptop travels.
  const key = JSON.stringify([locale, style, new Date().getTimezoneOffset()])
  const made = formatters.get(key) ?? new Intl.DateTimeFormat(locale, style)
  formatters.set(key, made)
  return made
}

function differsFromOwnZone(zone: string): boolean {
  const now = new Date()
  return IANAZone.create(zone).offset(now.getTime()) !== -now.getTimezoneOffset()
}

/** The "Etc" zones, which photos bring, are named against their offset: Etc/GMT-2 is GMT+2. */
export function plainZoneName(zone: string): string {
  const [, sign, hours] = /^Etc\/GMT([+-])(\d+)$/.exec(zone) ?? []
  return hours ? `GMT${sign === '-' ? '+' : '-'}${hours}` : zone
}

/** The label of a date in this computer's zone; "" when it cannot be formatted. */
export function formatEntryDate(
  locale: string | null | undefined,
  date: number | string | Date,
  { style = { dateStyle: 'long', timeStyle: 'short' }, tz, weekday }: EntryDateOptions = {},
): string {
  const format = (options: Intl.DateTimeFormatOptions) =>
    formatter(locale || 'en-US', options).format(new Date(date))
  try {
    let label = format(style)
    if (tz && differsFromOwnZone(tz)) label += ` (${plainZoneName(tz)})`
    if (weekday) label += ` · ${format({ weekday: 'short' })}`
    return label
  } catch (error) {
    logError(error, date)
    return ''
  }
}
