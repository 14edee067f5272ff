/*
 * Forwards a page's request to the companion service and hands back status and data. A schema
 * first checks and normalises everything the page sent: the address must lie under one origin and
 * path, and attachments are limited in number and size. The checked request then becomes a JSON
 * body or a form, is posted with the token under a time limit, and the reply is parsed where
 * possible.
 */
import type { ZuzoResponse } from '@shared/channels/app'
import { isConfigured } from '@shared/config/publicConfig'
import { z } from 'zod'
import type { Fetch } from '../../platform/desktopPlatform'
import { replyText } from '../../platform/replyText'
import type { HostContext } from '../context'

const PATH_PREFIX = '/zedazev/v3/'
const MAX_ATTACHMENTS = 8
const MAX_ATTACHMENT_BYTES = 10 * 1024 * 1024

/**
 * Views keep their offset and length, so a subarray(1, 6) yields its five bytes and not the whole
 * buffer behind it. Anything else gives null, which then fails the instanceof check.
 */
function bytesOf(data: unknown): Uint8Array | null {
  if (data instanceof ArrayBuffer) return new Uint8Array(data)
  if (!ArrayBuffer.isView(data)) return null
  return new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
}

/**
 * The fallback replaces values that are not strings, so a missing name becomes 'audio'. Longer
 * texts are cut, not refused.
 */
const cutText = (length: number, fallback: string) =>
  z
    .string()
    .catch(fallback)
    .transform((text) => text.slice(0, length))

const INVALID_ATTACHMENT = 'Invalid Zuzo attachment'
const attachment = z.object(
  {
    data: z.preprocess(
      bytesOf,
      z
        .instanceof(Uint8Array, { error: INVALID_ATTACHMENT })
        .refine((bytes) => bytes.length <= MAX_ATTACHMENT_BYTES, INVALID_ATTACHMENT),
    ),
    type: cutText(128, ''),
    name: cutText(512, 'audio'),
  },
  INVALID_ATTACHMENT,
)

function requestSchema(serviceOrigin: string) {
  // Works on the parsed URL, in which '..' is already resolved. An origin does not include a user
  // name or password, hence the separate checks.
  const isOfService = ({ origin, pathname, username, password }: URL) =>
    origin === serviceOrigin && pathname.startsWith(PATH_PREFIX) && !username && !password
  const missingToken = 'Missing Zuzo authorization token'
  // Address, token and attachments can refuse a request, while an unusable timeout becomes 0 and a
  // value that is no list becomes an empty one. The number of attachments is checked before pipe
  // looks into them.
  return z.object({
    url: z.coerce
      .string()
      .transform((text) => new URL(text))
      .refine(isOfService, 'Invalid Zuzo request URL'),
    token: z.string(missingToken).min(1, missingToken),
    timeout: z.coerce.number().catch(0).default(0),
    body: z.unknown().optional(),
    audios: z
      .array(z.unknown())
      .catch([])
      .refine((list) => list.length <= MAX_ATTACHMENTS, 'Too many Zuzo attachments')
      .pipe(z.array(attachment))
      .default([]),
  })
}

type CheckedRequest = z.infer<ReturnType<typeof requestSchema>>

/**
 * The blob or form brings its own content type, so forward sets no such header.
 */
function bodyOf({ body, audios }: CheckedRequest): Blob | FormData {
  const payload = JSON.stringify(body ?? {})
  if (audios.length === 0) return new Blob([payload], { type: 'application/json' })
  const form = new FormData()
  form.append('payload', payload)
  for (const { data, type, name } of audios) form.append('audio', new Blob([data], { type }), name)
  return form
}

function dataOf(text: string): unknown {
  try {
    // An empty reply, as with status 204, becomes null. Text that is not JSON is returned
    // unchanged by the catch block.
    return text === '' ? null : JSON.parse(text)
  } catch {
    return text
  }
}

async function forward(fetch: Fetch, request: CheckedRequest): Promise<ZuzoResponse> {
  if (!isConfigured(request.url.href)) throw new Error('The companion service is not configured')
  // Zero falls through to 20 seconds, and the rest is held between 1 and 200: a timeout of 1
  // becomes 1000 ms, 500000 becomes 200000.
  const timeLimit = Math.min(Math.max(request.timeout || 20_000, 1000), 200_000)
  // A redirect fails the request instead of being followed, so the token goes only to the address
  // that was checked.
  const response = await fetch(request.url, {
    method: 'POST',
    headers: { Authorization: `Bearer ${request.token}` },
    body: bodyOf(request),
    redirect: 'error',
    signal: AbortSignal.timeout(Math.round(timeLimit)),
  })
  // An error status such as 404 does not throw. The page sees it as ok: false with the data.
  return { ok: response.ok, status: response.status, data: dataOf(await replyText(response)) }
}

/** The user's token can be sent to the companion service, and nowhere else. */
export function registerZuzoProxy({ channels, config, platform }: HostContext): void {
  const argument = requestSchema(new URL(config.zuzoZedazevBaseUrl).origin)
  // No failure value is given, so refusals and network errors reject towards the page.
  channels.handle('renderer->main:zuzoRequest', { argument }, (request) =>
    forward(platform.fetch, request),
  )
}
