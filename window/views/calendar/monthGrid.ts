/*
 * Lays out a month as calendar weeks and gathers its entries by day. Days outside the month go
 * through `startOfDay` and are read back as UTC dates. A day without entries gets no summary.
 */
import { dayKey, dayOf, startOfDay, type Day } from '@window/journal/dateLabels'
import { coverOf, mediaOfEntry, type Entry } from '@window/journal/entries'
import { entriesOfMonth } from '@window/journal/queries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { Info } from 'luxon'

export interface DaySummary {
  /** The entry of the cover first, if there is one. */
  entries: Entry[]
  cover?: MediaFile
}

export function addDays({ year, month, day }: Day, days: number): Day {
  const date = new Date(startOfDay({ year, month, day: day + days }))
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate() }
}

/** The whole weeks that cover a month, each from the locale's first weekday. */
export function weeksOfMonth(year: number, month: number, locale: string): Day[][] {
  const weekdayOfFirst = new Date(startOfDay({ year, month, day: 1 })).getUTCDay()
  // Luxon counts from Monday as 1 to Sunday as 7, but `getUTCDay` has Sunday as 0; the remainder
  // keeps this within 0 to 6. February 2026 begins on a Sunday, so `de` gives (0 - 1 + 7) % 7 = 6
  // days of January.
  const leading = (weekdayOfFirst - Info.getStartOfWeek({ locale }) + 7) % 7
  const length = new Date(startOfDay({ year, month: month + 1, day: 0 })).getUTCDate()
  return Array.from({ length: Math.ceil((leading + length) / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, at) => addDays({ year, month, day: 1 }, week * 7 + at - leading)),
  )
}

/** By `dayKey`. */
export async function summariseMonth(journal: string, year: number, month: number) {
  const entries = await entriesOfMonth(journal, year, month)
  const media = await Promise.all(entries.map(mediaOfEntry))
  const days = new Map<string, DaySummary>()
  for (const [index, entry] of entries.entries()) {
    const key = dayKey(dayOf(entry))
    const summary = days.get(key) ?? { entries: [] }
    const cover = summary.cover ? undefined : coverOf(media[index] ?? [])
    // The entry that brings the cover moves to the front: A, B, C with a cover only in B become B,
    // A, C.
    summary.entries = cover ? [entry, ...summary.entries] : [...summary.entries, entry]
    summary.cover ??= cover
    days.set(key, summary)
  }
  return days
}
