import type { JournalDatabase } from '../database'
import { savedFields } from '../entryFields'
import { SyncState } from '../enums'
import { ABSENT_V1 } from '../generation'
import { newEntryV1Id, parseMediaFileV1Name } from '../ids'
import type { DeleteOptions, MediaStore, SaveOptions } from '../mediaStore'
import type { EntryInput, EntryV1, MediaFileV1 } from '../records'
import { basedOn, changedHere, lastSeen, mayBeOnServer, NEVER_SEEN, NEW_HERE } from '../standing'
import { deleteUnusedTags, tagIdsV1, tagTitlesV1 } from '../tags'
import {
  deleteMediaContentV1,
  deleteMediaRowV1,
  mediaFilesOfEntryV1,
  storeMediaFilesV1,
} from './media'

const NEW_ENTRY = { googleFId: '', version: -1, favourite: false, label: '', folder: '' }

function fieldsOf(linkedAccountId: string, input: EntryInput) {
  return {
    ...savedFields(linkedAccountId, input),
    dateOfJournal: input.entryDate.getTime(),
    dateModified: Date.now(),
    mood: input.activity || 0,
    lat: input.location?.lat ?? ABSENT_V1,
    lon: input.location?.lng ?? ABSENT_V1,
    weatherDesc: input.weather?.description ?? '',
    weatherDegreeC: input.weather?.degreeC ?? ABSENT_V1,
  }
}

/** With the list of its media, which earlier releases did not keep. The local journal needs none. */
async function withPhotos(db: JournalDatabase, entry: EntryV1): Promise<EntryV1> {
  const { linkedAccountId, jId } = entry
  if (!linkedAccountId || entry.photos) return entry
  const files = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
  return { ...entry, photos: files.map(({ name }) => name) }
}

/**
 * The first step of a save: stores the new files, and gives the function that writes the rows. That one
 * waits only for the database, so it can be part of a larger transaction, and run again if it failed.
 */
export async function prepareEntryV1(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: string | null,
  input: EntryInput,
  files: MediaStore,
  { removed = [], added = [], base, alias, precondition }: SaveOptions<MediaFileV1> = {},
): Promise<() => Promise<string>> {
  const fields = fieldsOf(linkedAccountId, input)
  const savedId = jId || alias || newEntryV1Id(input.entryDate)
  const newFiles = await storeMediaFilesV1(linkedAccountId, savedId, added, files)
  const tables = [db.entriesV1, db.tagWordsV1, db.mediaFilesV1, db.trashesV1, db.linkedAccounts]
  const write = async () => {
    if (precondition) await precondition()
    const tagWordIds = await tagIdsV1(db, linkedAccountId, input.tags)
    const row = jId ? await db.entriesV1.get({ linkedAccountId, jId }) : undefined
    const stored = row && (await withPhotos(db, row))
    const newNames = newFiles.map(({ name }) => name)
    if (stored) {
      const removedNames = removed.map(({ name }) => name)
      const left = stored.photos?.filter((name) => !removedNames.includes(name))
      const photos = left && [...left, ...newNames]
      const standing = changedHere(stored, await tagTitlesV1(db, stored))
      await db.entriesV1.put({ ...stored, ...fields, ...standing, photos, tagWordIds })
    } else {
      // Another device may have brought back what the sync deleted here.
      const unknown = jId ? NEVER_SEEN : NEW_HERE
      const known = base && basedOn(fieldsOf(linkedAccountId, base), base.tags)
      const standing = { ...(known ?? unknown), photos: newNames }
      await db.entriesV1.add({
        ...NEW_ENTRY,
        ...fields,
        ...(linkedAccountId && standing),
        tagWordIds,
        jId: savedId,
      })
    }
    for (const row of newFiles) await db.mediaFilesV1.add(row)
    for (const file of removed) await deleteMediaRowV1(db, file, true)
    return savedId
  }
  return () => db.transaction('rw', tables, write)
}

/**
 * Creates an entry (`jId` null) or updates one, and gives its `jId`. An entry that the sync
 * deleted while it was being edited is created again rather than lost. New files are stored
 * first, and their rows are committed with the entry: a crash leaves both or neither.
 */
export async function saveEntryV1(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: string | null,
  input: EntryInput,
  files: MediaStore,
  options: SaveOptions<MediaFileV1> = {},
): Promise<string> {
  const write = await prepareEntryV1(db, linkedAccountId, jId, input, files, options)
  const savedId = await write()
  for (const file of options.removed ?? []) await deleteMediaContentV1(file, files)
  return savedId
}

/** Unlike a save it waits only for the database, so it can be part of a larger transaction. */
export async function addEntryV1(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: string,
  input: EntryInput,
): Promise<void> {
  const tagWordIds = await tagIdsV1(db, linkedAccountId, input.tags)
  await db.entriesV1.add({ ...NEW_ENTRY, ...fieldsOf(linkedAccountId, input), tagWordIds, jId })
}

/** Gives the copy's `jId`. The caller moves the media. */
export function copyEntryV1ToAccount(
  db: JournalDatabase,
  linkedAccountId: string,
  source: EntryV1,
  jId = newEntryV1Id(new Date()),
): Promise<string> {
  return db.transaction('rw', db.entriesV1, db.tagWordsV1, async () =>
    db.entriesV1.add({
      ...source,
      jId,
      linkedAccountId,
      googleFId: '',
      synced: SyncState.NOT_SYNCED,
      seen: undefined,
      photos: undefined,
      offered: undefined,
      version: -1,
      tagWordIds: await tagIdsV1(db, linkedAccountId, await tagTitlesV1(db, source)),
    }),
  )
}

export async function setFavouriteV1(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: string,
  favourite: boolean,
): Promise<void> {
  await db.transaction('rw', db.entriesV1, db.tagWordsV1, async () => {
    const entry = await db.entriesV1.get({ linkedAccountId, jId })
    if (!entry) return
    const standing = changedHere(entry, await tagTitlesV1(db, entry))
    await db.entriesV1.update(jId, { favourite, dateModified: Date.now(), ...standing })
  })
}

/**
 * What the server has of the entry and this device has not fetched yet. What the entry does not list was
 * added elsewhere since, and brings it back. The list comes from outside, and may name another's photos.
 */
async function awaitedPhotos(
  { filesToDownloadV1 }: JournalDatabase,
  { linkedAccountId, jId, photos = [] }: EntryV1,
) {
  const own = new Set(photos.filter((name) => parseMediaFileV1Name(name).jId === jId))
  if (own.size === 0) return []
  return filesToDownloadV1
    .where({ linkedAccountId })
    .and(({ name }) => own.has(name))
    .toArray()
}

/** Its rows go all at once: whoever quits meanwhile does not find the entry again, without its photos. */
export async function deleteEntryV1(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: string,
  files: MediaStore,
  { trash, media }: DeleteOptions = {},
): Promise<void> {
  const { entriesV1, tagWordsV1, trashesV1, mediaFilesV1, filesToDownloadV1 } = db
  const tables = [entriesV1, tagWordsV1, trashesV1, mediaFilesV1, filesToDownloadV1]
  const deleted = await db.transaction('rw', tables, async () => {
    const entry = await db.entriesV1.get({ linkedAccountId, jId })
    if (!entry) return []
    const attached = media ? await mediaFilesOfEntryV1(db, linkedAccountId, jId) : []
    for (const file of attached) await deleteMediaRowV1(db, file, trash)
    if (trash && mayBeOnServer(entry)) {
      const { googleFId } = entry
      const base = lastSeen(entry, await tagTitlesV1(db, entry))
      await db.trashesV1.add({ ...base, jId, linkedAccountId, googleFId, name: `${jId}.json` })
      for (const { googleFId, name } of await awaitedPhotos(db, entry)) {
        await db.trashesV1.add({ jId: '', linkedAccountId, googleFId, name })
      }
    }
    await db.entriesV1.delete(jId)
    await deleteUnusedTags(db, 'V1', entry.tagWordIds)
    return attached
  })
  await Promise.all(deleted.map((file) => deleteMediaContentV1(file, files)))
}
