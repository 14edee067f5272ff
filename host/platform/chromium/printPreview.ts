import { setTimeout as delay } from 'node:timers/promises'
import type { CDPSession } from 'puppeteer-core'

const PREVIEW_URL = 'chrome://print/'
const FOCUS_CHECK_MS = 200

/**
 * Takes away the link to the system's print dialog, and its key, as the browser itself does in a kiosk.
 * Nothing here could close that dialog, and the page would stand still behind it, unlocked. F7 would leave a question
 * about caret browsing over the window.
 */
const KEEP_TO_PREVIEW = `{
  onkeydown = (event) => event.key !== 'F7'
  const inner = (host, name) => host?.shadowRoot?.querySelector('print-preview-' + name)
  const sidebar = inner(document.querySelector('print-preview-app'), 'sidebar')
  Object.assign(inner(sidebar, 'link-container') ?? {}, { appKioskMode: true })
}`

const nextFocus = (known?: boolean) => `new Promise((resolve) => {
  const timer = setInterval(() => {
    ${KEEP_TO_PREVIEW}
    if (document.hasFocus() === ${known}) return
    clearInterval(timer)
    resolve(document.hasFocus())
  }, ${FOCUS_CHECK_MS})
})`

export interface PrintPreview {
  /** Undefined until it has been asked. */
  focused?: boolean
  cancelled: boolean
  cancel(): void
  closed: Promise<void>
}

/**
 * While a print preview is open, its page stands still and cannot say whether the window has the
 * focus, so the preview is asked instead. Answers the one that is open.
 */
export function watchPrintPreview(
  browser: CDPSession,
  onFocusChanged: (focused: boolean) => void,
): () => PrintPreview | undefined {
  let open: PrintPreview | undefined
  let preview: CDPSession | null | undefined

  async function follow(targetId: string): Promise<void> {
    const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
    preview = browser.connection()?.session(sessionId)
    while (preview && open && !preview.detached) {
      const question = { expression: nextFocus(open.focused), awaitPromise: true }
      // One that is still loading drops the question.
      const asked = preview.send('Runtime.evaluate', question)
      const answer = await asked.catch(() =>
        preview?.detached ? undefined : delay(FOCUS_CHECK_MS),
      )
      if (answer) onFocusChanged((open.focused = Boolean(answer.result.value)))
    }
  }

  /** Without the focus, it would not heed a key. */
  function cancel(this: PrintPreview): void {
    this.cancelled = true
    const expression = "chrome.send('dialogClose')"
    preview?.send('Runtime.evaluate', { expression }).catch(() => {})
  }

  browser.on('Target.targetInfoChanged', ({ targetInfo: { type, url, targetId } }) => {
    if (open || type !== 'page' || url !== PREVIEW_URL) return
    // It ends with the preview.
    const closed = follow(targetId)
      .catch(() => {})
      .finally(() => (open = undefined))
    open = { cancelled: false, cancel, closed }
  })
  return () => open
}
