import type { CDPSession } from 'puppeteer-core'

/** Escape stops a page that is still loading, and would leave the window empty for good. */
export function resumeLoads(page: CDPSession, topFrameId: string): void {
  let loaded = false
  page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    if (frameId === topFrameId && navigationType === 'reload') loaded = false
  })
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === topFrameId) loaded = false
  })
  page.on('Page.loadEventFired', () => void (loaded = true))
  page.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === topFrameId && !loaded) page.send('Page.reload').catch(() => {})
  })
}
