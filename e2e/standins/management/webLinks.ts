/*
 * Keeps web links in memory by drive and answers the calls that list and delete them. `add` fills
 * a drive's list, and both routes read it through `of`. A caller pages by sending back the
 * `lastId` of the previous answer until it is empty.
 */
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import { ok, refuse } from '../frame/exchange'
import type { Drive } from '../journals/drive'
import type { SyncService } from '../journals/syncService'

interface WebLink {
  id: string
  title: string
  description: string
  url: string
  hasPassphrase: boolean
}

/** The public pages of the sync drives, listed `pageSize` of their drive at a time. */
export class WebLinks {
  private readonly links = new Map<Drive, WebLink[]>()
  private lastId = 0

  constructor(sync: SyncService) {
    sync.routeDrive<{ lastId: string }>(SYNC_PATHS.listWebLinks, (drive, { lastId }) => {
      // An id that is not found gives -1, so the slice starts at 0. With three links and a page
      // size of 2, the first answer ends with `lastId` `link2`, and the second holds `link3` and
      // an empty `lastId`.
      const rest = this.of(drive).slice(this.of(drive).findIndex(({ id }) => id === lastId) + 1)
      const page = rest.slice(0, drive.pageSize)
      return ok(page, { lastId: rest.length > page.length ? page.at(-1)?.id : '' })
    })
    sync.routeDrive<{ webLinkId: string }>(SYNC_PATHS.deleteWebLink, (drive, { webLinkId }) => {
      const remaining = this.of(drive).filter(({ id }) => id !== webLinkId)
      // Equal lengths mean that the filter removed nothing.
      if (remaining.length === this.of(drive).length) refuse('web_link_not_found', 404)
      this.links.set(drive, remaining)
      return ok()
    })
  }

  of(drive: Drive): WebLink[] {
    return this.links.get(drive) ?? []
  }

  add(drive: Drive, fields: Partial<WebLink>): WebLink {
    const id = `link${++this.lastId}`
    const url = `https://links.example/${id}`
    // The given fields come last and replace the defaults.
    const link = { id, url, title: id, description: '', hasPassphrase: false, ...fields }
    this.links.set(drive, [...this.of(drive), link])
    return link
  }
}
