// The sync service's calls on single entries, files and tags, for the screens that show them.
import type { HttpClient } from '@window/services/http'
import { SYNC_PATHS } from './paths'
import { logFailure, postToSync } from './requests'
import type { RemoteEntry, RemoteFile, RemoteTag, VariantSize } from './wire'

export interface DriveTag extends RemoteTag {
  entriesCount: number
}

/** The texts of an encrypted drive's entry come as they are stored, encrypted. */
export function getSyncDriveEntry(
  client: HttpClient,
  syncDriveId: string,
  entryId: string,
  fields = ['*'],
) {
  const body = { syncDriveId, entryId, fields }
  return postToSync<RemoteEntry>(client, SYNC_PATHS.getEntry, body).catch(logFailure)
}

export function getSyncDriveFile(
  client: HttpClient,
  syncDriveId: string,
  fileId: string,
  variants: VariantSize[],
  fields: string[] = [],
) {
  const wanted = new Set([...fields, ...variants.map((name) => `variants.${name}`)])
  const body = { syncDriveId, fileId, fields: [...wanted] }
  return postToSync<RemoteFile>(client, SYNC_PATHS.getFile, body).catch(logFailure)
}

export async function listSyncDriveTags(
  client: HttpClient,
  syncDriveId: string,
  fields: string[],
  lastId = '',
): Promise<{ lastId: string; tags: DriveTag[] }> {
  const reply = await postToSync<DriveTag[], { lastId: string }>(client, SYNC_PATHS.listTags, {
    syncDriveId,
    fields,
    lastId,
  })
  return { lastId: reply.lastId ?? '', tags: reply.data ?? [] }
}

export async function renameSyncDriveTag(
  client: HttpClient,
  syncDriveId: string,
  tagId: string,
  name: string,
): Promise<void> {
  await postToSync(client, SYNC_PATHS.renameTag, { syncDriveId, tagId, name })
}

export async function deleteSyncDriveTag(client: HttpClient, syncDriveId: string, tagId: string) {
  await postToSync(client, SYNC_PATHS.deleteTag, { syncDriveId, tagId })
}
