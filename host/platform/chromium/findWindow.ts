import type { Browser, CDPSession, Protocol, Target } from 'puppeteer-core'
import { LAUNCH_PATH, ORIGIN } from './loopbackServer'

const url = ORIGIN + LAUNCH_PATH

/**
 * The page on which the browser starts. Escape, pressed while it loads, leaves one without an address, which the
 * driver does not show.
 */
export async function findWindow(browser: Browser, root: CDPSession): Promise<Target> {
  let found = false
  let reopening = false

  async function reopen({ targetId }: Protocol.Target.TargetInfo): Promise<void> {
    const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
    const page = root.connection()?.session(sessionId)
    // Escape ends this, too. Once the window is found, it has another page to open.
    while (!found) {
      const answer = await page?.send('Page.navigate', { url })
      if (answer?.errorText !== 'net::ERR_ABORTED') break
    }
    await root.send('Target.detachFromTarget', { sessionId })
  }

  async function follow({ targetInfo }: { targetInfo: Protocol.Target.TargetInfo }) {
    if (found || reopening || targetInfo.type !== 'page' || targetInfo.url) return
    reopening = true
    await reopen(targetInfo).catch(console.error)
    reopening = false
  }

  root.on('Target.targetCreated', follow)
  root.on('Target.targetInfoChanged', follow)
  await root.send('Target.setDiscoverTargets', { discover: true })
  const target = await browser.waitForTarget((each) => each.url() === url, { timeout: 120_000 })
  found = true
  root.off('Target.targetCreated', follow)
  root.off('Target.targetInfoChanged', follow)
  await root.send('Target.setDiscoverTargets', { discover: false })
  return target
}
