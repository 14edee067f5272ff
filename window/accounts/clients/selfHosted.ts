/*
 * Talks to a self-hosted drive over HTTP. `post` makes the request: it checks the address,
 * authorises with the drive's id and API token, and unwraps the reply's `data`. `selfHostedDrive`
 * puts retries and the renaming of `_id` around it and hands `driveClient` three functions built
 * on that. The tag functions at the end call `post` directly, so they go without those retries and
 * read `_id` as it comes.
 */
import { z } from '@shared/zodWithoutEval'
import { callService, HttpClient } from '@window/services/remote/http'
import { line, listOf, number, optional, text } from '@window/services/remote/replySchemas'
import type { SelfHostedDrive } from '@window/services/sessionState'
import { toBase64, utf8 } from '../keys/bytes'
import { driveClient, type DriveClient, type StoredFileUploader } from './driveClient'
import { SELF_HOSTED_PATHS, SELF_HOSTED_PREFIX } from './paths'
import { changedItems } from './records'
import { REQUEST_TIMEOUT_MS, UPLOAD_TIMEOUT_MS, withRetry } from './requests'
import type { Pacing } from './requests'
import type { Changes } from './wire'

/**
 * Compared with `URL.hostname`, which keeps the brackets of an IPv6 address and leaves out the
 * port.
 */
const LOOPBACK = new Set(['127.0.0.1', '[::1]', 'localhost'])

/** The API token travels with every request, so it may leave this computer only over HTTPS. */
export function isSelfHostedAddress(address: string): boolean {
  // `new URL` throws on text that is no address, so a half-typed one has to be turned away first.
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' || (protocol === 'http:' && LOOPBACK.has(hostname))
}

/** Renames `_id` to `id` at every depth, so that the sync sees one kind of record. */
function withPlainIds(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withPlainIds)
  // `typeof null` is "object", so null must leave here, or `Object.entries` would throw on it.
  if (!value || typeof value !== 'object') return value
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [key === '_id' ? 'id' : key, withPlainIds(field)]),
  )
}

/**
 * Lets any `data` through, for calls where only the reply's status matters.
 */
const nothing = z.unknown().optional()

/**
 * A browser that the host leads gives it the body of every request, in one message of several times its
 * length. A file beyond this size would hold up the window, or end it, so the host sends it.
 */
const LARGEST_BODY = 10_000_000

/** Sends forms through the host, which adds the file. */
function hostClient(upload: StoredFileUploader): HttpClient {
  return new HttpClient({
    // The cast holds because `uploadFile` uses this client only for a form it left the file out
    // of, so the form has nothing but texts.
    async fetch(url, { headers, body }) {
      const form = Object.fromEntries(body as FormData) as Record<string, string>
      const reply = await upload({ url: url.href, headers: Object.fromEntries(headers), form })
      if (!reply) throw new Error('The server could not be reached')
      // A `Response` with a status such as 204 refuses any body, even an empty text, hence the
      // null.
      return new Response(reply.text || null, { status: reply.status })
    },
  })
}

async function post<Data>(
  { url, syncDriveId, apiToken }: SelfHostedDrive,
  name: keyof typeof SELF_HOSTED_PATHS,
  data: z.ZodType<Data>,
  body: object = {},
  signal?: AbortSignal,
  client = new HttpClient(),
): Promise<Data> {
  // Checked before the header with the token is built, so a refused address never receives it.
  if (!isSelfHostedAddress(url)) throw new Error('A self-hosted drive needs an HTTPS address')
  // Trailing slashes go first, so an address entered with or without one gives the same path.
  const address = url.replace(/\/+$/, '') + SELF_HOSTED_PREFIX + SELF_HOSTED_PATHS[name]
  const reply = z.object({ status: z.literal('ok'), data })
  const result = await callService(address, reply, {
    client,
    body,
    headers: { Authorization: `Basic ${toBase64(utf8(`${syncDriveId}:${apiToken}`))}` },
    timeout: body instanceof FormData ? UPLOAD_TIMEOUT_MS : REQUEST_TIMEOUT_MS,
    signal,
  })
  return result.data
}

export function selfHostedDrive(drive: SelfHostedDrive, pacing: Pacing = {}): DriveClient {
  function call<Data>(
    name: keyof typeof SELF_HOSTED_PATHS,
    data: z.ZodType<Data>,
    body?: object,
    client?: HttpClient,
  ): Promise<Data> {
    // Runs before the schema reads the data: `{ _id: 'a', files: [{ _id: 'b' }] }` reaches it with
    // `id` in both places.
    const plainData = z.preprocess(withPlainIds, data)
    return withRetry(() => post(drive, name, plainData, body, pacing.signal, client), pacing)
  }

  return driveClient({
    call,

    async changes<List extends keyof Changes>(list: List, lastId: string) {
      const changes: z.ZodType<Changes[List][]> = changedItems[list]
      const pageData = z.object({ changes, lastId: optional(text), nextId: optional(text) })
      // With `lastId` "c", a reply without changes, `lastId` or `nextId` gives the page token "c"
      // again and `hasMore` false, so the next run goes on from the same place.
      const page = await call(list, pageData, { lastId })
      // A page without changes may name no last one.
      return {
        items: page.changes,
        pageToken: page.lastId || lastId,
        hasMore: Boolean(page.nextId),
      }
    },

    async uploadFile(entryId, bytes, fields, uploadStored) {
      const form = new FormData()
      for (const [name, value] of Object.entries({ entryId, ...fields })) form.set(name, value)
      // Exactly 10,000,000 bytes still go in the form, and so does a larger file when the caller
      // has no `uploadStored`.
      const isLarge = uploadStored && bytes.byteLength > LARGEST_BODY
      if (!isLarge) form.set('file', new Blob([bytes]), fields.alias)
      // An undefined client lets the default of `post` make an ordinary one.
      await call('uploadFile', nothing, form, isLarge ? hostClient(uploadStored) : undefined)
    },
  })
}

/**
 * Keeps `_id`, since `post` does not rename. A missing or malformed count reads as 0 instead of
 * failing the whole list.
 */
const tag = z.object({ _id: text, name: line, entriesCount: number.catch(0) })

export async function listSelfHostedTags(
  drive: SelfHostedDrive,
  fields: string[],
  lastId?: string,
): Promise<{ lastId: string; tags: z.infer<typeof tag>[] }> {
  const pageData = z.object({ tags: listOf(tag), nextId: optional(text) })
  const page = await post(drive, 'listTags', pageData, { fields, lastId })
  // The reply's `nextId` is handed back as `lastId`, to be passed in for the next page; "" means
  // that none was named.
  return { lastId: page.nextId ?? '', tags: page.tags }
}

export async function renameSelfHostedTag(drive: SelfHostedDrive, tagId: string, name: string) {
  await post(drive, 'renameTag', nothing, { tagId, name })
}

export async function deleteSelfHostedTag(drive: SelfHostedDrive, tagId: string) {
  await post(drive, 'deleteTag', nothing, { tagId })
}
