import type { z } from '@shared/zodWithoutEval'
import { config, isConfigured } from '../config'

/** A request that failed: `status` is the reply's, or 0 when no reply came. */
export class HttpError extends Error {
  override name = 'HttpError'

  constructor(
    message: string,
    /** "unreadable" is a 2xx whose body is not what was asked for. */
    readonly kind: 'status' | 'unreadable' | 'unreachable' | 'timeout' | 'aborted',
    readonly status = 0,
    /** The reply's JSON, or its text when it is not JSON. */
    readonly body?: unknown,
    readonly headers?: Headers,
  ) {
    super(message)
  }
}

export interface RequestOptions {
  /** Null and undefined values are left out. */
  query?: Record<string, string | number | boolean | null | undefined>
  headers?: Record<string, string>
  /** Milliseconds for the whole exchange; none by default. */
  timeout?: number
  signal?: AbortSignal
  /** By default the reply's JSON, or its text when it is not JSON. */
  responseType?: 'blob' | 'headers'
}

function isProductService(url: URL): boolean {
  const bases = [
    config.functionsBaseUrl,
    config.functions2BaseUrl,
    config.syncBaseUrl,
    config.zedazevBaseUrl,
    config.zuzoFunctionsBaseUrl,
    config.zuzoZedazevBaseUrl,
  ]
  return bases.some((base) => isConfigured(base) && url.href.startsWith(new URL(`${base}/`).href))
}

function addressOf(address: string, query: RequestOptions['query'] = {}): URL {
  const url = URL.parse(address, globalThis.location?.href)
  if (!url || !address || url.hostname.endsWith('.invalid')) {
    throw new HttpError('The service is not configured', 'unreachable')
  }
  for (const [name, value] of Object.entries(query)) {
    if (value != null) url.searchParams.set(name, String(value))
  }
  return url
}

function encodeBody(body: unknown, headers: Headers): BodyInit | undefined {
  const rawKinds = [FormData, Blob, URLSearchParams, ArrayBuffer, Uint8Array]
  const isRaw = typeof body === 'string' || rawKinds.some((kind) => body instanceof kind)
  if (body === undefined || isRaw) return body as BodyInit | undefined
  if (!headers.has('Content-Type')) headers.set('Content-Type', 'application/json')
  return JSON.stringify(body)
}

const MEGABYTE = 1024 * 1024
/** More than any page of a journal. */
const MOST_REPLY_BYTES = 256 * MEGABYTE

/** A reply may have no end, and come so fast that the page would have no time for anything else. */
async function boundedText({ body, status }: Response): Promise<string> {
  if (!body) return ''
  const decoder = new TextDecoder()
  let received = 0
  let pauseAt = MEGABYTE
  let text = ''
  for await (const chunk of body) {
    received += chunk.length
    if (received > MOST_REPLY_BYTES) {
      throw new HttpError('The reply is too long', 'unreadable', status)
    }
    text += decoder.decode(chunk, { stream: true })
    if (received < pauseAt) continue
    pauseAt = received + MEGABYTE
    await new Promise((resolve) => setTimeout(resolve))
  }
  return text + decoder.decode()
}

/** More than a page of a hundred thousand changes has. A short reply can unfold into many millions. */
const MOST_VALUES = 1_000_000

/** Counts what stands before each value of a list or a record, which takes far less than reading it. */
function hasTooManyValues(json: string): boolean {
  let values = 0
  let isInText = false
  for (let at = 0; at < json.length; at++) {
    const sign = json.charAt(at)
    if (sign === '"') isInText = !isInText
    else if (isInText) at += Number(sign === '\\')
    else if ((sign === ',' || sign === '[' || sign === '{') && ++values > MOST_VALUES) return true
  }
  return false
}

async function jsonOrText(response: Response): Promise<unknown> {
  const text = await boundedText(response)
  if (hasTooManyValues(text)) {
    throw new HttpError('The reply holds too much', 'unreadable', response.status)
  }
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

function contentOf(response: Response, type: RequestOptions['responseType']): unknown {
  if (type === 'headers') return response.headers
  return type === 'blob' ? response.blob() : jsonOrText(response)
}

function transportError(error: unknown, signal: AbortSignal): HttpError {
  if (!signal.aborted) {
    return new HttpError(error instanceof Error ? error.message : 'Network error', 'unreachable')
  }
  return signal.reason instanceof DOMException && signal.reason.name === 'TimeoutError'
    ? new HttpError('The request timed out', 'timeout')
    : new HttpError('The request was cancelled', 'aborted')
}

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

export class HttpClient {
  #bearer: string | null = null

  constructor(
    private readonly defaults: Pick<RequestOptions, 'headers' | 'timeout'> & {
      /** Sends the requests in place of the browser. */
      fetch?: (url: URL, init: { headers: Headers; body?: BodyInit }) => Promise<Response>
    } = {},
  ) {}

  /** The identity token. It is sent to the product's own services and to nobody else. */
  setBearer(token: string | null): void {
    this.#bearer = token
  }

  /**
   * Gives the reply's unchecked body, and rejects with an `HttpError` unless it is a 2xx. Texts,
   * bytes and forms are sent as they are, any other body as JSON.
   */
  async request(
    method: Method,
    address: string,
    body?: unknown,
    options: RequestOptions = {},
  ): Promise<unknown> {
    const { query, responseType, timeout = this.defaults.timeout } = options
    const url = addressOf(address, query)
    const headers = this.#headersFor(url, options)
    const content = encodeBody(body, headers)
    const limits = [options.signal, timeout ? AbortSignal.timeout(timeout) : undefined]
    const signal = AbortSignal.any(limits.filter((limit) => limit !== undefined))
    try {
      const send = this.defaults.fetch ?? fetch
      const response = await send(url, { method, headers, body: content, signal })
      const { ok, status } = response
      if (ok) return await contentOf(response, responseType)
      const reply = await jsonOrText(response)
      const message = `Request failed with status ${status}`
      throw new HttpError(message, 'status', status, reply, response.headers)
    } catch (error) {
      throw error instanceof HttpError ? error : transportError(error, signal)
    }
  }

  #headersFor(url: URL, options: RequestOptions): Headers {
    const headers = new Headers(this.defaults.headers)
    if (this.#bearer && isProductService(url)) {
      headers.set('Authorization', `Bearer ${this.#bearer}`)
    }
    for (const [name, value] of Object.entries(options.headers ?? {})) headers.set(name, value)
    return headers
  }
}

/** The client that carries the signed-in user's token. */
export const http = new HttpClient()

/** Rejects with an `HttpError` that carries the body, so that a refusal's reason can be read. */
export function readReply<Reply>(schema: z.ZodType<Reply>, body: unknown): Reply {
  const { success, data } = schema.safeParse(body)
  if (success) return data
  throw new HttpError('The service refused, or sent something else', 'unreadable', 200, body)
}

export interface ServiceCall extends RequestOptions {
  client?: HttpClient
  method?: Method
  body?: unknown
}

/**
 * The way to call any service. A reply is believed only as far as `schema` reads it: refusals and
 * the pages of captive portals come with status 200 too.
 */
export async function callService<Reply>(
  address: string,
  schema: z.ZodType<Reply>,
  { client = http, method = 'POST', body, ...options }: ServiceCall = {},
): Promise<Reply> {
  return readReply(schema, await client.request(method, address, body, options))
}
