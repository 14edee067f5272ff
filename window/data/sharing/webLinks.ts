// The public pages on which the sync service shows chosen entries of a drive.
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import { postToSync } from '@window/accounts/clients/requests'
import { http } from '@window/services/http'
import type { Page } from '../controls/usePagedList'

export interface WebLink {
  id: string
  title: string
  description: string
  url?: string
  hasPassphrase: boolean
}

/**
 * Asks for one page. The given `lastId` goes to the service, and the page carries the one that the
 * reply names.
 */
export async function listWebLinks(syncDriveId: string, lastId: string): Promise<Page<WebLink>> {
  const body = { syncDriveId, lastId }
  const reply = await postToSync<WebLink[], { lastId: string }>(http, SYNC_PATHS.listWebLinks, body)
  // A reply without data counts as an empty page, and one without `lastId` gives an empty string
  // rather than undefined.
  return { items: reply.data ?? [], lastId: reply.lastId ?? '' }
}

export function deleteWebLink(syncDriveId: string, webLinkId: string) {
  return postToSync(http, SYNC_PATHS.deleteWebLink, { syncDriveId, webLinkId })
}
