import type { Browser, CDPSession, Protocol, Target } from 'puppeteer-core'
import { LAUNCH_PATH, ORIGIN } from './loopbackServer'

const url = ORIGIN + LAUNCH_PATH

/**
 * The page on which the browser starts. Escape, pressed while it loads, leaves one without an address, which the
 * driver does not show.
 */
export async function findWindow(browser: Browser, root: CDPSession): Promise<Target> {
  async function reopen({ targetId }: Protocol.Target.TargetInfo): Promise<void> {
    const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
    const page = root.connection()?.session(sessionId)
    // Escape ends this, too.
    while ((await page?.send('Page.navigate', { url }))?.errorText === 'net::ERR_ABORTED');
    await page?.detach()
  }
  root.on('Target.targetCreated', ({ targetInfo }) => {
    if (targetInfo.type === 'page' && !targetInfo.url) reopen(targetInfo).catch(console.error)
  })
  await root.send('Target.setDiscoverTargets', { discover: true })
  const target = await browser.waitForTarget((each) => each.url() === url, { timeout: 120_000 })
  root.removeAllListeners('Target.targetCreated')
  await root.send('Target.setDiscoverTargets', { discover: false })
  return target
}
