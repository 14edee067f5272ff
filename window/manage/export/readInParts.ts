import type { EntryV1 } from '@shared/journal/records'
import { db } from '@window/services/database'

const AT_ONCE = 20

/**
 * Reading a year's entries all at once would hold up the window. So would a transaction for each row,
 * which takes longer than the row. `read` may wait for nothing but the tables of the entries, their
 * tags and their media. Leaves out entries that have been deleted meanwhile.
 */
export async function* readInParts<Result>(
  jIds: readonly string[],
  read: (entry: EntryV1) => Promise<Result>,
): AsyncGenerator<Result[]> {
  for (let from = 0; from < jIds.length; from += AT_ONCE) {
    const ids = jIds.slice(from, from + AT_ONCE)
    const tables = [db.entriesV1, db.tagWordsV1, db.mediaFilesV1]
    // An async function, without which Dexie loses the transaction at the second await.
    yield await db.transaction('r', tables, async () => {
      const entries = await db.entriesV1.bulkGet(ids)
      return Promise.all(entries.filter((entry) => entry !== undefined).map(read))
    })
  }
}
