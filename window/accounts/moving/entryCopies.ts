import { SyncState } from '@shared/journal/enums'
import { newEntryV1Id, newMediaFileV1Ids } from '@shared/journal/ids'
import type { EntryV1, EntryV2, MediaFileV1 } from '@shared/journal/records'
import { copyEntryV1ToAccount } from '@shared/journal/v1/entries'
import { convertEntriesV1ToV2 } from '@shared/journal/v2/entries'
import { db } from '@window/services/database'

export interface Original {
  entry: EntryV1
  files: MediaFileV1[]
}

/** What entries become in their new journal. Nothing is written until `addRows`, which gives their ids. */
export interface EntryCopies {
  /** The media table and the journal. */
  folder: string[]
  /** For each entry, its files' rows in the old journal, and their names in the new one. */
  renamed: { file: MediaFileV1; name: string }[][]
  addRows(): Promise<(EntryV1['jId'] | EntryV2['id'])[]>
}

export function firstGenerationCopies(target: string, originals: Original[]): EntryCopies {
  const ids = originals.map(() => newEntryV1Id(new Date()))
  const renamed = originals.map(({ files }, index) => {
    const mediaIds = newMediaFileV1Ids(ids[index]!, files.length)
    return files.map((file, position) => {
      const mId = mediaIds[position]!
      return { file, mId, name: mId + file.ext }
    })
  })
  async function addRows() {
    for (const [index, { entry }] of originals.entries()) {
      await copyEntryV1ToAccount(db, target, entry, ids[index])
    }
    const unsent = { googleFId: '', version: -1, synced: SyncState.NOT_SYNCED }
    const rows = renamed.flatMap((files, index) =>
      files.map(({ file, mId, name }) => {
        return { ...file, ...unsent, linkedAccountId: target, mId, jId: ids[index]!, name }
      }),
    )
    await db.mediaFilesV1.bulkAdd(rows)
    return ids
  }
  return { folder: ['mediaFilesV1', target], renamed, addRows }
}

export function secondGenerationCopies(target: string, originals: Original[]): EntryCopies {
  const renamed = originals.map(({ files }) =>
    files.map((file) => ({ file, name: crypto.randomUUID() + file.ext })),
  )
  async function addRows() {
    const entries = originals.map(({ entry }) => entry)
    const ids = await convertEntriesV1ToV2(db, target, entries)
    const now = new Date().toISOString()
    const rows = renamed.flatMap((files, index) =>
      files.map(({ file, name }, position) => ({
        externalId: '',
        linkedAccountId: target,
        jId: ids[index]!,
        fileMetadataDate: now,
        createdAt: now,
        fileName: name,
        mimeType: file.mimeType,
        ext: file.ext,
        position,
        alias: name,
        uploaded: 0 as const,
      })),
    )
    await db.mediaFilesV2.bulkAdd(rows)
    return ids
  }
  return { folder: ['mediaFilesV2', target], renamed, addRows }
}
