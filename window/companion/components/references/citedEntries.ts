/*
 * Finds the journal entries that a reply cites, first in the local database and then at the
 * service. A fetched entry takes one of two ways: for display only, it becomes a record in memory
 * with its pictures beside it; otherwise it is stored like a synced entry and read back as a row.
 * Storing checks again for a row, a deletion or an entry with the same alias, because the local
 * data may have changed during the request.
 */
import { SyncState } from '@shared/journal/enums'
import type { EntryV2 } from '@shared/journal/records'
import { upsertEntryV2FromSync } from '@shared/journal/v2/serverEntries'
import { syncDriveIdOf } from '@window/accounts/clients/paths'
import { getSyncDriveEntry } from '@window/accounts/clients/syncDriveContent'
import type { RemoteEntry, RemoteFile } from '@window/accounts/clients/wire'
import { signedInClient } from '@window/accounts/remote/remoteDrive'
import { isTrashed } from '@window/accounts/sync/secondGeneration/localState'
import type { ShownMediaFileV2 } from '@window/journal/tiles/mediaSources'
import { db } from '@window/services/database'
import type { DisplayEntryV2 } from '@window/views/list/displayEntry'

/**
 * Requested in place of '*' when an entry is only displayed, so the full text is not asked for.
 */
const DISPLAY_FIELDS = [
  'id',
  'dateOfJournal',
  'timezone',
  'previewText',
  'type',
  'address',
  'activity',
  'favourite',
  'location',
  'music',
  'sentiment',
  'weather',
  'files.id',
  'files.mimeType',
  'files.ext',
  'files.fileMetadataDate',
  'files.variants.small',
]

export interface CitedEntry {
  entry: EntryV2 | DisplayEntryV2
  /**
   * Filled only for display records; an entry that comes from the database is returned without it.
   */
  fallbackMediaFiles?: ShownMediaFileV2[]
}

/**
 * There is no local row behind such a file, so the server's id serves as both ids.
 */
export function displayFile(linkedAccountId: string, file: RemoteFile): ShownMediaFileV2 {
  return {
    id: file.id,
    externalId: file.id,
    linkedAccountId,
    mimeType: file.mimeType || 'application/octet-stream',
    ext: file.ext ?? '',
    displayUrl: file.variants?.small?.path ?? '',
  }
}

function displayRecord(linkedAccountId: string, remote: RemoteEntry): CitedEntry {
  // Files without an id or an image type are dropped. Without a file list this stays undefined,
  // not empty.
  const pictures = remote.files?.filter((file) => file.id && file.mimeType?.startsWith('image/'))
  return {
    fallbackMediaFiles: pictures?.map((file) => displayFile(linkedAccountId, file)),
    entry: {
      id: remote.id,
      externalId: remote.id,
      remoteDisplayOnly: true,
      linkedAccountId,
      dateOfJournal: remote.dateOfJournal,
      timezone: remote.timezone ?? '',
      previewText: remote.previewText ?? '',
      type: remote.type ?? '',
      address: remote.address ?? '',
      synced: SyncState.PARTIALLY_SYNCED,
      activity: remote.activity ?? 0,
      sentiment: remote.sentiment ?? 0,
      favourite: Boolean(remote.favourite),
      lat: remote.location?.lat ?? null,
      lng: remote.location?.lng ?? null,
      musicArtist: remote.music?.artist ?? null,
      musicTitle: remote.music?.title ?? null,
      weatherDegreeC: remote.weather?.degreeC ?? null,
      weatherIcon: remote.weather?.icon ?? null,
    },
  }
}

/** Deleted here, or uploaded without an answer: storing it would bring it back, or double it. */
async function awaitsSync(linkedAccountId: string, remote: RemoteEntry): Promise<boolean> {
  if (await isTrashed({ db, linkedAccountId }, 'entry', remote)) return true
  if (!remote.alias) return false
  // The alias is looked up across all accounts, so the account is compared afterwards; the same
  // alias in another account does not block storing.
  const namesakes = await db.entriesV2.where({ alias: remote.alias }).toArray()
  return namesakes.some((entry) => entry.linkedAccountId === linkedAccountId)
}

/** A row that a sync brought meanwhile stays as it is: it may have been edited since. */
function storeEntry(linkedAccountId: string, remote: RemoteEntry) {
  // Used before and after the write, so the caller gets the row as the database holds it, whoever
  // wrote it.
  const read = () => db.entriesV2.get({ linkedAccountId, externalId: remote.id })
  return db.transaction(
    'rw',
    db.entriesV2,
    db.tagWordsV2,
    db.mediaFilesV2,
    db.trashesV2,
    async () => {
      // Both checks share a transaction with the write, so no other write to these tables can slip
      // in between. When the same id is cited twice, the second load finds the first one's row
      // here.
      const isNew = !(await read()) && !(await awaitsSync(linkedAccountId, remote))
      if (isNew) await upsertEntryV2FromSync(db, linkedAccountId, null, remote)
      // Undefined when the entry was held back, for example because it is in the trash; it is then
      // not cited at all.
      return read()
    },
  )
}

async function loadCitedEntry(
  linkedAccountId: string,
  externalId: string,
  remoteDisplayOnly: boolean,
): Promise<CitedEntry | undefined> {
  const local = await db.entriesV2.get({ linkedAccountId, externalId })
  // A local row wins even when only a display record was asked for, and saves the request.
  if (local) return { entry: local }
  const fields = remoteDisplayOnly ? DISPLAY_FIELDS : ['*']
  const reply = await getSyncDriveEntry(
    await signedInClient(),
    syncDriveIdOf(linkedAccountId),
    externalId,
    fields,
  )
  const remote = reply?.data
  // Cipher text must never be shown or stored as an entry's text.
  if (!remote?.id || remote.encrypted) return undefined
  if (remoteDisplayOnly) return displayRecord(linkedAccountId, remote)
  const entry = await storeEntry(linkedAccountId, remote)
  return entry && { entry }
}

/** By server id, from this computer or else from the service. Those that fail are left out. */
export async function loadCitedEntries(
  linkedAccountId: string,
  entryIds: string[],
  remoteDisplayOnly: boolean,
): Promise<Map<string, CitedEntry>> {
  const found = new Map<string, CitedEntry>()
  // All loads start at once, so the map is filled in the order they finish, not that of entryIds.
  // Callers should look entries up by id.
  const loads = entryIds.map(async (id) => {
    try {
      const cited = await loadCitedEntry(linkedAccountId, id, remoteDisplayOnly)
      // An entry that is missing, encrypted or held back leaves no key, just like a failed one.
      if (cited) found.set(id, cited)
    } catch (error) {
      // Caught for each id, since one rejection would make Promise.all reject and lose the other
      // entries.
      console.error('Unable to load referenced entries', error)
    }
  })
  await Promise.all(loads)
  return found
}
