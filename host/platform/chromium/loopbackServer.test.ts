/*
 * Runs the real server with a handler that answers with the length of the address it was given.
 */
import { expect, test } from 'vitest'
import type { SchemeHandler } from '../web'
import { COOKIE_NAME, startLoopbackServer } from './loopbackServer'

test('the window can load an address anew that holds all that was searched for', async () => {
  const page: SchemeHandler = async (request) => new Response(String(request.url.length))
  const { port, token } = await startLoopbackServer(
    new Map([['rideva-assets', page]]),
    async () => {},
  )
  // Far beyond Node's default limit for headers, so this passes only because the server raises it.
  const search = 'a'.repeat(2_000_000)
  const answer = await fetch(`http://127.0.0.1:${port}/search/results?query=${search}`, {
    headers: { cookie: `${COOKIE_NAME}=${token}` },
  })
  expect(answer.status).toBe(200)
  expect(Number(await answer.text())).toBeGreaterThan(search.length)
})
