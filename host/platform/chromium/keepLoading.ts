import type { CDPSession } from 'puppeteer-core'

/** Opens the address. Escape stops a page that is still loading, and would leave the window empty for good. */
export function keepLoading(page: CDPSession, topFrameId: string, url: string): Promise<unknown> {
  let loaded = false
  /** Until then, there is nothing to reload. */
  let arrived = false
  const open = () => page.send('Page.navigate', { url })
  page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    if (frameId === topFrameId && navigationType === 'reload') loaded = false
  })
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== topFrameId) return
    loaded = false
    arrived = true
  })
  page.on('Page.loadEventFired', () => void (loaded = true))
  page.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== topFrameId || loaded) return
    const resumed = arrived ? page.send('Page.reload') : open()
    resumed.catch(() => {})
  })
  return open()
}
