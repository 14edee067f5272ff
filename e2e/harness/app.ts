import { chromium, type Browser, type Page } from '@playwright/test'
import type { ArgumentOf, RequestChannel, ResultOf, RidevaBridge } from '@shared/channels/table'
import { HostProcess } from './hostProcess'
import { Installation, type LaunchOptions } from './installation'

declare global {
  interface Window {
    ridevaBridge: RidevaBridge
  }
}

export const ORIGIN = 'http://rideva-assets.localhost'

/** tsx wraps named functions in this helper, also those that a script sends to the page. */
const NAME_HELPER = 'void (globalThis.__name = (target) => target)'

/** The real, built application on a temporary installation of its own. */
export class App {
  /** The window. A restart gives a new one. */
  page!: Page
  host!: HostProcess
  /** Console errors and uncaught exceptions of the window, over all restarts. */
  readonly errors: string[] = []
  private browser: Browser | undefined

  constructor(readonly installation: Installation) {}

  get userData(): string {
    return this.installation.userData
  }

  /** An empty folder for the test's own files. */
  get files(): string {
    return this.installation.files
  }

  async start(args: string[] = []): Promise<Page> {
    const { host, endpoint } = await HostProcess.start(this.installation, args)
    this.host = host
    // Without `isLocal`, files given to the page would be copies that have no path.
    this.browser = await chromium.connectOverCDP(endpoint, { isLocal: true, timeout: 120_000 })
    const [context] = this.browser.contexts()
    if (!context) throw new Error('The browser has no profile')
    this.page = context.pages()[0] ?? (await context.waitForEvent('page'))
    await this.watch(this.page)
    await this.page.waitForFunction(
      () => {
        const [loading] = performance.getEntriesByType('navigation')
        // A page that was stopped is complete, too, but will be loaded anew.
        return 'ridevaBridge' in window && (loading as PerformanceNavigationTiming).loadEventEnd > 0
      },
      null,
      { timeout: 120_000 },
    )
    await this.page.addInitScript(NAME_HELPER)
    await this.page.evaluate(NAME_HELPER)
    return this.page
  }

  private async watch(page: Page): Promise<void> {
    const [messages, exceptions] = await Promise.all([page.consoleMessages(), page.pageErrors()])
    const earlier = messages.filter((message) => message.type() === 'error')
    this.errors.push(...earlier.map((message) => message.text()), ...exceptions.map(String))
    page.on('console', (message) => message.type() === 'error' && this.errors.push(message.text()))
    page.on('pageerror', (error) => this.errors.push(String(error)))
    // With a listener, Playwright leaves the close guard's dialog for the host to answer.
    page.on('dialog', () => {})
  }

  /** Quits cleanly; with "SIGKILL", as in a crash. */
  async quit(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    const browser = this.browser
    const browserGone =
      browser?.isConnected() && new Promise((resolve) => browser.once('disconnected', resolve))
    await this.host?.stop(signal)
    await browserGone
  }

  /** Waits for the host's end after what closes the window, which may be gone before it is reported as done. */
  async exitsAfter(lastAction: Promise<unknown>): Promise<number | null> {
    await lastAction.catch(() => {})
    return this.host.exited
  }

  async restart(): Promise<Page> {
    await this.quit()
    return this.start()
  }

  /** Starts a second process on the same installation, and answers its exit code. */
  launchAgain(...args: string[]): Promise<number | null> {
    return new HostProcess(this.installation, args).exited
  }

  /** Answers the next open or save dialog; no path cancels it. Call this before it opens. */
  answerDialog(...paths: string[]): Promise<void> {
    return this.installation.answerDialog(paths)
  }

  /** The addresses handed to the system so far. */
  openedLinks(): string[] {
    return this.installation.openedLinks()
  }

  invoke<C extends RequestChannel>(channel: C, argument: ArgumentOf<C>): Promise<ResultOf<C>> {
    const call = [channel, argument] as unknown as [never, never]
    return this.page.evaluate((args) => window.ridevaBridge.invoke(...args), call)
  }

  /** A headless window always has the focus; this makes it report otherwise. */
  setFocused(focused: boolean): Promise<unknown> {
    return this.page.evaluate(
      `document.hasFocus = () => ${focused}; dispatchEvent(new Event('${focused ? 'focus' : 'blur'}'))`,
    )
  }

  /** Quits and removes the installation. */
  async dispose(): Promise<void> {
    await this.quit()
    await this.installation.remove()
  }
}

/** For scripts and benchmarks, which call `dispose` themselves. Scenarios use the fixtures. */
export async function launchApp(options: LaunchOptions = {}): Promise<App> {
  const app = new App(await Installation.create(options))
  try {
    await app.start()
    return app
  } catch (error) {
    await app.dispose()
    throw error
  }
}
