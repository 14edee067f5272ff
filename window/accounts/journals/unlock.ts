import type { LinkedAccount } from '@shared/journal/records'
import { verifyDrivePassphrase } from '../keys/driveKeys'
import { storePassphrase } from '../keys/storedPassphrase'

export function isLocked({ publicKey, passphrase }: LinkedAccount): boolean {
  return Boolean(publicKey) && !passphrase
}

/** Setting a passphrase trims it, so what is typed in the same way again must open the drive. */
export async function unlockDrive(account: LinkedAccount, typed: string): Promise<boolean> {
  for (const passphrase of new Set([typed, typed.trim()])) {
    if (await verifyDrivePassphrase(account.publicKey, account.encryptedPrivateKey, passphrase)) {
      await storePassphrase(account.id, passphrase)
      return true
    }
  }
  return false
}
