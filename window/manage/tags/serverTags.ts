/*
 * Puts one interface over the tag calls of two kinds of server, so that its user need not tell
 * them apart. `serverTagsOf` chooses by the journal's `src`, and from then on each call goes to
 * the server, with no tags kept here. To read on, pass the `lastId` of one page to the next
 * `list`.
 */
import type { LinkedAccount } from '@shared/journal/records'
import { fetchSelfHostedDrive } from '@window/accounts/clients/clouds'
import { syncDriveIdOf } from '@window/accounts/clients/paths'
import * as selfHosted from '@window/accounts/clients/selfHosted'
import * as syncService from '@window/accounts/clients/syncDriveContent'
import { http } from '@window/services/remote/http'
import type { Page } from '../pagedList/usePagedList'

const ALL_FIELDS = ['*']

/** The tags of a journal as its server keeps them. Every call rejects when it fails. */
export interface ServerTags {
  list(lastId: string): Promise<Page<syncService.DriveTag>>
  rename(tagId: string, name: string): Promise<void>
  remove(tagId: string): Promise<void>
}

function syncDriveTags(driveId: string): ServerTags {
  return {
    async list(cursor) {
      const { tags, lastId } = await syncService.listSyncDriveTags(
        http,
        driveId,
        ALL_FIELDS,
        cursor,
      )
      return { items: tags, lastId }
    },
    rename: (tagId, name) => syncService.renameSyncDriveTag(http, driveId, tagId, name),
    remove: (tagId) => syncService.deleteSyncDriveTag(http, driveId, tagId),
  }
}

function selfHostedTags(linkedAccountId: string): ServerTags {
  // Fetched for each call instead of once, so the object can be returned without waiting, and a
  // failed fetch rejects the call that needed it.
  const drive = () => fetchSelfHostedDrive(http, linkedAccountId)
  return {
    async list(cursor) {
      const page = await selfHosted.listSelfHostedTags(
        await drive(),
        ALL_FIELDS,
        cursor || undefined,
      )
      return {
        items: page.tags.map(({ _id, ...tag }) => ({ ...tag, id: _id })),
        lastId: page.lastId,
      }
    },
    rename: async (tagId, name) => selfHosted.renameSelfHostedTag(await drive(), tagId, name),
    remove: async (tagId) => selfHosted.deleteSelfHostedTag(await drive(), tagId),
  }
}

/**
 * Whatever is not "self" is taken for a sync drive, without a check. The journal menu offers tags
 * for "sync" and "self" alone.
 */
export function serverTagsOf({ src, linkedAccountId }: LinkedAccount): ServerTags {
  return src === 'self'
    ? selfHostedTags(linkedAccountId)
    : syncDriveTags(syncDriveIdOf(linkedAccountId))
}
