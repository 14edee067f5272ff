import type { HttpClient } from '@window/services/http'
import { driveClient, type DriveClient } from './driveClient'
import { fileUploadPath, SYNC_PATHS } from './paths'
import { expectOk, postToSync, withRetry, type Pacing } from './requests'
import type { Changes } from './wire'

export interface UploadMetadata {
  contentType: string
  customMetadata?: Record<string, string>
}

/** Uploads to the media bucket of cloud storage. */
export type StorageUploader = (
  path: string,
  data: ArrayBuffer,
  metadata: UploadMetadata,
) => Promise<unknown>

export interface SyncServiceAccess extends Pacing {
  /** A client that carries a current identity token; asked for before every request. */
  client(): Promise<HttpClient>
  storage?: { uid: string; upload: StorageUploader }
}

export function syncServiceDrive(syncDriveId: string, access: SyncServiceAccess): DriveClient {
  function post<Data, Extra = object>(path: string, body?: object) {
    return withRetry(async () => {
      const client = await access.client()
      const request = { syncDriveId, ...body }
      return expectOk(await postToSync<Data, Extra>(client, path, request, access.signal))
    }, access)
  }

  return driveClient({
    call: async <Data>(name: keyof typeof SYNC_PATHS, body?: object) =>
      (await post(SYNC_PATHS[name], body)).data as Data,

    async changes<List extends keyof Changes>(list: List, pageToken: string) {
      const position = pageToken ? JSON.parse(pageToken) : { timestamp: 0, lastId: '' }
      type Position = { timestamp: number; lastId: string }
      const reply = await post<Changes[List][], Position>(SYNC_PATHS[list], position)
      const { data: items, timestamp, lastId = '' } = reply
      if (!items || timestamp === undefined) throw new Error('The change list is incomplete')
      return { items, pageToken: JSON.stringify({ timestamp, lastId }), hasMore: Boolean(lastId) }
    },

    async uploadFile(entryId, bytes, fields) {
      if (!access.storage) throw new Error('Cloud storage is not available')
      const path = fileUploadPath(access.storage.uid, syncDriveId, entryId, fields.alias)
      const contentType = fields.iv ? 'application/octet-stream' : fields.mimeType
      await access.storage.upload(path, bytes, { contentType, customMetadata: fields })
    },
  })
}
