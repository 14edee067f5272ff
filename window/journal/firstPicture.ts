import { coverOf, mediaWithId, type EntryId } from './entries'
import type { MediaFile } from './tiles/mediaSources'

/** The first of the entries that has a picture, and that picture. Nearly always it is one of the first. */
export async function firstPicture(
  journal: string,
  ids: readonly EntryId[],
): Promise<{ id: EntryId; cover: MediaFile } | undefined> {
  for (let [from, count] = [0, 1]; from < ids.length; from += count, count *= 2) {
    const some = ids.slice(from, from + count)
    const covers = (await Promise.all(some.map((id) => mediaWithId(journal, id)))).map(coverOf)
    for (const [at, cover] of covers.entries()) if (cover) return { id: some[at]!, cover }
  }
  return undefined
}
