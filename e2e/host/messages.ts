import type { Page } from '@playwright/test'
import type { MessageChannel } from '@shared/channels/table'

/** Starts listening in the window; the answer reads the payloads received so far. */
export async function recordMessages(page: Page, channel: MessageChannel) {
  const received = await page.evaluateHandle((name) => {
    const payloads: unknown[] = []
    window.ridevaBridge.on(name, (payload) => payloads.push(payload))
    return payloads
  }, channel)
  return () => received.jsonValue()
}
