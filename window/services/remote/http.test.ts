/*
 * Checks both layers of a service call against a stubbed `fetch`: how `HttpClient` builds
 * requests, limits replies and names failures, and how `callService` judges a body by the schema
 * it is given. The stub records real `Request` objects and answers with whatever `answerWith` was
 * last told. The record and the plain `ok` reply are renewed before each test.
 */
import { z } from '@shared/zodWithoutEval'
import { beforeEach, expect, test, vi } from 'vitest'
import { config } from '../config'
import { callService, HttpClient } from './http'
import { confirmed, listOf, notRefused, number, optional } from './replySchemas'
import { replyData, replyWith, text } from './replySchemas'

const SERVICE = 'https://sync.test/v1'
let requests: Request[]

function answerWith(reply: (request: Request) => Response | Promise<Response>) {
  vi.stubGlobal('fetch', async (url: URL, init: RequestInit) => {
    const request = new Request(url, init)
    requests.push(request)
    return reply(request)
  })
}

beforeEach(() => {
  config.syncBaseUrl = SERVICE
  requests = []
  answerWith(() => Response.json({ status: 'ok' }))
})

test('sends JSON, the query and the default headers', async () => {
  const client = new HttpClient({ headers: { 'X-Client': 'yes' } })
  await client.request('POST', SERVICE, { a: 1 }, { query: { q: 'a&b', none: null } })
  const [request] = requests
  expect(request?.url).toBe(`${SERVICE}?q=a%26b`)
  expect(Object.fromEntries(request?.headers ?? [])).toEqual({
    'content-type': 'application/json',
    'x-client': 'yes',
  })
  expect(await request?.json()).toEqual({ a: 1 })
})

// Only the first address lies below the base URL. The others merely contain or resemble it: a
// longer segment, a path that climbs out of `/v1`, a longer host name, and the base URL inside a
// query.
test.each([
  [`${SERVICE}/entries`, 'Bearer token'],
  [`${SERVICE}0/entries`, null],
  [`${SERVICE}/../files`, null],
  ['https://sync.test.evil.test/v1/entries', null],
  [`https://evil.test/?${SERVICE}/`, null],
])('the authorisation for %s is %j', async (address, header) => {
  const client = new HttpClient()
  client.setBearer('token')
  await client.request('GET', address)
  expect(requests[0]?.headers.get('Authorization')).toBe(header)
})

test.each(['https://coach.rideva.invalid/v2/a.json', ''])('never requests %j', async (address) => {
  await expect(new HttpClient().request('GET', address)).rejects.toMatchObject({
    kind: 'unreachable',
  })
  // A rejection alone could also come from a failed request; the empty record proves that none was
  // made.
  expect(requests).toEqual([])
})

test('tells a time-out from a cancellation', async () => {
  vi.stubGlobal('fetch', (_: URL, { signal }: { signal: AbortSignal }) => {
    // Never answers, so that only the signal can end the call. The check comes first because a
    // signal that is already aborted fires no event.
    signal.throwIfAborted()
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  })
  const client = new HttpClient({ timeout: 1 })
  await expect(client.request('GET', SERVICE)).rejects.toMatchObject({ kind: 'timeout', status: 0 })
  const signal = AbortSignal.abort()
  await expect(client.request('GET', SERVICE, undefined, { signal })).rejects.toMatchObject({
    kind: 'aborted',
  })
})

const streamed = (pull: (stream: ReadableStreamDefaultController<Uint8Array>) => void) =>
  new Response(new ReadableStream({ pull }))

test('reads a reply in pieces, and gives up one without end', async () => {
  // Each accented letter takes two bytes in UTF-8. Sent byte by byte they arrive split, so
  // decoding each piece by itself would garble the name.
  const bytes = new TextEncoder().encode('{"place":"Jokulsárlón"}')
  let at = 0
  answerWith(() =>
    streamed((stream) => {
      // The arguments are evaluated from left to right: with `at` at 4 this is `subarray(4, 5)`,
      // one byte, and `at` moves on to 5.
      if (at < bytes.length) stream.enqueue(bytes.subarray(at, ++at))
      else stream.close()
    }),
  )
  const client = new HttpClient()
  expect(await client.request('GET', SERVICE)).toEqual({ place: 'Jokulsárlón' })

  // One buffer of 257 MiB, handed out again at each pull. The stream never closes, so the client
  // has to stop by itself for this test to end.
  const piece = new Uint8Array(257 * 1024 * 1024)
  answerWith(() => streamed((stream) => stream.enqueue(piece)))
  await expect(client.request('GET', SERVICE)).rejects.toMatchObject({ kind: 'unreadable' })
})

test('refuses a reply of millions of values, but none for the signs in its words', async () => {
  // Five characters, repeated: a backslash, a quote, two opening brackets and a comma. JSON
  // escapes the first two, so a count of values must know where a string really ends and ignore
  // what is inside.
  const words = '\\"[{,'.repeat(1_000_001)
  answerWith(() => Response.json({ words }))
  expect(await new HttpClient().request('GET', SERVICE)).toEqual({ words })
  // The first reply is pure nesting that is never closed. The second is valid JSON, flat and wide,
  // with 600,001 empty objects, so the refusal cannot rest on depth or on a syntax error.
  for (const reply of ['['.repeat(1_000_001), `[${'{},'.repeat(600_000)}{}]`]) {
    answerWith(() => new Response(reply))
    await expect(new HttpClient().request('GET', SERVICE)).rejects.toMatchObject({
      kind: 'unreadable',
    })
  }
})

const LIST = replyData(listOf(z.object({ id: text, size: optional(number) })))

test('a reply is read leniently, and a bad record costs only itself', async () => {
  // The first record has its id turned into text, its size into a number and the extra field
  // dropped. The third loses only its unreadable optional size. The second is no object and the
  // fourth lacks an id, so both go.
  const data = [{ id: 7, size: '12', more: 1 }, null, { id: 'b', size: {} }, { size: 1 }]
  answerWith(() => Response.json({ data }))
  expect(await callService(SERVICE, LIST)).toEqual([{ id: '7', size: 12 }, { id: 'b' }])
  // Dropped one by one, these records without an id would leave an empty list. The rejection shows
  // that the length of the list counts by itself.
  answerWith(() => Response.json({ data: Array(100_001).fill({}) }))
  await expect(callService(SERVICE, LIST)).rejects.toMatchObject({ kind: 'unreadable' })
})

const CHANGE = { status: 'ok' }
// Each row holds a name, a schema, the bodies it accepts and those it rejects. An error outweighs
// data beside it, and for `confirmed` an empty object is too little to prove a change.
test.each([
  [
    'a change',
    confirmed,
    [CHANGE, { data: {} }],
    [{}, { data: false }, { error: 'busy' }, { data: {}, error: 'busy' }],
  ],
  ['a list that may be absent', replyWith({}), [CHANGE, {}], [{ error: 'busy' }]],
  ['a call without a result', notRefused, [CHANGE, {}, ''], [{ error: 'busy' }]],
  ['a list', LIST, [{ data: [] }], [{}, CHANGE, { data: {} }]],
])('a 200 is no success of %s by itself', async (_, schema, successes, failures) => {
  const answer = (body: unknown) => {
    // The empty string asks for a reply without any body, which is not the same as a JSON string
    // of no length.
    answerWith(() => (body === '' ? new Response() : Response.json(body)))
    return callService(SERVICE, schema)
  }
  // A rejection here fails the test, so waiting is the whole check.
  for (const body of successes) await answer(body)
  // The three bodies added here must fail under every schema: a sign-in page, a bare array, and an
  // error status even with data beside it. The message names the body at fault.
  for (const body of [...failures, '<html>Sign in</html>', [], { status: 'error', data: [] }])
    await expect(answer(body), JSON.stringify(body)).rejects.toMatchObject({ status: 200, body })
})
