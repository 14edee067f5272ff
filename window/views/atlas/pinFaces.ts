import { entriesTable, tablesAround, type EntryId } from '@window/journal/entries'
import { firstPicture } from '@window/journal/firstPicture'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { db } from '@window/services/database'

/** Where nothing is pictured, every entry would be looked through. */
const LOOKED_AT = 31

/** What a pin shows of its entries. */
export interface PinFace {
  cover?: MediaFile
  address?: string
}

async function readFace(journal: string, ids: EntryId[]): Promise<PinFace> {
  const pictured = await firstPicture(journal, ids.slice(0, LOOKED_AT))
  const entry = await entriesTable(journal).get(pictured?.id ?? ids[0]!)
  return { cover: pictured?.cover, address: entry?.address }
}

/** For each pin that of the first entry with a picture among its first ones, or else of its first. */
export function readPinFaces(journal: string, pins: EntryId[][]): Promise<PinFace[]> {
  return db.transaction('r', tablesAround(pins[0]?.[0]), () =>
    Promise.all(pins.map((ids) => readFace(journal, ids))),
  )
}
