/*
 * Runs the proxy against a real HTTP server on the local machine, so addresses, headers, forms,
 * compression and redirects pass through an actual fetch. The helper starts a server with the
 * given listener, configures its address as the companion service and returns a function that
 * sends one request through the channel. Tests then look at the answer, or at whether the listener
 * was reached at all.
 */
import { once } from 'node:events'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTestContext } from '../testing/testContext'
import { registerZuzoProxy } from './zuzoProxy'

/**
 * Equals the proxy's own limit for one attachment, so LIMIT still passes and LIMIT + 1 is refused.
 */
const LIMIT = 10 * 1024 * 1024

async function proxyTo(listener: RequestListener) {
  const server = createServer(listener)
  // Port 0 lets the system pick a free one, which is read back after 'listening'.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  // Closing alone would wait for open connections, and the stalled service below leaves one
  // behind.
  onTestFinished(() => void server.close().closeAllConnections())
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  const context = createTestContext({ RIDEVA_SYNC_HOST_URL: `http://${host}` })
  registerZuzoProxy(context)
  // Given fields are spread last and so override the valid defaults. HOST stands for the address
  // that is only known once the server listens.
  return ({
    url = 'http://HOST/zedazev/v3/reply',
    ...fields
  }: { url?: string; [field: string]: unknown } = {}) =>
    context.channels.invoke('renderer->main:zuzoRequest', {
      url: url.replace('HOST', host),
      token: 'secret',
      ...fields,
    })
}

// Parsing resolves the dots in the second address to /v1/entries, which lies outside the allowed
// path. The first one fails for want of the slash after v3, the third through its scheme and the
// fourth through its user name.
test.each([
  [{ url: 'http://HOST/zedazev/v3' }, 'Invalid Zuzo request URL'],
  [{ url: 'http://HOST/zedazev/v3/../../v1/entries' }, 'Invalid Zuzo request URL'],
  [{ url: 'https://HOST/zedazev/v3/reply' }, 'Invalid Zuzo request URL'],
  [{ url: 'http://me@HOST/zedazev/v3/reply' }, 'Invalid Zuzo request URL'],
  [{ token: '' }, 'Missing Zuzo authorization token'],
  [{ audios: Array(9).fill({ data: new Uint8Array(1) }) }, 'Too many Zuzo attachments'],
  [{ audios: [{ data: 'text' }] }, 'Invalid Zuzo attachment'],
  [{ audios: [{ data: new ArrayBuffer(LIMIT + 1) }] }, 'Invalid Zuzo attachment'],
])('refusal %#: nothing is sent', async (fields, message) => {
  const service = vi.fn()
  await expect((await proxyTo(service))(fields)).rejects.toThrow(message)
  expect(service).not.toHaveBeenCalled()
})

test.each([
  [200, '{"a":1}', { ok: true, data: { a: 1 } }],
  [404, 'not found', { ok: false, data: 'not found' }],
  [204, '', { ok: true, data: null }],
])('a reply of %i is handed back', async (status, body, expected) => {
  const ask = await proxyTo((_request, response) => response.writeHead(status).end(body))
  expect(await ask()).toEqual({ status, ...expected })
})

test('a short reply that unfolds to a long one is given up', async () => {
  // Twenty MiB of spaces compress to very little, so the limit has to apply to the unfolded text
  // and not to the bytes received.
  const reply = gzipSync(Buffer.alloc(20 * 1024 * 1024, ' '))
  const ask = await proxyTo((_request, response) =>
    response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(reply),
  )
  await expect(ask()).rejects.toThrow('too long')
})

test('the payload goes as JSON, or first in a form with the attachments', async () => {
  const ask = await proxyTo(async (request, response) => {
    const { authorization, 'content-type': type } = request.headers
    // Drops the zero bytes of the large attachment, which leaves a short text for the pattern to
    // search.
    response.end(`${authorization} ${type} ${(await text(request)).replaceAll('\0', '')}`)
  })
  expect(await ask()).toMatchObject({ data: 'Bearer secret application/json {}' })

  // The first attachment is a view into a larger buffer. Only 'voice' may arrive, without the
  // brackets around it. The second has exactly the permitted size.
  const audios = [{ data: Buffer.from('[voice]').subarray(1, 6) }, { data: new ArrayBuffer(LIMIT) }]
  expect(await ask({ body: { a: 1 }, audios })).toMatchObject({
    data: expect.stringMatching(
      /multipart.*"payload"\s+\{"a":1\}.*"audio"; filename="audio".*\nvoice\r/s,
    ),
  })
})

test('a redirect and a stalled service fail the request', async () => {
  // The target answers 200, so a proxy that followed the redirect would succeed and fail this
  // test.
  const redirecting = await proxyTo(({ url }, response) =>
    response.writeHead(url === '/moved' ? 200 : 307, { location: '/moved' }).end(),
  )
  await expect(redirecting()).rejects.toThrow()
  // The listener never replies. A timeout of 1 is raised to 1000 ms, so this takes about a second.
  await expect((await proxyTo(() => {}))({ timeout: 1 })).rejects.toThrow(/timeout/)
})
