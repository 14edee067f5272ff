import { accountFolder } from '@shared/fileAddresses'
import { CompressedState, SyncState } from '@shared/journal/enums'
import { isEntryV1, isSecondGeneration, LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import { newEntryV1Id, newMediaFileV1Ids } from '@shared/journal/ids'
import type { EntryV1, EntryV2, MediaFileV1, MediaFileV2 } from '@shared/journal/records'
import { tagIdsV1, tagTitlesV1, tagTitlesV2 } from '@shared/journal/tags'
import { addEntryV1, copyEntryV1ToAccount, setFavouriteV1 } from '@shared/journal/v1/entries'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import {
  largestMediaFileV2Variant,
  mediaFilesOfEntryV2,
  typeOfVariant,
} from '@shared/journal/v2/media'
import { entryV2ToPayload } from '@shared/journal/v2/payload'
import { journalIsCopied } from '@window/services/copy/keepCopies'
import { db } from '@window/services/database'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { copyIntoIncoming, type Place } from './fileMoves'

type MediaFile = MediaFileV1 | MediaFileV2
type EntryId = string | number

/** An entry of which only this computer has something, and all of its files. */
interface Unsent {
  entry: EntryV1 | EntryV2
  files: MediaFile[]
}

interface FileCopy {
  original: Place
  row: MediaFileV1
}

/** Whoever opens an entry meanwhile waits for the transaction of so many. */
const MOST_TOGETHER = 25

/** Should the journal be listed again before all of it is gone, the sync fetches what is then missing. */
const FETCHED_ANEW = {
  pageToken: undefined,
  pageToken2: undefined,
  pageToken3: undefined,
  pageToken4: undefined,
}

const LOCAL_FOLDER = ['mediaFilesV1', accountFolder(LOCAL_JOURNAL_ID)]

const isUnsent = (file: MediaFile) => ('mId' in file ? !file.googleFId : !file.externalId)

/** The server refuses what it has by now, but a copy may have been fetched to be shown. */
async function findOriginal(file: MediaFile): Promise<Place | undefined> {
  const { linkedAccountId } = file
  if ('mId' in file) return { prefixes: ['mediaFilesV1', linkedAccountId], name: file.name }
  if (isUnsent(file)) return { prefixes: ['mediaFilesV2', linkedAccountId], name: file.fileName }
  const variant = await largestMediaFileV2Variant(file, hostMediaStore())
  return variant && { ...variant, isVariant: true }
}

const filesOf = (entry: EntryV1 | EntryV2): Promise<MediaFile[]> =>
  isEntryV1(entry)
    ? mediaFilesOfEntryV1(db, entry.linkedAccountId, entry.jId)
    : mediaFilesOfEntryV2(db, entry.linkedAccountId, entry.id)

const tagTitlesOf = (entry: EntryV1 | EntryV2): Promise<string[]> =>
  isEntryV1(entry) ? tagTitlesV1(db, entry) : tagTitlesV2(db, entry)

function tablesOf(linkedAccountId: string) {
  const generation = isSecondGeneration(linkedAccountId) ? 'V2' : 'V1'
  return {
    entries: db.table<EntryV1 | EntryV2, EntryId>(`entries${generation}`),
    media: db.table<MediaFile>(`mediaFiles${generation}`),
  }
}

/** The entries of which only this computer has something. */
export async function findUnsent(linkedAccountId: string): Promise<EntryId[]> {
  const { entries, media } = tablesOf(linkedAccountId)
  const journal = { linkedAccountId }
  const files = (await media.where(journal).toArray()).filter(isUnsent)
  const edited = await entries.where({ ...journal, synced: SyncState.NOT_SYNCED }).primaryKeys()
  const known = new Set(await entries.where(journal).primaryKeys())
  return [...new Set([...edited, ...files.map(({ jId }) => jId)])].filter((id) => known.has(id))
}

async function readUnsent(linkedAccountId: string, ids: EntryId[]): Promise<Unsent[]> {
  const found = await tablesOf(linkedAccountId).entries.bulkGet(ids)
  return Promise.all(
    found
      .filter((entry) => entry !== undefined)
      .map(async (entry) => ({ entry, files: await filesOf(entry) })),
  )
}

/** A file that cannot be copied stays among the incoming ones, which unlinking leaves alone. */
async function copyFiles(files: MediaFile[], jId: string, copies: FileCopy[]): Promise<void> {
  const ids = newMediaFileV1Ids(jId, files.length)
  for (const [position, file] of files.entries()) {
    const original = await findOriginal(file)
    if (!original) continue
    const { ext, mimeType } = original.isVariant ? typeOfVariant(file, original.name) : file
    const mId = ids[position]!
    const name = mId + ext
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

/** Gives the old places of the files. Does nothing when a save or the end of a sync comes between. */
async function rescueTogether(linkedAccountId: string, ids: EntryId[]): Promise<Place[]> {
  const unsent = await readUnsent(linkedAccountId, ids)
  const rescued = unsent.map((item) => ({ ...item, jId: newEntryV1Id(new Date()) }))
  const copies: FileCopy[] = []
  let committed = false
  try {
    await Promise.all(rescued.map(({ files, jId }) => copyFiles(files, jId, copies)))
    committed = await db.transaction('rw', db.tables, async () => {
      const present = await readUnsent(linkedAccountId, ids)
      if (JSON.stringify(present) !== JSON.stringify(unsent)) return false
      // Side by side, two entries would each add the tag that both lack.
      const titles = await Promise.all(rescued.map(({ entry }) => tagTitlesOf(entry)))
      await tagIdsV1(db, LOCAL_JOURNAL_ID, titles.flat())
      await Promise.all(rescued.map(({ entry, jId }) => copyEntry(entry, jId)))
      await db.mediaFilesV1.bulkAdd(copies.map(({ row }) => row))
      const { entries, media } = tablesOf(linkedAccountId)
      await entries.bulkDelete(ids)
      const ofEntries = ids.map((id) => [linkedAccountId, id])
      await media.where('[linkedAccountId+jId]').anyOf(ofEntries).delete()
      return true
    })
  } finally {
    const needless = copies.map(({ row }) => ({ prefixes: LOCAL_FOLDER, name: row.name }))
    if (!committed) await deleteFiles(needless)
  }
  return committed ? copies.map(({ original }) => original) : []
}

/**
 * Gives what only this computer has of a journal to the local one, and then deletes the rest of it by
 * `deleteRows`. The files are in both journals while their entry's row moves, so no crash parts them.
 * Answers how to delete the old ones, of which there may be thousands.
 */
export async function rescueUnsent(
  linkedAccountId: string,
  deleteRows: () => Promise<void>,
): Promise<() => Promise<void>> {
  await db.linkedAccounts.where({ linkedAccountId }).modify(FETCHED_ANEW)
  const originals: Place[] = []
  let isEmptied = false
  while (!isEmptied) {
    const ids = await findUnsent(linkedAccountId)
    for (let from = 0; from < ids.length; from += MOST_TOGETHER) {
      const some = ids.slice(from, from + MOST_TOGETHER)
      originals.push(...(await rescueTogether(linkedAccountId, some)))
    }
    isEmptied = await db.transaction('rw', db.tables, async () => {
      if ((await findUnsent(linkedAccountId)).length > 0) return false
      await deleteRows()
      return true
    })
  }
  return async () => {
    if (await journalIsCopied()) await deleteFiles(originals)
  }
}
