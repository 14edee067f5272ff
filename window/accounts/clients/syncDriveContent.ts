// The sync service's calls on single entries, files and tags, for the screens that show them.
import { z } from '@shared/zodWithoutEval'
import type { HttpClient } from '@window/services/remote/http'
import { confirmed, line, listOf, number, optional } from '@window/services/remote/replySchemas'
import { replyWith, text } from '@window/services/remote/replySchemas'
import { SYNC_PATHS } from './paths'
import { remoteEntry, remoteFile } from './records'
import { callSync, logFailure } from './requests'
import type { RemoteTag, VariantSize } from './wire'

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
  // Without `fields` the request asks for `*`. A failure goes to `logFailure`, and what that
  // returns takes the place of the reply.
  const body = { syncDriveId, entryId, fields }
  const reply = replyWith({ data: remoteEntry })
  return callSync(client, SYNC_PATHS.getEntry, reply, body).catch(logFailure)
}

export function getSyncDriveFile(
  client: HttpClient,
  syncDriveId: string,
  fileId: string,
  variants: VariantSize[],
  fields: string[] = [],
) {
  // The set drops a variant that `fields` names already: `['id', 'variants.small']` with the
  // variant `small` stays at two names.
  const wanted = new Set([...fields, ...variants.map((name) => `variants.${name}`)])
  // Spread into an array because a `Set` turns into `{}` in JSON.
  const body = { syncDriveId, fileId, fields: [...wanted] }
  const reply = replyWith({ data: remoteFile })
  return callSync(client, SYNC_PATHS.getFile, reply, body).catch(logFailure)
}

/**
 * Reads one page, from the start when `lastId` is "". Unlike the two getters above, it does not
 * catch a failure, so the caller has to.
 */
export async function listSyncDriveTags(
  client: HttpClient,
  syncDriveId: string,
  fields: string[],
  lastId = '',
): Promise<{ lastId: string; tags: DriveTag[] }> {
  // A tag whose count is missing or malformed is listed with 0; one without an id or a name does
  // not fit the schema.
  const tag = z.object({ id: text, name: line, entriesCount: number.catch(0) })
  const page = replyWith({ data: listOf(tag), lastId: optional(text) })
  const body = { syncDriveId, fields, lastId }
  const reply = await callSync(client, SYNC_PATHS.listTags, page, body)
  // "" stands for a reply without a `lastId`. Passing it back would begin the list again, so a
  // caller that pages must stop there.
  return { lastId: reply.lastId ?? '', tags: reply.data }
}

export async function renameSyncDriveTag(
  client: HttpClient,
  syncDriveId: string,
  tagId: string,
  name: string,
): Promise<void> {
  // There is no result to look at: the promise resolves once the reply fits `confirmed`, and a
  // failure rejects.
  await callSync(client, SYNC_PATHS.renameTag, confirmed, { syncDriveId, tagId, name })
}

export async function deleteSyncDriveTag(client: HttpClient, syncDriveId: string, tagId: string) {
  await callSync(client, SYNC_PATHS.deleteTag, confirmed, { syncDriveId, tagId })
}
