import { BY_CLOCK } from '@shared/journal/database'
import { isSecondGeneration } from '@shared/journal/generation'
import { Dexie } from 'dexie'
import type { Day } from './dateLabels'
import { entriesTable, type Entry, type EntryId } from './entries'

export interface Area {
  south: number
  west: number
  north: number
  east: number
}

/** The journal's entries from the first moment to the last, both included and each as exact as wished. */
function inOrder(journal: string, first: number[] = [], last = first) {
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
export function entriesOfDays(journal: string, first: Day, last: Day): Promise<Entry[]> {
  return inOrder(journal, tokensOf(first), tokensOf(last)).toArray()
}

/** Every entry's day, newest first, from the index alone. */
export async function entryDays(journal: string): Promise<(Day & { id: EntryId })[]> {
  const days: (Day & { id: EntryId })[] = []
  await inOrder(journal).eachKey((key, { primaryKey }) => {
    const [, year, month, day] = key as unknown as [string, number, number, number]
    days.push({ id: primaryKey, year, month, day })
  })
  return days.reverse()
}

function inLatitudes(journal: string, south: number, north: number) {
  const longitude = isSecondGeneration(journal) ? 'lng' : 'lon'
  return entriesTable(journal)
    .where(`[linkedAccountId+lat+${longitude}]`)
    .between([journal, south, -180], [journal, north, 180], true, true)
}

/** Where the journal's entries were written, from the index alone. */
export async function entryPlaces(journal: string, south = -90, north = 90) {
  const places: { id: EntryId; lat: number; lng: number }[] = []
  await inLatitudes(journal, south, north).eachKey((key, { primaryKey }) => {
    const [, lat, lng] = key as unknown as [string, number, number]
    if (lat && lng && Math.abs(lng) <= 180) places.push({ id: primaryKey, lat, lng })
  })
  return places
}

/** An area whose west lies east of its east spans the antimeridian. */
export async function idsInArea(journal: string, area: Area): Promise<EntryId[]> {
  const { south, west, north, east } = area
  const isInside = (lng: number) =>
    west <= east ? lng >= west && lng <= east : lng >= west || lng <= east
  const places = await entryPlaces(journal, south, north)
  const inside = new Set(places.filter(({ lng }) => isInside(lng)).map(({ id }) => id))
  return (await timelineIds(journal)).filter((id) => inside.has(id))
}

export async function idsOfDay(journal: string, day: Day): Promise<EntryId[]> {
  return (await inOrder(journal, tokensOf(day)).primaryKeys()).toReversed()
}
