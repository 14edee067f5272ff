import { HttpClient, type ServiceReply } from '@window/services/http'
import type { SelfHostedDrive } from '@window/services/sessionState'
import { toBase64, utf8 } from '../keys/bytes'
import { driveClient, type DriveClient } from './driveClient'
import { SELF_HOSTED_PATHS, SELF_HOSTED_PREFIX } from './paths'
import { expectOk, REQUEST_TIMEOUT_MS, UPLOAD_TIMEOUT_MS, withRetry } from './requests'
import type { Pacing } from './requests'
import type { Changes } from './wire'

const LOOPBACK = new Set(['127.0.0.1', '[::1]', 'localhost'])

/** The API token travels with every request, so it may leave this computer only over HTTPS. */
export function isSelfHostedAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' || (protocol === 'http:' && LOOPBACK.has(hostname))
}

async function post<Data>(
  { url, syncDriveId, apiToken }: SelfHostedDrive,
  name: keyof typeof SELF_HOSTED_PATHS,
  body: object = {},
  signal?: AbortSignal,
): Promise<Data> {
  if (!isSelfHostedAddress(url)) throw new Error('A self-hosted drive needs an HTTPS address')
  const address = url.replace(/\/+$/, '') + SELF_HOSTED_PREFIX + SELF_HOSTED_PATHS[name]
  const reply = await new HttpClient().post<ServiceReply<Data>>(address, body, {
    headers: { Authorization: `Basic ${toBase64(utf8(`${syncDriveId}:${apiToken}`))}` },
    timeout: body instanceof FormData ? UPLOAD_TIMEOUT_MS : REQUEST_TIMEOUT_MS,
    signal,
  })
  return expectOk(reply).data as Data
}

/** Renames `_id` to `id` at every depth, so that the sync sees one kind of record. */
function withPlainIds(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withPlainIds)
  if (!value || typeof value !== 'object') return value
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [key === '_id' ? 'id' : key, withPlainIds(field)]),
  )
}

export function selfHostedDrive(drive: SelfHostedDrive, pacing: Pacing = {}): DriveClient {
  async function call<Data>(name: keyof typeof SELF_HOSTED_PATHS, body?: object) {
    return withPlainIds(
      await withRetry(() => post(drive, name, body, pacing.signal), pacing),
    ) as Data
  }

  return driveClient({
    call,

    async changes<List extends keyof Changes>(list: List, lastId: string) {
      type Page = { changes: Changes[List][]; lastId: string; nextId?: string }
      const page = await call<Page>(list, { lastId })
      return { items: page.changes, pageToken: page.lastId, hasMore: Boolean(page.nextId) }
    },

    async uploadFile(entryId, bytes, fields) {
      const form = new FormData()
      for (const [name, value] of Object.entries({ entryId, ...fields })) form.set(name, value)
      form.set('file', new Blob([bytes]), fields.alias)
      await call('uploadFile', form)
    },
  })
}

export interface SelfHostedTag {
  _id: string
  name: string
  entriesCount: number
}

export async function listSelfHostedTags(
  drive: SelfHostedDrive,
  fields: string[],
  lastId?: string,
): Promise<{ lastId: string; tags: SelfHostedTag[] }> {
  type Page = { nextId?: string; tags?: SelfHostedTag[] }
  const page = await post<Page>(drive, 'listTags', { fields, lastId })
  return { lastId: page.nextId ?? '', tags: page.tags ?? [] }
}

export async function renameSelfHostedTag(drive: SelfHostedDrive, tagId: string, name: string) {
  await post(drive, 'renameTag', { tagId, name })
}

export async function deleteSelfHostedTag(drive: SelfHostedDrive, tagId: string) {
  await post(drive, 'deleteTag', { tagId })
}
