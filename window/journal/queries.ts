import { BY_CLOCK } from '@shared/journal/database'
import { db } from '@window/services/database'
import { Dexie } from 'dexie'
import type { Day } from './dateLabels'
import { entriesTable, entryIdOf, momentOf, newestFirst, type Entry, type EntryId } from './entries'

/** The journal's entries from the first moment to the last, both included and each as exact as wished. */
export function inOrder(journal: string, first: number[] = [], last = first) {
  return entriesTable(journal)
    .where(BY_CLOCK)
    .between([journal, ...first], [journal, ...last, Dexie.maxKey])
}

export function newestEntries(journal: string, limit: number): Promise<Entry[]> {
  return inOrder(journal).reverse().limit(limit).toArray()
}

/** Newest first, from the index alone. */
export async function timelineIds(journal: string, limit?: number): Promise<EntryId[]> {
  if (limit) return inOrder(journal).reverse().limit(limit).primaryKeys()
  // Some browsers read keys backwards one by one, but forwards all in one request.
  return (await inOrder(journal).primaryKeys()).toReversed()
}

const PLACE_FIELDS = BY_CLOCK.slice(1, -1).split('+') as (keyof Entry)[]

async function idBelow(entry: Entry): Promise<EntryId | undefined> {
  const journal = entry.linkedAccountId
  const place = PLACE_FIELDS.map((field) => entry[field] as string | number)
  const table = entriesTable(journal).where(BY_CLOCK)
  const samePlace = await table.equals(place).primaryKeys()
  const below = samePlace[samePlace.indexOf(entryIdOf(entry)) - 1]
  if (below !== undefined) return below
  return (await table.between([journal], place).reverse().limit(1).primaryKeys())[0]
}

/**
 * The timeline's ids after these entries have been written or deleted, or undefined when others have
 * been as well.
 */
export function placeAgain(
  journal: string,
  ids: readonly EntryId[],
  changed: readonly EntryId[],
): Promise<readonly EntryId[] | undefined> {
  if (changed.length === 0) return Promise.resolve(ids)
  const table = entriesTable(journal)
  return db.transaction('r', table, async () => {
    const rows = (await table.bulkGet([...changed])).filter((row) => row !== undefined)
    const isChanged = new Set(changed)
    const placed = ids.filter((id) => !isChanged.has(id))
    const oldestFirst = rows
      .filter((row) => row.linkedAccountId === journal)
      .sort((one, other) => newestFirst(momentOf(other), momentOf(one)))
    for (const entry of oldestFirst) {
      const below = await idBelow(entry)
      const place = below === undefined ? placed.length : placed.indexOf(below)
      if (place < 0) return undefined
      placed.splice(place, 0, entryIdOf(entry))
    }
    return placed
  })
}

const tokensOf = ({ year, month, day }: Day) => [year, month, day]

/** Newest first. */
export async function entriesOfDay(journal: string, day: Day): Promise<Entry[]> {
  return (await inOrder(journal, tokensOf(day)).toArray()).toReversed()
}

/** Newest first. */
export async function entriesOfMonth(journal: string, year: number, month: number) {
  return (await inOrder(journal, [year, month]).toArray()).toReversed()
}

/** Oldest first, from the first day to the last, both included. */
export function idsOfDays(journal: string, first: Day, last: Day): Promise<EntryId[]> {
  return inOrder(journal, tokensOf(first), tokensOf(last)).primaryKeys()
}

export async function idsOfDay(journal: string, day: Day): Promise<EntryId[]> {
  return (await inOrder(journal, tokensOf(day)).primaryKeys()).toReversed()
}
