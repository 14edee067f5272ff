import type { CDPSession } from 'puppeteer-core'
import { hasComeBack } from './externalLinks'
import { ORIGIN } from './loopbackServer'

const isDevTools = ({ url }: { url: string }) => url.startsWith('devtools:')

interface OtherPagesOptions {
  /** The page of the application's own window. */
  windowTargetId: string
  /** Leaves the developer tools to the browser's own keys and menus too. */
  isDevelopment: boolean
  openLink(url: string): void
}

/**
 * Sees to it that the browser never shows a page beside the window's own. No switch turns off every
 * key and menu that opens one, and at the lock screen the developer tools would read the journal.
 * Answers the function by which the host itself opens and closes those tools.
 */
export async function refuseOtherPages(
  browser: CDPSession,
  { windowTargetId, isDevelopment, openLink }: OtherPagesOptions,
): Promise<() => Promise<void>> {
  const readingContexts = new Set<string | undefined>()
  /** The page of the developer tools that the host last opened. */
  let hostsDevTools = Promise.resolve('')

  const close = (targetId: string) =>
    browser.send('Target.closeTarget', { targetId }).catch(console.error)

  /** A page waits for the driver at first. If it were closed by then, the one that opened it would stand still for good. */
  async function closeOpened(targetId: string): Promise<void> {
    try {
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
      await browser.connection()?.session(sessionId)?.send('Runtime.runIfWaitingForDebugger')
    } finally {
      await close(targetId)
    }
  }

  /** Without the journal's storage and cookie, since this window has an address bar. */
  async function showApart(url: string): Promise<void> {
    const { browserContextId } = await browser.send('Target.createBrowserContext', {
      disposeOnDetach: true,
    })
    readingContexts.add(browserContextId)
    await browser.send('Target.createTarget', { url, browserContextId, newWindow: true })
  }

  browser.on('Target.targetCreated', async ({ targetInfo }) => {
    const { targetId, type, url, browserContextId, openerId } = targetInfo
    if (isDevTools(targetInfo)) {
      if (!isDevelopment && (await hostsDevTools) !== targetId) void close(targetId)
      return
    }
    if (type !== 'page' || targetId === windowTargetId) return
    if (readingContexts.has(browserContextId)) return
    if (openerId) closeOpened(targetId).catch(console.error)
    else void close(targetId)
    if (!/^https?:/.test(url) || url.startsWith(ORIGIN)) return
    if (hasComeBack(url)) showApart(url).catch(console.error)
    else openLink(url)
  })
  await browser.send('Target.setDiscoverTargets', { discover: true })

  return async function toggleDevTools() {
    const { targetInfos } = await browser.send('Target.getTargets')
    const open = targetInfos.find(isDevTools)
    if (open) return void (await close(open.targetId))
    hostsDevTools = browser.send('Target.openDevTools', { targetId: windowTargetId }).then(
      (opened) => opened.targetId,
      (error) => {
        console.error(error)
        return ''
      },
    )
  }
}
