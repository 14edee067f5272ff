import { accountFolder } from '@shared/fileAddresses'
import { CompressedState, SyncState } from '@shared/journal/enums'
import { isEntryV1, isSecondGeneration, LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import { newEntryV1Id, newMediaFileV1Ids } from '@shared/journal/ids'
import type { EntryV1, EntryV2, MediaFileV1, MediaFileV2 } from '@shared/journal/records'
import { addEntryV1, copyEntryV1ToAccount, setFavouriteV1 } from '@shared/journal/v1/entries'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import { entryV2ToPayload } from '@shared/journal/v2/payload'
import { journalIsCopied } from '@window/services/copy/keepCopies'
import { db } from '@window/services/database'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { copyIntoIncoming, type Place } from './fileMoves'

type MediaFile = MediaFileV1 | MediaFileV2

/** An entry that the server lacks, or has without these files. */
interface Unsent {
  entry: EntryV1 | EntryV2
  files: MediaFile[]
}

interface FileCopy {
  original: Place
  row: MediaFileV1
}

const LOCAL_FOLDER = ['mediaFilesV1', accountFolder(LOCAL_JOURNAL_ID)]

const isUnsent = (file: MediaFile) => ('mId' in file ? !file.googleFId : !file.externalId)

const placeOf = (file: MediaFile): Place =>
  'mId' in file
    ? { prefixes: ['mediaFilesV1', file.linkedAccountId], name: file.name }
    : { prefixes: ['mediaFilesV2', file.linkedAccountId], name: file.fileName }

const filesOf = (entry: EntryV1 | EntryV2): Promise<MediaFile[]> =>
  isEntryV1(entry)
    ? mediaFilesOfEntryV1(db, entry.linkedAccountId, entry.jId)
    : mediaFilesOfEntryV2(db, entry.linkedAccountId, entry.id)

/** What only this computer has of a journal. */
export async function findUnsent(linkedAccountId: string): Promise<Unsent[]> {
  const generation = isSecondGeneration(linkedAccountId) ? 'V2' : 'V1'
  const entries = db.table<EntryV1 | EntryV2, string | number>(`entries${generation}`)
  const media = db.table<MediaFile>(`mediaFiles${generation}`)
  const files = await media.where({ linkedAccountId }).and(isUnsent).toArray()
  const edited = await entries
    .where({ linkedAccountId, synced: SyncState.NOT_SYNCED })
    .primaryKeys()
  const ids = [...new Set([...edited, ...files.map(({ jId }) => jId)])]
  const unsent = (await entries.bulkGet(ids)).filter((entry) => entry !== undefined)
  return Promise.all(
    unsent.map(async (entry) => ({ entry, files: (await filesOf(entry)).filter(isUnsent) })),
  )
}

/** A file that cannot be copied stays among the incoming ones, which unlinking leaves alone. */
async function copyFiles(files: MediaFile[], jId: string): Promise<FileCopy[]> {
  const copies: FileCopy[] = []
  const ids = newMediaFileV1Ids(jId, files.length)
  for (const [position, file] of files.entries()) {
    const { ext, mimeType } = file
    const mId = ids[position]!
    const name = mId + ext
    const original = placeOf(file)
    if (!(await copyIntoIncoming(original, { prefixes: LOCAL_FOLDER, name }))) continue
    const row = {
      ...{ linkedAccountId: LOCAL_JOURNAL_ID, mId, jId, name, ext, mimeType },
      googleFId: '',
      uploadDate: new Date(),
      version: -1,
      compressed: CompressedState.COMPRESSED_NO,
      synced: SyncState.NOT_SYNCED,
    }
    copies.push({ original, row })
  }
  return copies
}

async function copyEntry(entry: EntryV1 | EntryV2, jId: string): Promise<void> {
  if (isEntryV1(entry)) return void (await copyEntryV1ToAccount(db, LOCAL_JOURNAL_ID, entry, jId))
  const payload = await entryV2ToPayload(db, entry.linkedAccountId, entry.id)
  const text = entry.text ?? entry.previewText
  const input = { tags: [], ...payload, text, entryDate: new Date(entry.dateOfJournal) }
  await addEntryV1(db, LOCAL_JOURNAL_ID, jId, input)
  if (entry.favourite) await setFavouriteV1(db, LOCAL_JOURNAL_ID, jId, true)
}

async function deleteFiles(places: Place[]): Promise<void> {
  for (const { prefixes, name } of places) await hostMediaStore().deleteIncoming(prefixes, name)
}

/**
 * Gives what only this computer has of a journal to the local one, in one transaction with
 * `deleteRows`. The files are in both journals meanwhile, so no crash parts them from their entry.
 * Answers how to delete the old ones, of which there may be thousands.
 */
export async function rescueUnsent(
  linkedAccountId: string,
  deleteRows: () => Promise<void>,
): Promise<() => Promise<void>> {
  const unsent = await findUnsent(linkedAccountId)
  const rescued = unsent.map((item) => ({ ...item, jId: newEntryV1Id(new Date()) }))
  const copies: FileCopy[] = []
  let committed = false
  try {
    for (const { files, jId } of rescued) copies.push(...(await copyFiles(files, jId)))
    committed = await db.transaction('rw', db.tables, async () => {
      if (JSON.stringify(await findUnsent(linkedAccountId)) !== JSON.stringify(unsent)) return false
      for (const { entry, jId } of rescued) await copyEntry(entry, jId)
      await db.mediaFilesV1.bulkAdd(copies.map(({ row }) => row))
      await deleteRows()
      return true
    })
  } finally {
    const needless = copies.map(({ row }) => ({ prefixes: LOCAL_FOLDER, name: row.name }))
    if (!committed) await deleteFiles(needless)
  }
  // A save or the end of a sync came between.
  if (!committed) return rescueUnsent(linkedAccountId, deleteRows)
  return async () => {
    if (await journalIsCopied()) await deleteFiles(copies.map(({ original }) => original))
  }
}
