import { config } from '@window/services/config'
import { connectStorageEmulator, getStorage } from 'firebase/storage'
import { app, hostAndPort } from './app'

/** @public Reached through the lazily imported module as a whole. */
export { deleteObject, ref, uploadBytes, uploadBytesResumable } from 'firebase/storage'

/** The SDK would go on retrying for ten minutes. A request under way is not cut short by this. */
const RETRY_TIME_MS = 3000

export function openBucket(name: string) {
  const storage = getStorage(app, `gs://${name}`)
  storage.maxUploadRetryTime = RETRY_TIME_MS
  storage.maxOperationRetryTime = RETRY_TIME_MS
  const { storageUrl } = config.firebaseEmulators
  if (storageUrl) connectStorageEmulator(storage, ...hostAndPort(storageUrl))
  return storage
}
