import type { JournalDatabase } from '@shared/journal/database'
import { SyncState } from '@shared/journal/enums'
import type { EntryV2 } from '@shared/journal/records'
import { upsertEntryV2FromSync } from '@shared/journal/v2/serverEntries'
import type { DriveClient } from '../clients/driveClient'
import type { DriveCipher } from '../keys/driveCipher'
import { fetchWholeEntry } from '../sync/entryCipher'

/** How to reach the journal's server; asked for only when the text has to be fetched. */
type Connect = () => Promise<{ client: DriveClient; cipher: DriveCipher | null }>

/**
 * The entry with its text, which is fetched and stored first when only the preview has been
 * synced. Nothing when there is no such entry; rejects when the text cannot be had.
 */
export async function completeEntry(
  db: JournalDatabase,
  linkedAccountId: string,
  id: number,
  connect: Connect,
): Promise<EntryV2 | undefined> {
  const read = () => db.entriesV2.get({ linkedAccountId, id })
  const entry = await read()
  if (entry?.synced !== SyncState.PARTIALLY_SYNCED) return entry

  const { client, cipher } = await connect()
  const full = await fetchWholeEntry(client, cipher, entry.externalId ?? '')

  const stored = await db.transaction(
    'rw',
    db.entriesV2,
    db.tagWordsV2,
    db.mediaFilesV2,
    async () => {
      // A save or a sync may have come first, and what they wrote is newer.
      const current = await read()
      if (current?.synced === SyncState.PARTIALLY_SYNCED && current.version === entry.version) {
        await upsertEntryV2FromSync(db, linkedAccountId, current, full)
      }
      return read()
    },
  )
  const wasOvertaken = stored?.synced === SyncState.PARTIALLY_SYNCED
  return wasOvertaken ? completeEntry(db, linkedAccountId, id, connect) : stored
}
