import { SyncState } from '@shared/journal/enums'
import { newEntryV1Id, newMediaFileV1Ids } from '@shared/journal/ids'
import type { EntryV1, EntryV2, MediaFileV1 } from '@shared/journal/records'
import { copyEntryV1ToAccount } from '@shared/journal/v1/entries'
import { convertEntryV1ToV2 } from '@shared/journal/v2/entries'
import { db } from '@window/services/database'

/** What an entry becomes in its new journal. Nothing is written until `addRows`, which gives its id. */
export interface EntryCopy {
  /** The media table and the journal. */
  folder: string[]
  /** Each file's row in the old journal, and its name in the new one. */
  renamed: { file: MediaFileV1; name: string }[]
  addRows(): Promise<EntryV1['jId'] | EntryV2['id']>
}

export function firstGenerationCopy(
  target: string,
  entry: EntryV1,
  files: MediaFileV1[],
): EntryCopy {
  const jId = newEntryV1Id(new Date())
  const ids = newMediaFileV1Ids(jId, files.length)
  const renamed = files.map((file, position) => {
    const mId = ids[position]!
    return { file, mId, name: mId + file.ext }
  })
  async function addRows() {
    await copyEntryV1ToAccount(db, target, entry, jId)
    const unsent = { googleFId: '', version: -1, synced: SyncState.NOT_SYNCED }
    for (const { file, mId, name } of renamed) {
      await db.mediaFilesV1.add({ ...file, ...unsent, linkedAccountId: target, mId, jId, name })
    }
    return jId
  }
  return { folder: ['mediaFilesV1', target], renamed, addRows }
}

export function secondGenerationCopy(
  target: string,
  entry: EntryV1,
  files: MediaFileV1[],
): EntryCopy {
  const renamed = files.map((file) => ({ file, name: crypto.randomUUID() + file.ext }))
  async function addRows() {
    const jId = await convertEntryV1ToV2(db, target, entry)
    const now = new Date().toISOString()
    for (const [position, { file, name }] of renamed.entries()) {
      await db.mediaFilesV2.add({
        externalId: '',
        linkedAccountId: target,
        jId,
        fileMetadataDate: now,
        createdAt: now,
        fileName: name,
        mimeType: file.mimeType,
        ext: file.ext,
        position,
        alias: name,
        uploaded: 0,
      })
    }
    return jId
  }
  return { folder: ['mediaFilesV2', target], renamed, addRows }
}
