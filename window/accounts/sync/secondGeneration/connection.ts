import { fetchSelfHostedDrive } from '../../clients/clouds'
import type { DriveClient } from '../../clients/driveClient'
import { syncDriveIdOf } from '../../clients/paths'
import { withRetry } from '../../clients/requests'
import { selfHostedDrive } from '../../clients/selfHosted'
import { syncServiceDrive } from '../../clients/syncServiceDrive'
import type { SyncDriveProfile } from '../../clients/wire'
import { DriveCipher } from '../../keys/driveCipher'
import type { JournalRun } from '../journalRun'
import { StatusCode, SyncFailure } from '../statusCodes'

export interface Connection {
  run: JournalRun
  client: DriveClient
  /** Null for a drive that is not encrypted. */
  cipher: DriveCipher | null
  /** Bytes of media that the drive still takes. */
  freeSpace: number
}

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

async function cipherOf({ account, environment }: JournalRun, profile: SyncDriveProfile) {
  // Encryption that was turned on elsewhere is known to the server before it is known here.
  if ((profile.encryption?.publicKey ?? '') !== account.publicKey) {
    throw new SyncFailure(StatusCode.KEYS_CHANGED, 'The keys of the drive have changed')
  }
  if (!account.publicKey) return null
  const passphrase = account.passphrase && (await environment.passphrase(account.passphrase))
  const cipher = passphrase && (await DriveCipher.open(account, passphrase).catch(() => null))
  if (!cipher) throw new SyncFailure(StatusCode.LOCKED, 'The drive is locked')
  return cipher
}

export async function connect(run: JournalRun): Promise<Connection> {
  const client = await clientOf(run)
  const profile = await client.profile()
  const freeSpace = (profile.filesStorageSizeLimit || Infinity) - (profile.filesStorageSize ?? 0)
  return { run, client, cipher: await cipherOf(run, profile), freeSpace }
}
