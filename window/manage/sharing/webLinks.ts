// The public pages on which the sync service shows chosen entries of a drive.
import { z } from '@shared/zodWithoutEval'
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import { callSync } from '@window/accounts/clients/requests'
import { http } from '@window/services/remote/http'
import {
  flag,
  line,
  listOf,
  notRefused,
  optional,
  passage,
  replyWith,
  text,
} from '@window/services/remote/replySchemas'
import type { Page } from '../pagedList/usePagedList'

export interface WebLink {
  id: string
  title: string
  description: string
  url?: string
  hasPassphrase: boolean
}

/**
 * A title, description or passphrase flag that does not fit falls back to an empty text or false,
 * so that it does not cost the user the whole link. The id has no such fallback, since deleting a
 * link depends on it.
 */
const webLink: z.ZodType<WebLink> = z.object({
  id: text,
  title: line.catch(''),
  description: passage.catch(''),
  url: optional(line),
  hasPassphrase: flag.catch(false),
})
const webLinkPage = replyWith({ data: listOf(webLink).nullish(), lastId: optional(text) })

/**
 * Reads one page in the form that `usePagedList` expects, starting from an empty `lastId`. A reply
 * without `data` gives no items, and one without `lastId` gives an empty cursor, which the list
 * takes for the end.
 */
export async function listWebLinks(syncDriveId: string, lastId: string): Promise<Page<WebLink>> {
  const body = { syncDriveId, lastId }
  const reply = await callSync(http, SYNC_PATHS.listWebLinks, webLinkPage, body)
  return { items: reply.data ?? [], lastId: reply.lastId ?? '' }
}

/**
 * Leaves lists that were already read as they are, and passes a rejection on to the caller.
 */
export function deleteWebLink(syncDriveId: string, webLinkId: string) {
  return callSync(http, SYNC_PATHS.deleteWebLink, notRefused, { syncDriveId, webLinkId })
}
