import { setTimeout as delay } from 'node:timers/promises'
import type { CDPSession } from 'puppeteer-core'

const PREVIEW_URL = 'chrome://print/'
const FOCUS_CHECK_MS = 1000

/**
 * While a print preview is open, its page stands still and cannot say whether the window has the
 * focus, so the preview is asked instead. Answers whether one is open.
 */
export function watchPrintPreview(
  browser: CDPSession,
  onFocusChanged: (focused: boolean) => void,
): () => boolean {
  let open = false

  async function follow(targetId: string): Promise<void> {
    const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
    const preview = browser.connection()?.session(sessionId)
    let focused: boolean | undefined
    while (preview) {
      const { result } = await preview.send('Runtime.evaluate', {
        expression: 'document.hasFocus()',
      })
      if (result.value !== focused) onFocusChanged((focused = Boolean(result.value)))
      await delay(FOCUS_CHECK_MS)
    }
  }

  browser.on('Target.targetInfoChanged', ({ targetInfo: { type, url, targetId } }) => {
    if (open || type !== 'page' || url !== PREVIEW_URL) return
    open = true
    // It ends with the preview.
    follow(targetId)
      .catch(() => {})
      .finally(() => (open = false))
  })
  return () => open
}
