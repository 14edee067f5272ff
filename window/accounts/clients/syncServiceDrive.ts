/*
 * Gives `driveClient` the sync service's way of calling, reading changes and uploading files.
 * Calls and changes go through `post`, which adds the drive's id and retries; files go straight to
 * cloud storage by way of `access.storage`, without those retries. The place in a change list
 * lives in the page token alone, so nothing is remembered here between requests.
 */
import { z } from '@shared/zodWithoutEval'
import type { HttpClient } from '@window/services/remote/http'
import { driveClient, type DriveClient } from './driveClient'
import { fileUploadPath, SYNC_PATHS } from './paths'
import { changedItems } from './records'
import { callSync, withRetry, type Pacing } from './requests'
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

const status = z.literal('ok')

export interface SyncServiceAccess extends Pacing {
  /** A client that carries a current identity token; asked for before every request. */
  client(): Promise<HttpClient>
  /**
   * Without it the drive can still be read and called, but `uploadFile` throws.
   */
  storage?: { uid: string; upload: StorageUploader }
}

export function syncServiceDrive(syncDriveId: string, access: SyncServiceAccess): DriveClient {
  function post<Reply>(path: string, reply: z.ZodType<Reply>, body?: object) {
    // The client is fetched inside the retried function, so a repeated attempt carries a fresh
    // token, not the one that may have just been refused.
    return withRetry(async () => {
      const client = await access.client()
      return callSync(client, path, reply, { syncDriveId, ...body }, access.signal)
    }, access)
  }

  return driveClient({
    async call(name, data, body) {
      return (await post(SYNC_PATHS[name], z.object({ status, data }), body)).data
    },

    async changes<List extends keyof Changes>(list: List, pageToken: string) {
      // "" starts from the beginning; any other token must be one that this method made, since
      // `JSON.parse` throws on other text.
      const position = pageToken ? JSON.parse(pageToken) : { timestamp: 0, lastId: '' }
      const data: z.ZodType<Changes[List][]> = changedItems[list]
      const page = z.object({
        status,
        data,
        timestamp: z.union([z.number(), z.string()]),
        lastId: z.string().nullish(),
      })
      const { data: items, timestamp, lastId } = await post(SYNC_PATHS[list], page, position)
      // A reply with timestamp 50 and `lastId` "c" gives `{"timestamp":50,"lastId":"c"}` and
      // `hasMore` true. Without a `lastId` the timestamp is kept, so a later run goes on from
      // there.
      const next = JSON.stringify({ timestamp, lastId: lastId ?? '' })
      return { items, pageToken: next, hasMore: Boolean(lastId) }
    },

    async uploadFile(entryId, bytes, fields) {
      if (!access.storage) throw new Error('Cloud storage is not available')
      const path = fileUploadPath(access.storage.uid, syncDriveId, entryId, fields.alias)
      // `iv` is present when the bytes are encrypted, and those no longer have the format that
      // `mimeType` names. The real type still travels in the metadata.
      const contentType = fields.iv ? 'application/octet-stream' : fields.mimeType
      await access.storage.upload(path, bytes, { contentType, customMetadata: fields })
    },
  })
}
