import type { LinkedAccount } from '@shared/journal/records'
import { setSyncDriveEncryption, validateDriveKeys } from '@window/accounts/clients/syncDrives'
import { changeDrivePassphrase, createDriveKeys } from '@window/accounts/keys/driveKeys'
import { readPassphrase } from '@window/accounts/keys/storedPassphrase'
import { withoutSync } from '@window/accounts/syncRunning'
import { db } from '@window/services/database'
import { http } from '@window/services/remote/http'

interface Passphrases {
  next: string
  /** Needed only while the drive is locked. */
  old: string
}

/** An encrypted drive keeps its key pair: only the private key's wrapping changes. */
async function keysFor(drive: LinkedAccount, { next, old }: Passphrases) {
  const { publicKey, encryptedPrivateKey } = drive
  const current = (await readPassphrase(drive)) ?? old
  const keys = encryptedPrivateKey
    ? await changeDrivePassphrase(current, next, publicKey, encryptedPrivateKey)
    : await createDriveKeys(next)
  const validated = keys && (await validateDriveKeys(http, keys, next))
  if (!validated) throw new Error('The keys could not be made')
  return validated
}

/** Encrypts the drive under a new passphrase or, given none, turns its encryption off. */
export async function changeEncryption(drive: LinkedAccount, passphrases: Passphrases | null) {
  const keys = passphrases && (await keysFor(drive, passphrases))
  // A run goes on with the keys of its start, and would send what is to be encrypted in the clear.
  await withoutSync(async () => {
    await setSyncDriveEncryption(http, drive.id, !!keys, keys)
    // The next start may be offline, and while entries wait here it believes no service that names
    // other keys. A passphrase left behind would count as that of the new ones.
    const { publicKey = '', encryptedPrivateKey = '' } = keys ?? {}
    await db.linkedAccounts.update(drive.id, { publicKey, encryptedPrivateKey, passphrase: null })
  })
}
