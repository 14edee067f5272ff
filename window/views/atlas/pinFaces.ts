import {
  coverOf,
  entriesTable,
  mediaWithId,
  tablesAround,
  type EntryId,
} from '@window/journal/entries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { db } from '@window/services/database'

/** What a pin shows of its entries. */
export interface PinFace {
  cover?: MediaFile
  address?: string
}

async function readFace(journal: string, ids: EntryId[]): Promise<PinFace> {
  const addressOf = async (id: EntryId) => (await entriesTable(journal).get(id))?.address
  // Nearly always one of the first has a picture.
  for (let [from, count] = [0, 1]; from < ids.length; from += count, count *= 2) {
    const some = ids.slice(from, from + count)
    const covers = (await Promise.all(some.map((id) => mediaWithId(journal, id)))).map(coverOf)
    const at = covers.findIndex(Boolean)
    if (at >= 0) return { cover: covers[at], address: await addressOf(some[at]!) }
  }
  return { address: await addressOf(ids[0]!) }
}

/** For each pin that of its first entry with a picture, or else of its first. */
export function readPinFaces(journal: string, pins: EntryId[][]): Promise<PinFace[]> {
  return db.transaction('r', tablesAround(pins[0]?.[0]), () =>
    Promise.all(pins.map((ids) => readFace(journal, ids))),
  )
}
