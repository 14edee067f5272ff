import { config } from '@window/services/config'
import type { FirebaseStorage, UploadMetadata } from 'firebase/storage'
import { signedInUser } from './identityService'

function bucket(name: string) {
  let storage: FirebaseStorage | undefined

  async function locate(path: string) {
    signedInUser()
    const sdk = await import('../firebase/storage')
    storage ??= sdk.openBucket(name)
    return { sdk, object: sdk.ref(storage, path) }
  }

  return {
    async upload(path: string, data: Blob | ArrayBuffer | Uint8Array, metadata: UploadMetadata) {
      const { sdk, object } = await locate(path)
      await sdk.uploadBytes(object, data, metadata)
    },

    /** Rejects with the `code` "storage/object-not-found" when there is no such object. */
    async delete(path: string) {
      const { sdk, object } = await locate(path)
      await sdk.deleteObject(object)
    },
  }
}

/** The media of entries, and profile photos. */
export const mediaStorage = bucket(config.firebase.storageBucket)

/** What the user hands to the companion. */
export const userUploadStorage = bucket(config.firebase.uploadsBucket)
