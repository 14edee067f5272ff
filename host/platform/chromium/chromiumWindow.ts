import { setTimeout as delay } from 'node:timers/promises'
import { PAGES_URL } from '@shared/config/addresses'
import type { CDPSession, Protocol } from 'puppeteer-core'
import type { ThemeSource } from '../desktopPlatform'
import type { BridgeHost } from '../web'
import type { AppWindow, TitleBarOverlay, WindowOptions } from '../window'
import { isHeadless } from './browser'
import type { BrowserSession } from './browserSession'
import { ORIGIN } from './loopbackServer'
import { linkToPage, type TopDocument } from './pageLink'
import type { PageMessage, PageState } from './protocol'
import { keepLoading } from './keepLoading'

/** A busy computer may well take ten seconds. */
const HUNG_AFTER_MS = 30_000

const LONGEST_CLOSING_MS = 3000
const CHECK_MS = 20

/** The browser's own, which would take the next words with them. */
const DEV_TOOLS_KEYS = ['F12', ...['I', 'J', 'C'].map((key) => `CommandOrControl+Shift+${key}`)]

/** The browser's own, whose question would take the keys that follow: an Enter among them closes the window. */
const CLOSE_KEYS = [
  'CommandOrControl+W',
  'CommandOrControl+Shift+W',
  'CommandOrControl+F4',
  'Alt+F4',
]

async function until(holds: () => Promise<boolean>): Promise<void> {
  const end = Date.now() + LONGEST_CLOSING_MS
  while (!(await holds()) && Date.now() < end) await delay(CHECK_MS)
}

export interface WindowOwner {
  bridge: BridgeHost
  shortcuts: Map<string, () => void>
  onFocusChanged(focused: boolean): void
  onClosed(): void
}

/** The browser's application window. It cannot be hidden, flash or show an edited mark. */
export class ChromiumWindow implements AppWindow {
  document: TopDocument | null = null
  private session: BrowserSession | null = null
  private readonly pageState: Omit<PageState, 'shortcuts'>
  private closable = true
  private reloading = false
  private hasAllInput = false
  private edited = false
  private minimized = false
  private closingMenu = false

  constructor(
    private readonly options: WindowOptions,
    private readonly owner: WindowOwner,
  ) {
    this.pageState = { spellcheck: options.spellcheck, titleBarColor: null }
  }

  async load(session: BrowserSession, theme: ThemeSource): Promise<void> {
    const { page, topFrameId } = session
    this.session = session
    this.setTheme(theme)
    this.guardUnloads(page, topFrameId)
    await linkToPage(page, topFrameId, (message, sender) => this.receive(message, sender))
    await keepLoading(page, topFrameId, this.options.url.replace(PAGES_URL, `${ORIGIN}/`))
    if (this.options.devTools) this.toggleDevTools()
  }

  async clearCache(): Promise<void> {
    await this.session?.page.send('Network.clearBrowserCache')
  }

  /** A page may be told to close before it has received the last keys, so it is asked again. */
  private guardUnloads(page: CDPSession, topFrameId: string): void {
    page.on('Page.frameRequestedNavigation', ({ frameId, reason }) => {
      if (frameId === topFrameId) this.reloading = reason === 'reload'
    })
    page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      // Other pages are refused, and routes change within the document.
      if (frameId === topFrameId) this.reloading = !/sameDocument/i.test(navigationType)
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      // A page that is being printed stands still, and takes no keys.
      const isAsked = this.reloading || this.hasAllInput || this.session?.openPreview()
      // What is being written outlasts a reload. One that is refused would be resumed without end.
      const accept = Boolean(this.reloading || (isAsked && this.closable))
      // With the developer tools open, the browser asks again after a yes.
      this.hasAllInput = accept && !this.reloading
      this.reloading = false
      this.command(page.send('Page.handleJavaScriptDialog', { accept }))
      if (!isAsked) void this.closeOnceHeard()
      else if (!accept) this.options.onCloseRefused()
    })
  }

  private async closeOnceHeard(): Promise<void> {
    const hangs = delay(HUNG_AFTER_MS, true, { ref: false })
    // A page that hangs would not answer the second time either.
    if (await Promise.race([this.document?.call('inputHandled'), hangs])) return this.close()
    if (!this.closable) return this.options.onCloseRefused()
    this.hasAllInput = true
    this.command(this.session?.page.send('Page.close'))
  }

  private async receive(message: PageMessage, sender: TopDocument): Promise<void> {
    const { bridge, shortcuts, onFocusChanged } = this.owner
    switch (message.type) {
      case 'invoke': {
        const outcome = await bridge.invoke(message.channel, message.argument).then(
          (result) => ({ result }),
          (error) => ({ error: error instanceof Error ? error.message : String(error) }),
        )
        return sender.settle(message.id, outcome)
      }
      case 'pathForFile':
        return sender.settle(message.id, { result: await sender.pathOfFile(message.id) })
      case 'send':
        return bridge.send(message.signal, message.payload)
      case 'openLink':
        return bridge.openLink(message.url)
      case 'focus':
        return this.closingMenu ? undefined : onFocusChanged(message.focused)
      case 'visibility':
        return this.visibilityChanged(message.visible)
      case 'shortcut':
        if (CLOSE_KEYS.includes(message.accelerator)) return this.closeOnceHeard()
        return shortcuts.get(message.accelerator)?.()
      case 'resize':
        return this.resized()
      case 'loaded':
        // Going back must not lead to the empty page on which the browser started.
        if (!this.document) this.command(this.session?.page.send('Page.resetNavigationHistory'))
        this.document = sender
        this.closable = true
        this.reloading = this.hasAllInput = false
        return this.updatePage()
    }
  }

  /** The browser gives the keys to nothing in a window that comes back from being minimized. */
  private async visibilityChanged(visible: boolean): Promise<void> {
    if (visible && this.minimized) this.focus()
    this.minimized = !visible && (await this.isMinimized())
  }

  /** One that closes is hidden too, and no longer tells its state. */
  private async isMinimized(): Promise<boolean> {
    return (await this.state().catch(() => null)) === 'minimized'
  }

  private async resized(): Promise<void> {
    const { minWidth, minHeight, onResize } = this.options
    const { width = minWidth, height = minHeight, windowState } = await this.bounds()
    const size = { width: Math.max(width, minWidth), height: Math.max(height, minHeight) }
    const isTooSmall = width < minWidth || height < minHeight
    // One that fills a small screen would reach beyond it.
    if (!isHeadless && isTooSmall && windowState === 'normal') this.setBounds(size)
    // The lock reloads the page, which then does not tell that a film no longer fills the screen.
    if (windowState !== 'fullscreen') onResize(size)
  }

  /** A command fails only when the window is going or the system declines; neither matters. */
  private command(sent: Promise<unknown> | undefined): void {
    sent?.catch(() => {})
  }

  private async bounds(): Promise<Protocol.Browser.Bounds> {
    if (!this.session) return {}
    const { page, windowId } = this.session
    return (await page.send('Browser.getWindowBounds', { windowId })).bounds
  }

  private setBounds(bounds: Protocol.Browser.Bounds): void {
    if (!this.session) return
    const { page, windowId } = this.session
    this.command(page.send('Browser.setWindowBounds', { windowId, bounds }))
  }

  updatePage(change: Partial<PageState> = {}): void {
    Object.assign(this.pageState, change)
    const refused = this.options.devTools ? [] : DEV_TOOLS_KEYS
    const shortcuts = [...this.owner.shortcuts.keys(), ...CLOSE_KEYS, ...refused]
    void this.document?.call('update', { ...this.pageState, shortcuts })
  }

  setTheme(source: ThemeSource): void {
    const features = [{ name: 'prefers-color-scheme', value: source === 'system' ? '' : source }]
    this.command(this.session?.page.send('Emulation.setEmulatedMedia', { features }))
  }

  /** Runs one of the browser's editing commands on the focused frame. */
  edit(command: string): void {
    const event = { type: 'rawKeyDown' as const, commands: [command] }
    this.command(this.session?.page.send('Input.dispatchKeyEvent', event))
  }

  /** The browser tells the desktop of a selection only if a key or the mouse has made it. */
  private async selectBlank(): Promise<void> {
    await this.document?.call('selectBlankAtHostKey')
    this.command(this.session?.page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown' }))
  }

  post(channel: string, payload: unknown): void {
    void this.document?.call('deliver', channel, payload)
  }

  close(): void {
    if (this.closable) this.owner.onClosed()
    else this.options.onCloseRefused()
  }

  async state() {
    const { windowState } = await this.bounds()
    return windowState === 'minimized' || windowState === 'maximized' ? windowState : 'normal'
  }

  private async closePreview(): Promise<void> {
    const preview = this.session?.openPreview()
    if (!preview || preview.cancelled) return
    const wasFocused = preview.focused
    preview.cancel()
    const stays = await Promise.race([preview.closed, delay(LONGEST_CLOSING_MS, true)])
    if (stays) this.command(this.session?.page.send('Page.reload'))
    await preview.closed
    // The browser raises the window whose preview closes, and would take what is typed elsewhere.
    if (wasFocused) return
    this.minimize()
    // The lock is loading the page anew, which may not tell.
    this.minimized = true
  }

  /**
   * It shows the words that were selected, and outlasts their page, but not the window's focus. A window that is
   * restored too soon never loses that, and one that is raised too soon gets no keys.
   */
  private async closeBrowserMenu(): Promise<void> {
    if (this.closingMenu || !(await this.document?.call('hasBrowserMenu'))) return
    const hasFocus = async () => Boolean(await this.document?.call('regainFocus'))
    // Its user is there and may be typing the passcode: the page would take them to be away, and load anew.
    this.closingMenu = true
    this.minimize()
    await until(async () => !(await this.document?.call('hasFocus')))
    this.restore()
    await until(async () => !(await this.isMinimized()))
    this.focus()
    await until(hasFocus)
    this.closingMenu = false
    this.owner.onFocusChanged(await hasFocus())
  }

  toggleDevTools = () => void this.session?.toggleDevTools().catch(console.error)
  focus = () => this.command(this.session?.page.send('Page.bringToFront'))
  minimize = () => this.setBounds({ windowState: 'minimized' })
  maximize = () => this.setBounds({ windowState: 'maximized' })
  restore = () => this.setBounds({ windowState: 'normal' })
  setClosable = (closable: boolean) => void (this.closable = closable)
  setTitleBarOverlay = ({ color }: TitleBarOverlay) => this.updatePage({ titleBarColor: color })
  cursorPoint = async () => (await this.document?.call('pointer')) ?? null
  stillPicture = async (address: string) => this.document?.call('stillPicture', address)
  isDocumentEdited = () => this.edited
  setDocumentEdited = (edited: boolean) => void (this.edited = edited)
  show(): void {}
  closeSurfaces = () => {
    // It takes all keys, also the one by which the lock clears the selection.
    void this.document?.call('closeMenu')
    void this.closePreview()
    void this.closeBrowserMenu()
  }
  clearSelection = () => void this.selectBlank()
  flashFrame(): void {}
  replaceMisspelling(): void {}
}
