import type { IncomingHttpHeaders } from 'node:http'

/** A request as a stand-in received it. */
export class Received {
  constructor(
    readonly method: string,
    readonly url: URL,
    readonly headers: IncomingHttpHeaders,
    readonly body: Buffer,
  ) {}

  get path(): string {
    return this.url.pathname
  }

  get bearer(): string | undefined {
    return this.headers.authorization?.match(/^Bearer (.+)$/)?.[1]
  }

  json<Body = Record<string, unknown>>(): Body {
    return JSON.parse(this.body.toString() || '{}')
  }

  form(): Promise<FormData> {
    const headers = { 'Content-Type': this.headers['content-type'] ?? '' }
    return new Response(new Uint8Array(this.body), { headers }).formData()
  }

  /** The two parts of a multipart/related upload: JSON, then bytes. */
  related<Metadata>(): { metadata: Metadata; contentType: string; bytes: Buffer } {
    const boundary = this.headers['content-type']?.match(/boundary=(.+)$/)?.[1]
    const [, first = '', second = ''] = `\r\n${this.body.toString('latin1')}`.split(
      `\r\n--${boundary}`,
    )
    const contentOf = (part: string) =>
      Buffer.from(part.slice(part.indexOf('\r\n\r\n') + 4), 'latin1')
    return {
      metadata: JSON.parse(contentOf(first).toString()),
      contentType: second.match(/Content-Type: (.*)/)?.[1] ?? '',
      bytes: contentOf(second),
    }
  }
}

/** Thrown by a route to answer `{ status: reason }` with an error code. */
export class Refusal extends Error {
  constructor(
    readonly reason: string,
    readonly code = 400,
  ) {
    super(reason)
  }
}

export function refuse(reason: string, code?: number): never {
  throw new Refusal(reason, code)
}

/** Gives a `Response`, or a value that is sent as JSON. `groups` are the path pattern's. */
export type Handler = (request: Received, groups: string[]) => unknown

export const ok = (data?: unknown, extra?: object) => ({ status: 'ok', data, ...extra })

export function bytesResponse(bytes: Buffer, contentType: string): Response {
  return new Response(new Uint8Array(bytes), { headers: { 'Content-Type': contentType } })
}
