/*
 * Turns a run into the connection that the sync of a drive works with: its client, its cipher and
 * the bytes of media it still takes. The client comes first, because the drive's profile is read
 * through it, and the public key in that profile is compared with the one saved for the account.
 * When the two differ, the new state is adopted only if the pulled deletions leave no entry here;
 * otherwise connecting fails.
 */
import type { LinkedAccount } from '@shared/journal/records'
import { fetchSelfHostedDrive } from '../../clients/clouds'
import type { DriveClient } from '../../clients/driveClient'
import { syncDriveIdOf } from '../../clients/paths'
import { withRetry } from '../../clients/requests'
import { selfHostedDrive } from '../../clients/selfHosted'
import { syncServiceDrive } from '../../clients/syncServiceDrive'
import type { SyncDriveProfile } from '../../clients/wire'
import { DriveCipher, type DriveKeys } from '../../keys/driveCipher'
import type { JournalRun } from '../journalRun'
import { StatusCode, SyncFailure } from '../statusCodes'
import type { Connection } from './connection'
import { pullDeletions } from './deletions'

async function clientOf(run: JournalRun): Promise<DriveClient> {
  const { linkedAccountId, pacing, environment } = run
  const client = () => run.signedInClient()
  if (run.kind === 'self') {
    const fetchRecord = async () =>
      fetchSelfHostedDrive(await client(), linkedAccountId, run.signal)
    return selfHostedDrive(await withRetry(fetchRecord, pacing), pacing)
  }
  const uid = await environment.uid()
  if (!uid) throw new SyncFailure(StatusCode.SIGNED_OUT, 'Nobody is signed in')
  const storage = { uid, upload: environment.upload }
  return syncServiceDrive(syncDriveIdOf(linkedAccountId), { ...pacing, client, storage })
}

async function cipherOf(
  { environment }: JournalRun,
  { passphrase: stored, ...keys }: Pick<LinkedAccount, keyof DriveKeys | 'passphrase'>,
) {
  // No public key means a drive without encryption. Past this point a missing passphrase and one
  // that does not open the keys both end as LOCKED.
  if (!keys.publicKey) return null
  const passphrase = stored && (await environment.passphrase(stored))
  const cipher = passphrase && (await DriveCipher.open(keys, passphrase).catch(() => null))
  if (!cipher) throw new SyncFailure(StatusCode.LOCKED, 'The drive is locked')
  return cipher
}

/**
 * The owner can change a drive's keys, or give them up, only while it is empty. So once its
 * deletions have left nothing here the new state is taken over, and before that nothing is sent.
 */
async function adoptKeys(run: JournalRun, client: DriveClient, profile: SyncDriveProfile) {
  const { db, account, linkedAccountId } = run
  // Encryption that was turned on elsewhere is known to the server before it is known here.
  if (account.publicKey) {
    await pullDeletions({ run, client, cipher: null, freeSpace: 0 })
    const { publicKey = '', encryptedPrivateKey = '' } = profile.encryption ?? {}
    // The saved passphrase is dropped with the old keys. If the new state has a public key,
    // cipherOf then ends as LOCKED; if it has none, the cipher is null.
    const keys = { publicKey, encryptedPrivateKey, passphrase: null }
    // Count and write share a transaction, so no entry can be saved between them.
    const isEmpty = await run.transaction(async () => {
      if ((await db.entriesV2.where({ linkedAccountId }).count()) > 0) return false
      await run.saveState(keys)
      return true
    })
    if (isEmpty) return keys
  }
  throw new SyncFailure(StatusCode.KEYS_CHANGED, 'The keys of the drive have changed')
}

export async function connect(run: JournalRun): Promise<Connection> {
  const client = await clientOf(run)
  const profile = await client.profile()
  // A limit of 0 or none counts as unlimited. With a limit of 1000 and 400 stored, 600 is left.
  const freeSpace = (profile.filesStorageSizeLimit || Infinity) - (profile.filesStorageSize ?? 0)
  const isKnown = (profile.encryption?.publicKey ?? '') === run.account.publicKey
  // Adopted keys are passed on directly, since run.account still holds the old ones.
  const keys = isKnown ? run.account : await adoptKeys(run, client, profile)
  return { run, client, cipher: await cipherOf(run, keys), freeSpace }
}
