import { dayOf, type Day } from './dateLabels'
import { entriesTable, entryIdOf, type EntryId } from './entries'
import { knownJournal } from './knownJournal'
import { inOrder, placeAgain } from './queries'

export interface EntryDay extends Day {
  id: EntryId
}

/** From the index alone. */
async function readDays(journal: string): Promise<EntryDay[]> {
  const days: EntryDay[] = []
  await inOrder(journal).eachKey((key, { primaryKey }) => {
    const [, year, month, day] = key as unknown as [string, number, number, number]
    days.push({ id: primaryKey, year, month, day })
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
  return placed?.flatMap((id) => days.get(id) ?? [])
}

/** The days of all of the journal's entries, newest first. */
export const entryDays = knownJournal<readonly EntryDay[]>({ whole: readDays, changes: readAgain })
