/*
 * Lists a journal's entries with the day each was written on, newest first. The full list is read
 * from index keys and then held by `knownJournal`, which is given one function to read it whole
 * and one to mend it after changes. Until it is known, callers can get a quicker list that is
 * exact only to the month.
 */
import { BY_CLOCK } from '@shared/journal/database'
import { db } from '@window/services/database'
import { Dexie } from 'dexie'
import { dayOf, type Day } from './dateLabels'
import { entriesTable, entryIdOf, type EntryId } from './entries'
import { knownJournal } from './knownJournal'
import { inOrder, placeAgain } from './queries'
import { timelineOrder } from './timelineOrder'

export interface EntryDay extends Day {
  id: EntryId
}

const dayIn = (key: unknown): Day => {
  const [, year, month, day] = key as [string, number, number, number]
  return { year, month, day }
}

/** From the index alone. */
async function readDays(journal: string): Promise<EntryDay[]> {
  const days: EntryDay[] = []
  await inOrder(journal).eachKey((key, { primaryKey }) => {
    days.push({ id: primaryKey, ...dayIn(key) })
  })
  return days.reverse()
}

async function readAgain(
  journal: string,
  before: readonly EntryDay[],
  changed: readonly EntryId[],
): Promise<readonly EntryDay[] | undefined> {
  if (changed.length === 0) return before
  const ids = before.map(({ id }) => id)
  const placed = await placeAgain(journal, ids, changed)
  const rows = await entriesTable(journal).bulkGet([...changed])
  const days = new Map(before.map((day) => [day.id, day]))
  for (const row of rows) if (row) days.set(entryIdOf(row), { id: entryIdOf(row), ...dayOf(row) })
  // `placed` alone decides which ids remain and in what order; the map just supplies their days.
  return placed?.flatMap((id) => days.get(id) ?? [])
}

/** The days of all of the journal's entries, newest first. */
export const entryDays = knownJournal<readonly EntryDay[]>({ whole: readDays, changes: readAgain })

/** From month to month, since the browser gives the keys of an index one by one. */
function newestOfMonths(journal: string): Promise<Map<EntryId, Day>> {
  const table = entriesTable(journal)
  return db.transaction('r', table, async () => {
    const newest = new Map<EntryId, Day>()
    let end: unknown[] | undefined = [Dexie.maxKey]
    while (end) {
      // The upper end is excluded, and a shorter key sorts before the longer ones that it begins.
      // After a hit on 17 March 2024 the range stops short of [journal, 2024, 3], so the next hit
      // lies in February or earlier.
      const before = table.where(BY_CLOCK).between([journal], [journal, ...end])
      // If the range is empty, the callback does not run and this ends the loop.
      end = undefined
      await before
        .reverse()
        .limit(1)
        .eachKey((key, { primaryKey }) => {
          const day = dayIn(key)
          newest.set(primaryKey, day)
          end = [day.year, day.month]
        })
    }
    return newest
  })
}

/** As `entryDays`, but until those are known with any day of the month, which takes a fraction of the time. */
export async function entryMonths(journal: string): Promise<readonly EntryDay[]> {
  if (entryDays.isKnown(journal)) return entryDays.ask(journal)
  const [order, newest] = await Promise.all([timelineOrder.ask(journal), newestOfMonths(journal)])
  let [day] = newest.values()
  return order.flatMap((id) => {
    // The newest entry of a month comes first and passes its day on: after one of the 17th, an
    // entry of the 5th also gets 17.
    day = newest.get(id) ?? day
    return day ? { id, ...day } : []
  })
}
