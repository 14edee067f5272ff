import { http } from '@window/services/remote/http'
import { createSyncDrive, validateDriveKeys } from '../clients/syncDrives'
import { storeClouds } from '../journals/reconcile'
import { createDriveKeys } from '../keys/driveKeys'
import { storePassphrase } from '../keys/storedPassphrase'

/** Leaves the new drive unlocked on this computer. */
export async function createEncryptedDrive(name: string, passphrase: string) {
  const keys = await createDriveKeys(passphrase)
  const validated = keys && (await validateDriveKeys(http, keys, passphrase))
  if (!validated) throw new Error('The keys did not pass their test')
  const cloud = await createSyncDrive(http, name, validated)
  if (!cloud) return undefined
  await storeClouds([cloud])
  // The drive exists by now; without a stored passphrase it only asks for it once more.
  await storePassphrase(cloud.id, passphrase).catch(console.error)
  return cloud
}
