import { isEntryV1, isSecondGeneration } from '@shared/journal/generation'
import { entriesTable, entryIdOf, type Entry, type EntryId } from './entries'
import { knownJournal } from './knownJournal'

/** Where an entry was written. */
export interface Place {
  id: EntryId
  lat: number
  lng: number
}

/** An area whose west lies east of its east spans the antimeridian. */
export interface Area {
  south: number
  west: number
  north: number
  east: number
}

const WORLD: Area = { south: -90, west: -180, north: 90, east: 180 }

export function isInside({ lat, lng }: Place, { south, west, north, east }: Area): boolean {
  const isBetween = west <= east ? lng >= west && lng <= east : lng >= west || lng <= east
  return isBetween && lat >= south && lat <= north
}

/** An absent place is out of this world, or was stored as two zeros. */
const isPlace = (place: Place) => isInside(place, WORLD) && (place.lat !== 0 || place.lng !== 0)

/** From the index alone. */
async function readPlaces(journal: string): Promise<Place[]> {
  const longitude = isSecondGeneration(journal) ? 'lng' : 'lon'
  const places: Place[] = []
  await entriesTable(journal)
    .where(`[linkedAccountId+lat+${longitude}]`)
    .between([journal, WORLD.south], [journal, WORLD.north, WORLD.east], true, true)
    .eachKey((key, { primaryKey }) => {
      const [, lat, lng] = key as unknown as [string, number, number]
      places.push({ id: primaryKey, lat, lng })
    })
  return places.filter(isPlace)
}

function placeIn(entry: Entry): Place {
  const lng = isEntryV1(entry) ? entry.lon : entry.lng
  return { id: entryIdOf(entry), lat: entry.lat ?? NaN, lng: lng ?? NaN }
}

async function readAgain(
  journal: string,
  before: readonly Place[],
  changed: readonly EntryId[],
): Promise<readonly Place[]> {
  if (changed.length === 0) return before
  const rows = await entriesTable(journal).bulkGet([...changed])
  const now = rows.flatMap((row) => (row?.linkedAccountId === journal ? [placeIn(row)] : []))
  const isChanged = new Set(changed)
  return [...before.filter(({ id }) => !isChanged.has(id)), ...now.filter(isPlace)]
}

/** The places of all of the journal's entries that have one. */
export const entryPlaces = knownJournal<readonly Place[]>({ whole: readPlaces, changes: readAgain })
