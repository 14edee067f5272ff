/*
 * Reports a page view of the host process to Google Analytics. The factory draws a client id and a
 * session id once, and the function it returns sends that same pair with each report, so repeated
 * calls count as one session of one client.
 */
import { randomUUID } from 'node:crypto'
import type { HostContext } from './context'

const COLLECT_URL = 'https://www.google-analytics.com/mp/collect'

/** Sends a page view by the GA4 Measurement Protocol; nothing without an id and a secret. */
export function createPageViewReporter({ platform, secrets, settings }: HostContext) {
  const clientId = randomUUID()
  const sessionId = randomUUID()

  return async (): Promise<void> => {
    const measurementId = settings.RIDEVA_ANALYTICS_ID
    if (!measurementId || !secrets.googleAnalyticsSecret) return
    const url = new URL(settings.RIDEVA_ANALYTICS_URL || COLLECT_URL)
    url.searchParams.set('measurement_id', measurementId)
    url.searchParams.set('api_secret', secrets.googleAnalyticsSecret)
    const params = { session_id: sessionId, page_title: `Desktop Main: ${platform.app.os}` }
    // The answer is not examined, but a rejected fetch passes on to the caller.
    await platform.fetch(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ client_id: clientId, events: [{ name: 'page_view', params }] }),
    })
  }
}
