/*
 * Puts a stub in the place of the global `fetch`, which turns a call into a real `Request`,
 * records it in `requests` and gives a prepared reply. The tests can so judge what the client
 * would send and how it sorts the outcome, without a network. The record and the plain reply are
 * renewed before each test, and a test that needs other replies stubs `fetch` again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { config } from './config'
import { callService, HttpClient } from './http'

const SERVICE = 'https://sync.test/v1'
let requests: Request[]

function answerWith(reply: (request: Request) => Response | Promise<Response>) {
  vi.stubGlobal('fetch', async (url: URL, init: RequestInit) => {
    // `Request` lowers the case of header names, so `X-Client` is found as `x-client`.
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
  await client.post(SERVICE, { a: 1 }, { query: { q: 'a&b', none: null } })
  const [request] = requests
  expect(request?.url).toBe(`${SERVICE}?q=a%26b`)
  expect(Object.fromEntries(request?.headers ?? [])).toEqual({
    'content-type': 'application/json',
    'x-client': 'yes',
  })
  expect(await request?.json()).toEqual({ a: 1 })
})

// The bearer belongs to addresses below the base URL, compared by whole path segments once
// resolved: `/v1/../files` becomes `/files` and `/v10` is another segment, so both go without.
test.each([
  [`${SERVICE}/entries`, 'Bearer token'],
  [`${SERVICE}0/entries`, null],
  [`${SERVICE}/../files`, null],
  ['https://sync.test.evil.test/v1/entries', null],
  [`https://evil.test/?${SERVICE}/`, null],
])('the authorisation for %s is %j', async (address, header) => {
  const client = new HttpClient()
  client.setBearer('token')
  await client.get(address)
  expect(requests[0]?.headers.get('Authorization')).toBe(header)
})

test.each(['https://coach.rideva.invalid/v2/a.json', ''])('never requests %j', async (address) => {
  await expect(new HttpClient().get(address)).rejects.toMatchObject({ kind: 'unreachable' })
  // The empty record shows that the refusal comes before `fetch`, not from a failed request.
  expect(requests).toEqual([])
})

test('tells a time-out from a cancellation', async () => {
  vi.stubGlobal('fetch', (_: URL, { signal }: { signal: AbortSignal }) => {
    // An aborted signal fires no further `abort` event, so without this check the second call
    // would never settle.
    signal.throwIfAborted()
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  })
  const client = new HttpClient({ timeout: 1 })
  await expect(client.get(SERVICE)).rejects.toMatchObject({ kind: 'timeout', status: 0 })
  const signal = AbortSignal.abort()
  await expect(client.get(SERVICE, { signal })).rejects.toMatchObject({ kind: 'aborted' })
})

// A 409 whose body has a status of its own is an answer for the caller, not a failure.
test.each([
  [200, { status: 'ok', data: 1 }],
  [409, { status: 'tag_exists' }],
])('a service call gives the reply %i %j', async (status, body) => {
  answerWith(() => Response.json(body, { status }))
  expect(await callService(SERVICE)).toEqual(body)
})

test.each([
  [200, '<html>Sign in to this network</html>'],
  [401, { status: 'ok' }],
  [503, { status: 'busy' }],
])('a service call rejects the reply %i %j', async (status, body) => {
  answerWith(() => Response.json(body, { status }))
  await expect(callService(SERVICE)).rejects.toMatchObject({ status, body })
})
