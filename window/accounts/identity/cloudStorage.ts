import { config } from '@window/services/config'
import type { FirebaseStorage, UploadMetadata } from 'firebase/storage'
import { signedInUser } from './identityService'

/**
 * What is longer goes in pieces of at most 16 MB. The host is told of each request with its whole body, so a
 * film in one piece would take gigabytes of memory.
 */
const LARGEST_REQUEST = 16 * 1024 * 1024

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
      const size = data instanceof Blob ? data.size : data.byteLength
      const upload = size > LARGEST_REQUEST ? sdk.uploadBytesResumable : sdk.uploadBytes
      await upload(object, data, metadata)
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
