import type { Browser, CDPSession } from 'puppeteer-core'
import type { HeaderRewriter } from '../web'
import { findWindow } from './findWindow'
import { rewriteHeaders, routePageRequests, type StillPicture } from './interception'
import { COOKIE_NAME, ORIGIN } from './loopbackServer'
import { refuseOtherPages } from './otherPages'
import { guardForeignFrame } from './pageLink'
import { watchPrintPreview, type PrintPreview } from './printPreview'

/** Also into frames of other sites, as the live chat's, which each have a session of their own. */
async function followFrames(session: CDPSession, openLink: (url: string) => void) {
  session.on('Page.windowOpen', ({ url, userGesture }) => userGesture && openLink(url))
  session.on('sessionattached', (frame) => {
    // One that has gone meanwhile needs neither.
    Promise.all([followFrames(frame, openLink), guardForeignFrame(frame)]).catch(() => {})
  })
  await Promise.all([
    session.send('Page.enable'),
    session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'iframe' }],
    }),
  ])
}

const PERMISSIONS = ['camera', 'microphone', 'geolocation', 'clipboard-read']

export interface BrowserSession {
  page: CDPSession
  topFrameId: string
  windowId: number
  /** The browser keeps the cookie in its network process, which may end before the window does. */
  giveCookie(): Promise<unknown>
  toggleDevTools(): Promise<void>
  openPreview(): PrintPreview | undefined
}

interface SessionOptions {
  token: string
  rewriter: HeaderRewriter | null
  isDevelopment: boolean
  openLink(url: string): void
  /** False when there is no such file. */
  prepareFile(url: string): Promise<boolean>
  stillPicture: StillPicture
  onFocusChanged(focused: boolean): void
  onClosed(): void
  onCrashed(): void
}

/** Takes over the browser's one window, and sees to it that there is never another. */
export async function takeOverWindow(
  browser: Browser,
  {
    token,
    rewriter,
    isDevelopment,
    openLink,
    prepareFile,
    stillPicture,
    ...events
  }: SessionOptions,
): Promise<BrowserSession> {
  const { onFocusChanged, onClosed, onCrashed } = events
  const root = await browser.target().createCDPSession()
  const target = await findWindow(browser, root)
  const page = await target.createCDPSession()
  const [{ frameTree }, { windowId }] = await Promise.all([
    page.send('Page.getFrameTree'),
    page.send('Browser.getWindowForTarget'),
  ])
  const topFrameId = frameTree.frame.id

  browser.on('disconnected', onClosed)
  browser.on('targetdestroyed', (destroyed) => destroyed === target && onClosed())
  page.on('Inspector.targetCrashed', onCrashed)
  const openPreview = watchPrintPreview(root, onFocusChanged)
  const toggleDevTools = await refuseOtherPages(root, {
    windowTargetId: topFrameId,
    isDevelopment,
    openLink,
  })

  const giveCookie = () =>
    page.send('Network.setCookie', {
      name: COOKIE_NAME,
      value: token,
      url: ORIGIN,
      httpOnly: true,
      sameSite: 'Strict',
    })

  await Promise.all([
    giveCookie(),
    // The host writes all files. The browser would save the page as it stands, by a dialog above the lock.
    root.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    followFrames(page, openLink),
    routePageRequests(page, topFrameId, prepareFile, stillPicture),
    rewriter && rewriteHeaders(root, rewriter),
    ...PERMISSIONS.map((name) =>
      root
        .send('Browser.setPermission', { origin: ORIGIN, permission: { name }, setting: 'granted' })
        .catch((error) => console.warn(`Could not grant "${name}":`, error)),
    ),
  ])
  return { page, topFrameId, windowId, giveCookie, toggleDevTools, openPreview }
}
