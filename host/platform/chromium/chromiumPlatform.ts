/*
 * Joins an installed browser, a loopback server and the system helpers into one desktop platform.
 * The bridge has to be connected before a window is opened. Opening returns the window at once,
 * while the server starts, the browser is launched with its port, the session takes the window
 * over and the page loads, in that order. The variables at the top of the function are shared by
 * all these parts, so a call that comes before the window exists is either remembered there or
 * does nothing.
 */
import { EventEmitter } from 'node:events'
import type { Settings } from '@shared/config/publicConfig'
import type { Browser } from 'puppeteer-core'
import { startFailureText } from '../../disk/unwritable'
import type { DesktopPlatform, ThemeSource } from '../desktopPlatform'
import { coreLocation } from '../system/coreLocation'
import { systemCredentials } from '../system/credentials'
import { proxyFetch } from '../system/proxyFetch'
import { windowsHello } from '../system/windowsHello'
import type { BridgeHost, HeaderRewriter, PrivateScheme, SchemeHandler } from '../web'
import type { WindowOptions } from '../window'
import { createApplication } from './application'
import { launchBrowser } from './browser'
import { takeOverWindow } from './browserSession'
import { ChromiumWindow } from './chromiumWindow'
import { popUpMenu } from './contextMenu'
import { createDialogs } from './dialogs'
import { ORIGIN, startLoopbackServer } from './loopbackServer'

/** The desktop as Node and an installed browser can give it. It lives as long as its one window. */
export function createChromiumPlatform(isProduction: boolean, settings: Settings): DesktopPlatform {
  const events = new EventEmitter()
  const schemes = new Map<PrivateScheme, SchemeHandler>()
  const shortcuts = new Map<string, () => void>()
  let bridge: BridgeHost | null = null
  let rewriter: HeaderRewriter | null = null
  let browser: Browser | null = null
  let window: ChromiumWindow | null = null
  let theme: ThemeSource = 'system'

  const app = createApplication({
    isProduction,
    events,
    closeBrowser: async () => browser?.close(),
    applyTheme(source) {
      theme = source
      window?.setTheme(source)
    },
  })

  function openWindow(options: WindowOptions): ChromiumWindow {
    // The window and its session take the bridge here, so one connected later would not reach
    // them.
    if (!bridge) throw new Error('The bridge must be connected before a window opens')
    const { openLink } = bridge
    const onFocusChanged = (focused: boolean) => events.emit('focusChanged', focused)
    const opened = new ChromiumWindow(options, { bridge, shortcuts, onFocusChanged, onClosed })

    function onClosed(): void {
      // The window and the session can both report the end. The first report clears `window`, so a
      // second one stops here and the callbacks run once.
      if (window !== opened) return
      window = null
      options.onClosed()
      events.emit('windowClosed')
      app.quit()
    }

    const onCrashed = () => void app.abort('The window has crashed')

    async function load(): Promise<void> {
      // The server needs this before there is a session to give cookies. It calls through an arrow
      // that reads the variable each time: during the launch it gets undefined, afterwards the
      // session's answer.
      let giveCookie = async (): Promise<unknown> => undefined
      const { port, token } = await startLoopbackServer(schemes, () => giveCookie())
      const { userDataFolder } = app
      browser = await launchBrowser({
        userDataFolder,
        serverPort: port,
        size: options,
        settings,
      })
      const session = await takeOverWindow(browser, {
        token,
        rewriter,
        isDevelopment: options.devTools,
        openLink,
        async prepareFile(url) {
          // Asks the handler directly, for the headers alone. With no handler registered the
          // answer is undefined, which counts as false.
          const answer = await schemes.get('rideva-files')?.(new Request(url, { method: 'HEAD' }))
          return !!answer?.ok
        },
        stillPicture: opened.stillPicture,
        onFocusChanged,
        onClosed,
        onCrashed,
      })
      giveCookie = session.giveCookie
      // A theme applied while the browser was starting found no session to send it to, so the
      // latest one is handed over here.
      await opened.load(session, theme)
    }

    // Set before loading begins, so that an end reported during the launch passes the check in
    // `onClosed`.
    window = opened
    load().catch((error: Error) =>
      app.abort(`The window could not be opened: ${startFailureText(error, app.userDataFolder)}`),
    )
    return opened
  }

  return {
    app,
    openWindow,
    web: {
      origin: ORIGIN,
      handleScheme: (scheme, handler) => void schemes.set(scheme, handler),
      connectBridge: (host) => void (bridge = host),
      // Read once, when the session takes the window over. A rewriter given later does not reach
      // that window.
      rewriteHeaders: (given) => void (rewriter = given),
      clearCache: async () => window?.clearCache(),
    },
    menus: {
      setApplicationMenu() {},
      setDockMenu() {},
      setJumpList: () => 'unavailable',
      popUp: (items) => void (window && popUpMenu(window, items)),
      registerShortcut(accelerator, action) {
        // The window holds this same map and looks the action up at each press; the page needs
        // only the new list of keys. Registering the same keys again replaces the action.
        shortcuts.set(accelerator, action)
        window?.updatePage()
      },
      unregisterShortcut(accelerator) {
        shortcuts.delete(accelerator)
        window?.updatePage()
      },
    },
    dialogs: createDialogs(() => window?.document),
    // The browser keeps its dictionaries to itself.
    spelling: {
      availableLanguages: () => [],
      languages: () => [],
      setLanguages() {},
      addToDictionary() {},
      // Without a window nothing is kept: a new one starts from the `spellcheck` in its options.
      setEnabled: (spellcheck) => window?.updatePage({ spellcheck }),
    },
    biometrics: {
      ...windowsHello,
      hasTouchId: () => false,
      promptTouchId: () => Promise.reject(new Error('Touch ID is unavailable')),
    },
    // The window has been granted both devices; the system asks the browser, not the host.
    mediaAccess: {
      ask: async () => true,
      status: (type) => (type === 'screen' ? null : 'granted'),
    },
    updates: { listen() {}, async checkAndNotify() {} },
    location: coreLocation,
    credentials: systemCredentials,
    fetch: proxyFetch,
  }
}
