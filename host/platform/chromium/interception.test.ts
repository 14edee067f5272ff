/*
 * Drives the picture interception with a fake session, to see in which order pictures are drawn
 * and answered.
 */
import { EventEmitter } from 'node:events'
import type { CDPSession } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { routePageRequests } from './interception'

/** A page that has asked the web for pictures of no known kind. */
class Page extends EventEmitter {
  readonly shown: string[] = []
  readCount = 0

  /**
   * A body comes as one piece, and an answered request is noted as its id and decoded body:
   * 'first' with '!' gives 'first!'.
   */
  async send(method: string, { requestId = '', body = '' } = {}) {
    if (method === 'IO.close') this.readCount++
    if (method === 'Fetch.fulfillRequest') this.shown.push(requestId + atob(body))
    return method === 'IO.read' ? { data: 'unknown', eof: true } : { stream: 'body' }
  }

  answerWithPicture(requestId: string): void {
    const request = { url: `http://pictures.test/${requestId}` }
    this.emit('Fetch.requestPaused', { requestId, request, responseStatusCode: 200 })
  }
}

test('the page is handed one picture to draw at a time, and the latest first', async () => {
  const page = new Page()
  const drawn: (() => void)[] = []
  const draw = () =>
    new Promise<string>((resolve) => drawn.push(() => resolve(`data:,${btoa('!')}`)))
  await routePageRequests(page as unknown as CDPSession, 'top', async () => true, draw)

  // Waiting for each body to be read fixes the order of arrival. 'first' is drawn at once, while
  // the other two queue.
  for (const [index, id] of ['first', 'second', 'third'].entries()) {
    page.answerWithPicture(id)
    await vi.waitFor(() => expect(page.readCount).toBe(index + 1))
  }
  for (const count of [1, 2, 3]) {
    await vi.waitFor(() => expect(drawn).toHaveLength(count))
    // The last entry is the one drawing still open, as earlier rounds have resolved those before
    // it.
    drawn.at(-1)?.()
    await vi.waitFor(() => expect(page.shown).toHaveLength(count))
  }
  expect(page.shown).toEqual(['first!', 'third!', 'second!'])
})
