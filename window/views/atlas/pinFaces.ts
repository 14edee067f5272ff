import { coverOf, entriesTable, mediaWithId, type EntryId } from '@window/journal/entries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'

/** What a pin shows of its entries. */
export interface PinFace {
  cover?: MediaFile
  address?: string
}

const AT_ONCE = 20

/** That of the first entry with a picture, or else of the first. */
export async function readPinFace(journal: string, ids: EntryId[]): Promise<PinFace> {
  const addressOf = async (id: EntryId) => (await entriesTable(journal).get(id))?.address
  for (let from = 0; from < ids.length; from += AT_ONCE) {
    const some = ids.slice(from, from + AT_ONCE)
    const media = await Promise.all(some.map((id) => mediaWithId(journal, id)))
    const at = media.findIndex(coverOf)
    if (at >= 0) return { cover: coverOf(media[at]!), address: await addressOf(some[at]!) }
  }
  return { address: await addressOf(ids[0]!) }
}
