import { diffLists } from '../../values'
import { boundedLine } from '../boundedLine'
import type { JournalDatabase } from '../database'
import { entryDateTokens, isEntryDate } from '../dates'
import { boundedPreview, previewOf } from '../entryFields'
import { SyncState } from '../enums'
import type { EntryInput, EntryV2 } from '../records'
import { contentOf, IN_STEP } from '../standing'
import { deleteUnusedTags } from '../tags'

/** The sync service names every record by `id`, a self-hosted server by `_id`. */
interface ServerIds {
  id?: string | null
  _id?: string | null
}
type IdKey = keyof ServerIds

export interface ServerTag extends ServerIds {
  name: string
}

export interface ServerFile extends ServerIds {
  fileMetadataDate: string
  createdAt: string
  mimeType: string
  ext: string
  alias?: string | null
  /** By default its place in the list, which lacks the files that are still on their way. */
  position?: number
}

export interface ServerEntry extends ServerIds, Omit<EntryInput, 'entryDate' | 'tags'> {
  /** As the device that created the entry sent it. */
  alias?: string | null
  previewText?: string | null
  dateOfJournal: string
  updatedAt: string
  version?: number | null
  /** Of the latest uploads that led to this state, in the order of their arrival. */
  uploadIds?: string[]
  tags?: ServerTag[] | null
  files?: ServerFile[] | null
}

/** Other programs write entries too. One without a readable date stands at its last change. */
const dateOf = ({ dateOfJournal, updatedAt }: ServerEntry) =>
  [dateOfJournal, updatedAt].find(isEntryDate) ?? new Date(0).toISOString()

function fieldsOf(server: ServerEntry) {
  const dateOfJournal = dateOf(server)
  const text = server.text ?? null
  const type = server.type ?? ''
  return {
    text,
    previewText: text ? previewOf(text, type) : boundedPreview(server.previewText ?? '', type),
    type,
    timezone: server.timezone ?? '',
    dateModified: server.updatedAt,
    dateOfJournal,
    synced: text === null ? SyncState.PARTIALLY_SYNCED : SyncState.SYNCED,
    version: server.version || 0,
    lastUploadId: server.uploadIds?.at(-1),
    address: server.address ?? '',
    musicArtist: server.music?.artist || null,
    musicTitle: server.music?.title || null,
    lat: server.location?.lat ?? null,
    lng: server.location?.lng ?? null,
    weatherId: server.weather?.id || -1,
    weatherDegreeC: server.weather?.degreeC ?? null,
    weatherDescription: server.weather?.description || null,
    weatherIcon: server.weather?.icon || null,
    weatherPlace: server.weather?.place || null,
    activity: server.activity || 0,
    sentiment: server.sentiment || 0,
    favourite: Boolean(server.favourite),
    alias: server.alias ?? null,
    ...entryDateTokens(dateOfJournal, server.timezone),
  } satisfies Partial<EntryV2>
}

/** The server's entry, to be compared with a row's content. */
export const serverContentOf = (server: ServerEntry) =>
  contentOf(
    fieldsOf(server),
    (server.tags ?? []).map(({ name }) => boundedLine(name)),
  )

/** Leaves out records without an id: looking up "" would find some row that is not uploaded yet. */
function withExternalIds<T extends ServerIds>(records: T[] | null | undefined, idKey: IdKey) {
  return (records ?? []).flatMap((record, position) => {
    const externalId = record[idKey]
    return externalId ? [{ position, ...record, externalId }] : []
  })
}

async function takeOverFiles(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: number,
  files: (ServerFile & { externalId: string; position: number })[],
): Promise<void> {
  for (const { externalId, fileMetadataDate, createdAt, mimeType, ext, position, alias } of files) {
    await db.mediaFilesV2.put({
      ...(await db.mediaFilesV2.get({ linkedAccountId, externalId })),
      externalId,
      linkedAccountId,
      jId,
      fileMetadataDate,
      createdAt,
      fileName: `external-${externalId}${ext}`,
      mimeType,
      ext,
      position,
      alias: alias ?? null,
      uploaded: 1,
    })
  }
}

/** A tag that the server has not named yet is none that the server can have dropped. */
async function deleteDroppedTags(db: JournalDatabase, before: number[], after: number[]) {
  const dropped = await db.tagWordsV2.bulkGet(diffLists(before, after).remove)
  const named = dropped.flatMap((tag) => (tag?.externalId ? [tag.id] : []))
  await deleteUnusedTags(db, 'V2', named)
}

/** The rows of entries without their ids, and of their tags. A few waits do, however many. */
async function rowsOf(
  db: JournalDatabase,
  linkedAccountId: string,
  entries: readonly ServerEntry[],
  idKey: IdKey,
) {
  const tagsOf = (entry: ServerEntry) => withExternalIds(entry.tags, idKey)
  const titles = new Map(
    entries.flatMap(tagsOf).map((tag) => [tag.externalId, boundedLine(tag.name)]),
  )
  const tagIds = new Map(
    await Promise.all(
      [...titles].map(async ([externalId, title]) => {
        const key = { linkedAccountId, externalId }
        const id = (await db.tagWordsV2.get(key))?.id
        return [externalId, id ?? (await db.tagWordsV2.add({ ...key, title }))] as const
      }),
    ),
  )
  return entries.map((entry) => ({
    ...fieldsOf(entry),
    linkedAccountId,
    externalId: entry[idKey] ?? '',
    tagWordIds: [...new Set(tagsOf(entry).flatMap((tag) => tagIds.get(tag.externalId) ?? []))],
  }))
}

async function addEntries(
  db: JournalDatabase,
  linkedAccountId: string,
  entries: readonly ServerEntry[],
  idKey: IdKey,
): Promise<void> {
  const rows = await rowsOf(db, linkedAccountId, entries, idKey)
  const ids = await db.entriesV2.bulkAdd(rows, { allKeys: true })
  await Promise.all(
    ids.map((id, at) =>
      takeOverFiles(db, linkedAccountId, id, withExternalIds(entries[at]?.files, idKey)),
    ),
  )
}

async function updateEntry(
  db: JournalDatabase,
  stored: EntryV2,
  server: ServerEntry,
  idKey: IdKey,
): Promise<void> {
  const { dateOfJournal } = isEntryDate(server.dateOfJournal) ? server : stored
  const dated = { ...server, dateOfJournal }
  const [fields] = await rowsOf(db, stored.linkedAccountId, [dated], idKey)
  const updated = { ...stored, ...IN_STEP, ...fields }
  await db.entriesV2.put(updated)
  await deleteDroppedTags(db, stored.tagWordIds, updated.tagWordIds)
}

function upsertBy(idKey: IdKey) {
  return async (
    db: JournalDatabase,
    linkedAccountId: string,
    existing: EntryV2 | null | undefined,
    server: ServerEntry,
  ): Promise<boolean | null> => {
    if (!server[idKey]) return null
    return db.transaction('rw', db.entriesV2, db.tagWordsV2, db.mediaFilesV2, async () => {
      const stored = existing && (await db.entriesV2.get({ linkedAccountId, id: existing.id }))
      if (existing && !stored) return false
      if (stored) await updateEntry(db, stored, server, idKey)
      else await addEntries(db, linkedAccountId, [server], idKey)
      return true
    })
  }
}

/**
 * Takes a server's entry over: into the `existing` row, whose media stay as they are, or into a
 * new row with its files. Answers whether a row was written, or null for an entry without an id.
 */
export const upsertEntryV2FromSync = upsertBy('id')
export const upsertEntryV2FromSelfHosted = upsertBy('_id')

/** Takes over entries that have no row yet. */
export function addEntriesV2FromSync(
  db: JournalDatabase,
  linkedAccountId: string,
  entries: (ServerEntry & { id: string })[],
): Promise<void> {
  return db.transaction('rw', db.entriesV2, db.tagWordsV2, db.mediaFilesV2, () =>
    addEntries(db, linkedAccountId, entries, 'id'),
  )
}
