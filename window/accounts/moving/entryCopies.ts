import { SyncState } from '@shared/journal/enums'
import { newMediaFileV1Ids } from '@shared/journal/ids'
import type { EntryV1, MediaFileV1 } from '@shared/journal/records'
import { copyEntryV1ToAccount, deleteEntryV1 } from '@shared/journal/v1/entries'
import { convertEntryV1ToV2, deleteEntryV2 } from '@shared/journal/v2/entries'
import { db } from '@window/services/database'
import { hostMediaStore } from '@window/services/mediaStore'

/** The rows of an entry in its new journal, whose files have yet to follow. */
export interface EntryCopy {
  /** The media table and the journal. */
  folder: string[]
  /** Each file's old and new name. */
  names: [from: string, to: string][]
  discard(): Promise<void>
}

const WHOLLY = { media: true, trash: true }

export function copyToFirstGeneration(target: string, entry: EntryV1, files: MediaFileV1[]) {
  const tables = [db.entriesV1, db.tagWordsV1, db.mediaFilesV1]
  return db.transaction('rw', tables, async (): Promise<EntryCopy> => {
    const jId = await copyEntryV1ToAccount(db, target, entry)
    const names: EntryCopy['names'] = []
    const ids = newMediaFileV1Ids(jId, files.length)
    for (const [position, file] of files.entries()) {
      const mId = ids[position]!
      const name = mId + file.ext
      const unsent = { googleFId: '', version: -1, synced: SyncState.NOT_SYNCED }
      await db.mediaFilesV1.add({ ...file, ...unsent, linkedAccountId: target, mId, jId, name })
      names.push([file.name, name])
    }
    const discard = () => deleteEntryV1(db, target, jId, hostMediaStore(), WHOLLY)
    return { folder: ['mediaFilesV1', target], names, discard }
  })
}

export function copyToSecondGeneration(target: string, entry: EntryV1, files: MediaFileV1[]) {
  const tables = [db.entriesV2, db.tagWordsV1, db.tagWordsV2, db.mediaFilesV2]
  return db.transaction('rw', tables, async (): Promise<EntryCopy> => {
    const jId = await convertEntryV1ToV2(db, target, entry)
    const now = new Date().toISOString()
    const names: EntryCopy['names'] = []
    for (const [position, { name, mimeType, ext }] of files.entries()) {
      const fileName = crypto.randomUUID() + ext
      await db.mediaFilesV2.add({
        externalId: '',
        linkedAccountId: target,
        jId,
        fileMetadataDate: now,
        createdAt: now,
        fileName,
        mimeType,
        ext,
        position,
        alias: fileName,
        uploaded: 0,
      })
      names.push([name, fileName])
    }
    const discard = () => deleteEntryV2(db, target, jId, hostMediaStore(), WHOLLY)
    return { folder: ['mediaFilesV2', target], names, discard }
  })
}
