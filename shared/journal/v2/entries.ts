import { randomUuid } from '../../runtime'
import type { JournalDatabase } from '../database'
import { entryDateTokens } from '../dates'
import { previewOf, savedFields } from '../entryFields'
import { SyncState } from '../enums'
import { measuredValue, placeOf } from '../generation'
import type { DeleteOptions, MediaStore, SaveOptions } from '../mediaStore'
import type { EntryInput, EntryV1, EntryV2, MediaFileV2 } from '../records'
import { basedOn, changedHere, lastSeen, mayBeOnServer, NEW_HERE } from '../standing'
import { deleteUnusedTags, tagIdsOfEach, tagIdsV2, tagTitlesV1, tagTitlesV2 } from '../tags'
import {
  addMediaFilesV2,
  deleteMediaContentV2,
  deleteMediaRowV2,
  mediaFilesOfEntryV2,
  storeMediaFilesV2,
} from './media'

const newEntry = () => ({
  ...NEW_HERE,
  ...{ externalId: '', alias: randomUuid(), version: -1, lastUploadId: undefined },
  favourite: false,
})

const fieldsOf = (linkedAccountId: string, input: EntryInput) => ({
  ...savedFields(linkedAccountId, input),
  dateOfJournal: input.entryDate.toISOString(),
  dateModified: new Date().toISOString(),
  activity: input.activity || 0,
  lat: input.location?.lat ?? null,
  lng: input.location?.lng ?? null,
  weatherDescription: input.weather?.description ?? '',
  weatherDegreeC: input.weather?.degreeC ?? null,
})

/**
 * The first step of a save: stores the new files, and gives the function that writes the rows. That one
 * waits only for the database, so it can be part of a larger transaction, and run again if it failed.
 */
export async function prepareEntryV2(
  db: JournalDatabase,
  linkedAccountId: string,
  id: number | null,
  input: EntryInput,
  files: MediaStore,
  { removed = [], added = [], base, alias, precondition }: SaveOptions<MediaFileV2> = {},
): Promise<() => Promise<number>> {
  const fields = fieldsOf(linkedAccountId, input)
  const newFiles = await storeMediaFilesV2(linkedAccountId, added, files)
  const tables = [db.entriesV2, db.tagWordsV2, db.mediaFilesV2, db.trashesV2, db.linkedAccounts]
  const write = async () => {
    if (precondition) await precondition()
    const tagWordIds = await tagIdsV2(db, linkedAccountId, input.tags)
    const stored = id === null ? undefined : await db.entriesV2.get({ linkedAccountId, id })
    // Without a version, the next upload first compares it with what the server has.
    const standing =
      base && (stored?.text ?? null) === null
        ? { ...basedOn(fieldsOf(linkedAccountId, base), base.tags), version: -1 }
        : stored && changedHere(stored, await tagTitlesV2(db, stored))
    const known = stored ?? { ...newEntry(), ...(alias && { alias }) }
    const row = { ...known, ...fields, ...standing, tagWordIds }
    const jId = await db.entriesV2.put(row)
    if (newFiles.length > 0) await addMediaFilesV2(db, linkedAccountId, jId, newFiles)
    for (const file of removed) await deleteMediaRowV2(db, file, true)
    return jId
  }
  return () => db.transaction('rw', tables, write)
}

/**
 * Creates an entry (`id` null) or updates one, and gives its local `id`. An entry that the sync
 * deleted while it was being edited is written anew rather than lost. New files are stored
 * first, and their rows are committed with the entry: a crash leaves both or neither.
 */
export async function saveEntryV2(
  db: JournalDatabase,
  linkedAccountId: string,
  id: number | null,
  input: EntryInput,
  files: MediaStore,
  options: SaveOptions<MediaFileV2> = {},
): Promise<number> {
  const write = await prepareEntryV2(db, linkedAccountId, id, input, files, options)
  const savedId = await write()
  for (const file of options.removed ?? []) await deleteMediaContentV2(file, files)
  return savedId
}

/** What an entry of the first generation becomes in the second. */
export function secondGenerationFields(source: EntryV1) {
  const { lat = null, lng = null } = placeOf(source) ?? {}
  return {
    text: source.text,
    previewText: previewOf(source.text, source.type),
    type: source.type || '',
    address: source.address,
    timezone: source.timezone || '',
    dateOfJournal: new Date(source.dateOfJournal).toISOString(),
    dateModified: new Date(source.dateModified).toISOString(),
    musicArtist: source.musicArtist || null,
    musicTitle: source.musicTitle || null,
    lat,
    lng,
    weatherId: source.weatherId || -1,
    weatherDegreeC: measuredValue(source.weatherDegreeC),
    weatherDescription: source.weatherDesc || null,
    weatherIcon: source.weatherIcon || null,
    weatherPlace: source.weatherPlace || null,
    activity: source.mood || 0,
    sentiment: source.sentiment || 0,
    favourite: Boolean(source.favourite),
    ...entryDateTokens(source.dateOfJournal, source.timezone),
  } satisfies Partial<EntryV2>
}

/**
 * Adds copies to a sync or self-hosted drive and gives their ids. One without an alias gets a new one. The
 * caller moves the media.
 */
export function convertEntriesV1ToV2(
  db: JournalDatabase,
  linkedAccountId: string,
  sources: readonly EntryV1[],
  aliases: readonly (string | undefined)[] = [],
): Promise<number[]> {
  return db.transaction('rw', db.entriesV2, db.tagWordsV1, db.tagWordsV2, async () => {
    const titles = await Promise.all(sources.map((source) => tagTitlesV1(db, source)))
    const tagWordIds = await tagIdsOfEach(tagIdsV2, db, linkedAccountId, titles)
    const rows = sources.map((source, index) => ({
      ...newEntry(),
      ...secondGenerationFields(source),
      ...(aliases[index] && { alias: aliases[index] }),
      linkedAccountId,
      movedFrom: source.jId,
      synced: SyncState.NOT_SYNCED,
      tagWordIds: tagWordIds[index]!,
    }))
    return db.entriesV2.bulkAdd(rows, { allKeys: true })
  })
}

/** Adds a further entry of the same content, without media, and gives its `id`. */
export async function copyEntryV2(db: JournalDatabase, source: EntryV2): Promise<number> {
  const { id: _id, seen: _seen, sent: _sent, offered: _offered, ...content } = source
  const { favourite } = source
  const tagWordIds = await tagIdsV2(db, source.linkedAccountId, await tagTitlesV2(db, source))
  return db.entriesV2.add({ ...content, ...newEntry(), favourite, tagWordIds })
}

/** Leaves a partially synced entry alone: uploading it would erase its text on the server. */
export async function setFavouriteV2(
  db: JournalDatabase,
  linkedAccountId: string,
  id: number,
  favourite: boolean,
): Promise<void> {
  await db.transaction('rw', db.entriesV2, db.tagWordsV2, async () => {
    const entry = await db.entriesV2.get({ linkedAccountId, id })
    if (!entry || entry.synced === SyncState.PARTIALLY_SYNCED) return
    const standing = changedHere(entry, await tagTitlesV2(db, entry))
    await db.entriesV2.update(id, {
      favourite,
      dateModified: new Date().toISOString(),
      ...standing,
    })
  })
}

/** Its rows go all at once: whoever quits meanwhile does not find the entry again, without its photos. */
export async function deleteEntryV2(
  db: JournalDatabase,
  linkedAccountId: string,
  id: number,
  files: MediaStore,
  { trash, media }: DeleteOptions = {},
): Promise<void> {
  const tables = [db.entriesV2, db.tagWordsV2, db.trashesV2, db.mediaFilesV2]
  const deleted = await db.transaction('rw', tables, async () => {
    const entry = await db.entriesV2.get({ linkedAccountId, id })
    if (!entry) return []
    const attached = media ? await mediaFilesOfEntryV2(db, linkedAccountId, id) : []
    for (const file of attached) await deleteMediaRowV2(db, file, trash)
    if (trash && mayBeOnServer(entry)) {
      const { externalId = '', alias } = entry
      const base = lastSeen(entry, await tagTitlesV2(db, entry))
      await db.trashesV2.add({
        ...base,
        ...{ jId: id, linkedAccountId, externalId, alias, type: 'entry' },
      })
    }
    await db.entriesV2.delete(id)
    await deleteUnusedTags(db, 'V2', entry.tagWordIds)
    return attached
  })
  await Promise.all(deleted.map((file) => deleteMediaContentV2(file, files)))
}
