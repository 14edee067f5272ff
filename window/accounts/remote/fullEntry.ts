/*
 * Binds entry completion to the window's own database and to a connection that is opened only when
 * an entry's text is still missing.
 */
import type { EntryV2 } from '@shared/journal/records'
import { db } from '@window/services/database'
import { DriveCipher } from '../keys/driveCipher'
import { completeEntry } from './completeEntry'
import { openRemoteDrive } from './remoteDrive'

/** `completeEntry` for the window's database and its own connection. */
export function fetchEntryInFull(
  linkedAccountId: string,
  id: number,
): Promise<EntryV2 | undefined> {
  return completeEntry(db, linkedAccountId, id, async () => {
    const { account, client, passphrase } = await openRemoteDrive(linkedAccountId)
    // Null stands for an unencrypted drive; a locked one has already rejected in
    // `openRemoteDrive`.
    return { client, cipher: passphrase ? await DriveCipher.open(account, passphrase) : null }
  })
}
