/*
 * Builds the desktop application from its parts and fixes the order in which they start. Secrets
 * come first because they hold the key for the settings store, which the window then reads. A
 * shared context gives the request, storage and menu modules their channels and lets them add
 * hooks for quitting and resetting. Channels and features are registered before the application is
 * awaited, and the window is created only after the pages and the bridge are connected. Later
 * events reach the parts through listeners set up along the way.
 */
import { join } from 'node:path'
import type { PublicConfig, Settings } from '@shared/config/publicConfig'
import { z } from 'zod'
import { keepSpareRoom } from '../disk/spareRoom'
import { requireRoom } from '../disk/unwritable'
import type { DesktopPlatform } from '../platform/desktopPlatform'
import { Channels } from './channels'
import type { HostContext } from './context'
import { jumpActionIn, listenForLaunches, SIGN_IN_SCHEME, startCallbackListener } from './launches'
import { createAccelerators } from './menus/accelerators'
import { buildApplicationMenu } from './menus/applicationMenu'
import { registerContextMenuChannel } from './menus/contextMenu'
import { openOutside } from './openOutside'
import { registerCommandChannel } from './requests/commands'
import { registerWindowsHelloChannel } from './requests/permissions'
import { registerRetrieveChannels } from './requests/retrieve'
import { registerZuzoProxy } from './requests/zuzoProxy'
import { registerDraftChannels } from './storage/drafts'
import { registerLogChannels } from './storage/logFiles'
import { loadSecrets } from './storage/secrets'
import { SettingsStore } from './storage/settingsStore'
import { registerStoreChannels } from './storage/storeChannels'
import { startAutoLock } from './window/autoLock'
import { createHeaderRewriter } from './window/headers'
import { MainWindow } from './window/mainWindow'
import { servePages } from './window/pages'
import { createSignalHandler } from './window/signals'
import { WindowLock } from './windowLock'

/**
 * A hook reports trouble by rejecting. The flag tells it whether the application is ending because
 * of a failure, and it is false during a reset.
 */
type Hook = (hasFailed: boolean) => Promise<void>

interface HostOptions {
  platform: DesktopPlatform
  config: PublicConfig
  settings: Settings
  /**
   * Started one after the other in list order. Each may register channels and hooks through the
   * context.
   */
  features: ((context: HostContext) => void | Promise<void>)[]
}

/** Runs every hook, whichever fail, and answers whether all succeeded. */
async function runHooks(hooks: Hook[], failureLabel: string, hasFailed = false): Promise<boolean> {
  let succeeded = true
  for (const hook of hooks) {
    // Hooks run in sequence, in the order they were added. A failure changes the final answer but
    // not the flag passed to later hooks.
    await hook(hasFailed).catch((error) => {
      console.error(failureLabel, error)
      succeeded = false
    })
  }
  return succeeded
}

/**
 * Joins the page side to the host: page files, response headers and the bridge. It has to run
 * before the first window is created, because that window's page depends on all three.
 */
function connectWeb(context: HostContext, mainWindow: MainWindow, devServer?: string): void {
  const { platform, channels, config } = context
  const { app, web } = platform
  const handleSignal = createSignalHandler(context, mainWindow)
  const pagesFolder = join(app.appFolder, '.output', 'public')

  web.handleScheme('rideva-assets', servePages(pagesFolder, config, devServer))
  web.rewriteHeaders(createHeaderRewriter(web.origin))
  web.connectBridge({
    invoke: (channel, argument) => channels.invoke(channel, argument),
    // Signals have no reply, so a failure can only be logged here.
    send: (signal, payload) => void handleSignal(signal, payload).catch(console.error),
    openLink(link) {
      // Values that are not strings become ''. The slash in the comparison below marks the end of
      // our origin, so a longer host name that merely begins the same way is not taken for ours.
      const url = z.string().catch('').parse(link)
      // A link within a text, which would show the system's browser an address of our own.
      if (!url.startsWith(`${web.origin}/`)) openOutside(app, url)
    },
  })
}

/** The whole start-up. It rejects, before anything is written, when keys or settings are unreadable. */
export async function startHost({ platform, config, settings, features }: HostOptions) {
  const { app } = platform
  const { userDataFolder } = app
  // First of all, so that a second process never touches the files of the first.
  if (!(await app.requestSingleInstance())) {
    console.log(`${app.name} is already running`)
    // Leaves before secrets, store or window exist, so this process has nothing to clean up.
    return app.quit()
  }
  app.registerLinkScheme(SIGN_IN_SCHEME)

  const secrets = await loadSecrets(userDataFolder, platform.credentials, settings)
  console.log(`Native Module Version: ${secrets.version}`)
  // Depends on the key from the secrets above, so the two steps cannot be swapped.
  const store = await SettingsStore.open(userDataFolder, secrets.encryptionKey)
  // A packaged application ignores the setting and shows its own pages.
  const devServer = app.isPackaged ? undefined : settings.RIDEVA_DEV_SERVER
  // The arrow function is needed because unregisterAccelerators is declared further down. Calling
  // it before that line would throw, so no window may be created earlier.
  const mainWindow = new MainWindow(platform, store, Boolean(devServer), () =>
    unregisterAccelerators(),
  )
  // Windows passes a jump-list choice as a launch argument. It waits here until the page is ready
  // to receive it.
  if (app.os === 'win32') mainWindow.pendingAction = jumpActionIn(app.args)

  const quitHooks: Hook[] = []
  const resetHooks: Hook[] = []
  const context: HostContext = {
    platform,
    userDataFolder,
    secrets,
    config,
    settings,
    channels: new Channels(),
    windowLock: new WindowLock(),
    post: (channel, payload) => mainWindow.post(channel, payload),
    // A function and not a value, since on macOS the window can close and another can take its
    // place.
    mainWindow: () => mainWindow.current,
    onPageLoad: (listener) => void mainWindow.pageLoadListeners.push(listener),
    onQuit: (hook) => void quitHooks.push(hook),
    onReset: (hook) => void resetHooks.push(hook),
  }
  // Added first and therefore run first when quitting: pending settings are finished before the
  // hooks of other parts.
  context.onQuit(() => store.settled())
  context.onReset(() => platform.web.clearCache())
  app.beforeQuit(async (hasFailed) => {
    await runHooks(quitHooks, 'error when quitting', hasFailed)
  })
  listenForLaunches(context, mainWindow)

  // Needs the finished context, and must come before the focus listener below, which uses both
  // functions.
  const { registerAccelerators, unregisterAccelerators } = createAccelerators(context, mainWindow)
  const noteFocus = startAutoLock(store, mainWindow, context.windowLock)
  app.on('focusChanged', (focused) => {
    // Before the lock that may fall at this moment: it asks whether anyone is there.
    mainWindow.post('main->renderer:active', focused)
    noteFocus(focused)
    // Shortcuts are held only while the window has the focus and are released as soon as it is
    // lost.
    if (focused) registerAccelerators()
    else unregisterAccelerators()
  })
  app.on('allWindowsClosed', () => {
    // On macOS the application stays without a window, and 'activate' opens the next one.
    if (app.os !== 'darwin') app.quit()
  })

  // The listener must be running first, because its port is handed to the page as a fixed number.
  registerRetrieveChannels(context, mainWindow, await startCallbackListener(context, mainWindow))
  registerZuzoProxy(context)
  // The list is read when a reset happens, so hooks that features add further down are included.
  registerCommandChannel(context, mainWindow, () => runHooks(resetHooks, 'error when deleting'))
  registerStoreChannels(context, store)
  registerDraftChannels(context)
  registerWindowsHelloChannel(context)
  // Awaited one by one. A feature that rejects stops the whole start before a window appears.
  for (const startFeature of features) await startFeature(context)
  // Unlike a failing feature, a failure here is logged and the start goes on.
  await registerLogChannels(context).catch(console.error)
  registerContextMenuChannel(context, mainWindow)

  // After the features, which have cleared away the plain copies of a crash.
  await requireRoom(userDataFolder)
  // Not awaited, so the window does not have to wait for it. The quit hook below makes sure the
  // work has ended before the application does.
  const spareRoom = keepSpareRoom(userDataFolder).catch(console.error)
  context.onQuit(() => spareRoom)
  await app.whenReady()
  // Precedes createWindow so that the first window already opens in the stored theme.
  mainWindow.applyStoredTheme()
  buildApplicationMenu(context)
  connectWeb(context, mainWindow, devServer)
  mainWindow.createWindow()
  // Does nothing while a window is open, so repeated activations never produce a second one.
  app.on('activate', () => {
    if (!mainWindow.current) mainWindow.createWindow()
  })
}
