/*
 * Looks back from a given day: it gathers the entries of one month earlier and those of the same
 * month and day in past years, and words a label for each distance. The two lists come from
 * separate queries and are joined, not sorted together, so the month-ago entries stay in front.
 */
import type { Day } from '@window/journal/dateLabels'
import { entriesTable, momentOf, newestFirst, type Entry } from '@window/journal/entries'
import { entriesOfDay } from '@window/journal/queries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { t } from '@window/services/i18n'

export interface Throwback {
  entry: Entry
  /** 0 for the entries of a month ago. */
  yearsAgo: number
}

export interface PicturedThrowback extends Throwback {
  cover: MediaFile | undefined
}

/** What was written a month ago today and on this day in earlier years, the nearest first. */
export async function findThrowbacks(journal: string, today: Day): Promise<Throwback[]> {
  const { year, month, day } = today
  // January wraps into the year before: for month 1 of 2024 this gives month 12 of 2023.
  const lastMonth = month === 1 ? { year: year - 1, month: 12 } : { year, month: month - 1 }
  const monthAgo = await entriesOfDay(journal, { ...lastMonth, day })
  const sameDay = await entriesTable(journal)
    .where({ linkedAccountId: journal, monthToken: month, dayToken: day })
    .toArray()
  // The query names no year, so it also returns entries of this year or later; they are dropped
  // here.
  const earlierYears = sameDay
    .filter(({ yearToken }) => yearToken < year)
    .sort((a, b) => newestFirst(momentOf(a), momentOf(b)))
  return [...monthAgo, ...earlierYears].map((entry) => {
    const { yearToken, monthToken } = entry
    // The month alone tells the two lists apart, since last month is never this month.
    return { entry, yearsAgo: monthToken === month ? year - yearToken : 0 }
  })
}

export function throwbackLabel({ yearsAgo }: Throwback): string {
  if (yearsAgo === 0) return t('timeline.1MonthAgo')
  return yearsAgo === 1 ? t('timeline.1YearAgo') : t('timeline.nYearsAgo', { number: yearsAgo })
}
