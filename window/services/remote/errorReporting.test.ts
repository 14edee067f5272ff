/*
 * Counts what reaches `fetch` for three configurations, to show that a report leaves only with a
 * service set and a release stage that is enabled.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { config } from '../config'
import { reportToErrorService } from './errorReporting'

const defaults = { ...config.errorReporting }

afterEach(() => {
  config.errorReporting = defaults
  vi.unstubAllGlobals()
})

test.each([
  ['no service', {}, 0],
  ['a development build', { url: 'https://errors.test', releaseStage: 'development' }, 0],
  ['a service', { url: 'https://errors.test' }, 1],
])('with %s, the reports sent are right', async (_case, settings, count) => {
  const sent: unknown[] = []
  vi.stubGlobal('fetch', async (_url: URL, { body }: { body: string }) => {
    sent.push(JSON.parse(body))
    // Even a failing service must not disturb the caller, who gets no promise to watch.
    return new Response(null, { status: 500 })
  })
  config.errorReporting = { ...defaults, ...settings }
  reportToErrorService('sync', 'Drive: failed')
  const report = expect.objectContaining({ apiKey: defaults.apiKey, message: 'Drive: failed' })
  // Nothing is awaited before this check, so the request has to reach `fetch` within the call
  // itself.
  expect(sent).toEqual(Array(count).fill(report))
})
