import type { CDPSession } from 'puppeteer-core'

/** Opens the address. Escape stops a page that is still loading, and would leave the window empty for good. */
export async function keepLoading(page: CDPSession, topFrameId: string, url: string) {
  let loaded = false
  page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    if (frameId === topFrameId && navigationType === 'reload') loaded = false
  })
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === topFrameId) loaded = false
  })
  page.on('Page.loadEventFired', () => void (loaded = true))
  page.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== topFrameId || loaded) return
    // A page that is stopped early may never get the keys, nor do those that follow it.
    page.send('Page.bringToFront').catch(() => {})
    page.send('Page.reload').catch(() => {})
  })
  // Until the first page is there, a reload would not lead to it.
  while ((await page.send('Page.navigate', { url })).errorText === 'net::ERR_ABORTED');
}
