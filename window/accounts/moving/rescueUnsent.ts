import { accountFolder } from '@shared/fileAddresses'
import { CompressedState, SyncState } from '@shared/journal/enums'
import { isEntryV1, isSecondGeneration, LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import { newMediaFileV1Id } from '@shared/journal/ids'
import type { EntryV1, EntryV2, MediaFileV1, MediaFileV2 } from '@shared/journal/records'
import { copyEntryV1ToAccount, saveEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { entryV2ToPayload } from '@shared/journal/v2/payload'
import { db } from '@window/services/database'
import { hostMediaStore } from '@window/services/mediaStore'
import { moveIntoIncoming } from './fileMoves'

type MediaFile = MediaFileV1 | MediaFileV2

const isUnsent = (file: MediaFile) => ('mId' in file ? !file.googleFId : !file.externalId)

async function copyToLocalJournal(entry: EntryV1 | EntryV2): Promise<string> {
  if (isEntryV1(entry)) return copyEntryV1ToAccount(db, LOCAL_JOURNAL_ID, entry)
  const payload = await entryV2ToPayload(db, entry.linkedAccountId, entry.id)
  const text = entry.text ?? entry.previewText
  const input = { tags: [], ...payload, text, entryDate: new Date(entry.dateOfJournal) }
  const jId = await saveEntryV1(db, LOCAL_JOURNAL_ID, null, input, hostMediaStore())
  if (entry.favourite) await setFavouriteV1(db, LOCAL_JOURNAL_ID, jId, true)
  return jId
}

/** A file that cannot be moved stays among the incoming ones, which unlinking leaves alone. */
async function moveToLocalJournal(file: MediaFile, jId: string): Promise<void> {
  const { linkedAccountId, ext, mimeType } = file
  const from =
    'mId' in file
      ? { prefixes: ['mediaFilesV1', linkedAccountId], name: file.name }
      : { prefixes: ['mediaFilesV2', linkedAccountId], name: file.fileName }
  const mId = newMediaFileV1Id(jId)
  const name = mId + ext
  const prefixes = ['mediaFilesV1', accountFolder(LOCAL_JOURNAL_ID)]
  if (!(await moveIntoIncoming(from, { prefixes, name }).catch(console.error))) return
  await db.mediaFilesV1.add({
    linkedAccountId: LOCAL_JOURNAL_ID,
    mId,
    jId,
    name,
    ext,
    mimeType,
    googleFId: '',
    uploadDate: new Date(),
    version: -1,
    compressed: CompressedState.COMPRESSED_NO,
    synced: SyncState.NOT_SYNCED,
  })
}

/**
 * Copies what only this computer has of a journal into the local one. Call it in the transaction
 * that deletes the journal's rows, and the function that it gives, which moves the files, after.
 */
export async function rescueUnsent(linkedAccountId: string): Promise<() => Promise<void>> {
  const generation = isSecondGeneration(linkedAccountId) ? 'V2' : 'V1'
  const entries = db.table<EntryV1 | EntryV2, string | number>(`entries${generation}`)
  const media = db.table<MediaFile>(`mediaFiles${generation}`)
  const files = await media.where({ linkedAccountId }).and(isUnsent).toArray()
  const edited = await entries
    .where({ linkedAccountId, synced: SyncState.NOT_SYNCED })
    .primaryKeys()

  const copies = new Map<string | number, string>()
  for (const id of new Set([...edited, ...files.map(({ jId }) => jId)])) {
    const entry = await entries.get(id)
    if (entry) copies.set(id, await copyToLocalJournal(entry))
  }
  return async () => {
    for (const file of files) {
      const jId = copies.get(file.jId)
      if (jId) await moveToLocalJournal(file, jId)
    }
  }
}
