import { randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream/promises'
import { FILES_PATH, FILES_SCHEME, PAGES_URL } from '@shared/config/addresses'
import type { PrivateScheme, SchemeHandler } from '../web'

export const HOST_NAME = 'rideva-assets.localhost'
export const ORIGIN = `http://${HOST_NAME}`
export const COOKIE_NAME = 'rideva_launch'

/** The empty page on which the browser starts, before it has been given the cookie. */
export const LAUNCH_PATH = '/launching'
const LAUNCH_PAGE = '<!doctype html><title>Rideva</title><link rel="icon" href="data:,">'
const LAUNCH_HEADERS = { 'content-type': 'text/html', 'cache-control': 'no-store' }

// Media files share the pages' origin here, so none of them may ever act as a page or a script.
const MEDIA_HEADERS = { 'content-security-policy': 'sandbox', 'x-content-type-options': 'nosniff' }
const CODE_DESTINATIONS = /script|worker|worklet/

/** For the longest address that the browser knows: one refused would leave the window on an error page. */
const MAX_HEADER_BYTES = 4 * 1024 * 1024

export interface LoopbackServer {
  port: number
  token: string
}

function carriesToken({ headers }: IncomingMessage, token: string): boolean {
  const expected = Buffer.from(`${COOKIE_NAME}=${token}`)
  return (headers.cookie ?? '')
    .split('; ')
    .map((cookie) => Buffer.from(cookie))
    .some((cookie) => cookie.length === expected.length && timingSafeEqual(cookie, expected))
}

/** Stands for the two private schemes, which a stock browser cannot be taught. */
export async function startLoopbackServer(
  handlers: Map<PrivateScheme, SchemeHandler>,
  giveCookie: () => Promise<unknown>,
): Promise<LoopbackServer> {
  const token = randomBytes(32).toString('hex')
  let isLaunched = false

  async function answer(incoming: IncomingMessage, outgoing: ServerResponse): Promise<unknown> {
    const { url = '/', method, headers } = incoming
    const isTrusted = carriesToken(incoming, token)
    isLaunched ||= isTrusted
    if (url === LAUNCH_PATH) {
      // Someone has gone back before the history could be cleared.
      if (isTrusted) return outgoing.writeHead(302, { location: '/' }).end()
      if (!isLaunched) return outgoing.writeHead(200, LAUNCH_HEADERS).end(LAUNCH_PAGE)
    }
    // The window has lost the cookie. Whoever else says this gains nothing: it goes to the browser alone.
    if (!isTrusted && headers['sec-fetch-site'] === 'same-origin') {
      await giveCookie()
      return outgoing.writeHead(307, { location: ORIGIN + url }).end()
    }
    const destination = String(headers['sec-fetch-dest'])
    // A remote page in a frame wants to lead the window elsewhere. Without an answer it stays.
    if (!isTrusted && destination === 'document') return outgoing.writeHead(204).end()
    const isMedia = url.startsWith(FILES_PATH)
    const isMediaAsCode = isMedia && CODE_DESTINATIONS.test(destination)
    if (!isTrusted || isMediaAsCode) return outgoing.writeHead(403).end()

    const handler = handlers.get(isMedia ? 'rideva-files' : 'rideva-assets')
    if (!handler) return outgoing.writeHead(404).end('not_found')
    const address = isMedia ? FILES_SCHEME + url.slice(FILES_PATH.length) : PAGES_URL + url.slice(1)
    const forwarded = new Headers({ accept: headers.accept ?? '*/*' })
    if (headers.range) forwarded.set('range', headers.range)

    const response = await handler(new Request(address, { method, headers: forwarded }))
    outgoing.writeHead(response.status, {
      ...Object.fromEntries(response.headers),
      // The browser's disk cache must not keep plain copies of encrypted media.
      ...(isMedia && { ...MEDIA_HEADERS, 'cache-control': 'no-store' }),
    })
    return response.body ? pipeline(response.body, outgoing) : outgoing.end()
  }

  const server = createServer({ maxHeaderSize: MAX_HEADER_BYTES }, (incoming, outgoing) => {
    answer(incoming, outgoing).catch((error: NodeJS.ErrnoException) => {
      // A player hangs up whenever it seeks.
      if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') console.error(error)
      if (outgoing.headersSent) outgoing.destroy()
      else outgoing.writeHead(500).end()
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return { port: (server.address() as AddressInfo).port, token }
}
