import { isSecondGeneration } from '@shared/journal/generation'
import { Dexie } from 'dexie'
import type { Day } from './dateLabels'
import { entriesTable, entryIdOf, newestFirst, type Entry, type EntryId } from './entries'

export interface Area {
  south: number
  west: number
  north: number
  east: number
}

const BY_DATE = '[linkedAccountId+dateOfJournal]'
const BY_DAY = '[linkedAccountId+yearToken+monthToken+dayToken]'

function byDate(journal: string) {
  return entriesTable(journal)
    .where(BY_DATE)
    .between([journal, Dexie.minKey], [journal, Dexie.maxKey])
}

export function newestEntries(journal: string, limit: number): Promise<Entry[]> {
  return byDate(journal).reverse().limit(limit).toArray()
}

/** Newest first, from the index alone. */
export async function timelineIds(journal: string, limit?: number): Promise<EntryId[]> {
  if (limit) return byDate(journal).reverse().limit(limit).primaryKeys()
  // Some browsers read keys backwards one by one, but forwards all in one request.
  return (await byDate(journal).primaryKeys()).toReversed()
}

export async function entriesOfDay(journal: string, { year, month, day }: Day): Promise<Entry[]> {
  const found = entriesTable(journal).where(BY_DAY).equals([journal, year, month, day])
  return newestFirst(await found.toArray())
}

/** From the first day to the last, both included. */
export function entriesOfDays(journal: string, first: Day, last: Day): Promise<Entry[]> {
  const keyOf = ({ year, month, day }: Day) => [journal, year, month, day]
  return entriesTable(journal)
    .where(BY_DAY)
    .between(keyOf(first), keyOf(last), true, true)
    .toArray()
}

export async function entriesOfMonth(journal: string, year: number, month: number) {
  const days = [1, 31].map((day) => ({ year, month, day })) as [Day, Day]
  return newestFirst(await entriesOfDays(journal, ...days))
}

/** Every entry's day, newest first, from the index alone. */
export async function entryDays(journal: string): Promise<(Day & { id: EntryId })[]> {
  const days: (Day & { id: EntryId })[] = []
  await entriesTable(journal)
    .where(BY_DAY)
    .between([journal, Dexie.minKey], [journal, Dexie.maxKey])
    .eachKey((key, { primaryKey }) => {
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
  return (await entriesOfDay(journal, day)).map(entryIdOf)
}
