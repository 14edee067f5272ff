/*
 * Stands in for a real desktop by keeping everything in one object: calls from the host end up in
 * its arrays, maps and plain fields, where a test reads them back. The groups such as `app`, `web`
 * and `menus` are objects of arrow functions that close over the instance, so they share its
 * state. Answers come either from fields that a test can fill beforehand, as with dialogs and
 * credentials, or are fixed, as with biometrics. Each opened window is kept in `windows` and
 * reports its closing through the shared `events` emitter.
 */
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import type { AutoUpdateStatus, OperatingSystem } from '@shared/channels/app'
import type * as Platform from '../desktopPlatform'
import type { JumpTask, MenuItem, Menus } from '../menus'
import type { BridgeHost, HeaderRewriter, PrivateScheme, SchemeHandler, Web } from '../web'
import type { WindowOptions } from '../window'
import { MemoryWindow } from './memoryWindow'

export interface MemoryOptions {
  userDataFolder: string
  os?: OperatingSystem
  isPackaged?: boolean
  args?: string[]
}

/** A desktop for unit tests: its public fields record what the host did and script the answers. */
export class MemoryPlatform implements Platform.DesktopPlatform {
  readonly events = new EventEmitter()
  readonly windows: MemoryWindow[] = []
  readonly schemes = new Map<PrivateScheme, SchemeHandler>()
  readonly shortcuts = new Map<string, () => void>()
  readonly storedCredentials = new Map<string, string>()
  readonly openedLinks: string[] = []
  readonly popUps: MenuItem[][] = []
  readonly dictionary: string[] = []
  /**
   * A test can call these itself with any status; `checkAndNotify` sends only one.
   */
  readonly updateListeners: ((status: AutoUpdateStatus) => void)[] = []
  /** Each dialog consumes the first answer; none, or an empty one, cancels. */
  readonly dialogAnswers: string[][] = []
  readonly shownDialogs: (Platform.OpenDialogOptions | Platform.SaveDialogOptions)[] = []
  bridge: BridgeHost | null = null
  rewriter: HeaderRewriter | null = null
  applicationMenu: MenuItem[] = []
  dockMenu: MenuItem[] = []
  jumpList: JumpTask[] = []
  theme: Platform.ThemeSource = 'system'
  spellingLanguages = ['en-US']
  abortMessage: string | null = null
  /** Set once quitting has begun; settles when the clean-up is done. */
  quitting: Promise<void> | null = null
  readonly app: Platform.Application

  constructor({ userDataFolder, os = 'linux', isPackaged = false, args = [] }: MemoryOptions) {
    // `beforeQuit` replaces this variable, so the last hook registered is the one that runs.
    // Without a hook, quitting settles with nothing to clean up.
    let cleanUp = async (_hasFailed: boolean) => {}
    this.app = {
      os,
      isPackaged,
      args,
      userDataFolder,
      databaseFolder: join(userDataFolder, 'IndexedDB'),
      name: 'Rideva Desktop',
      appFolder: userDataFolder,
      resourcesFolder: userDataFolder,
      executable: '/opt/rideva/rideva',
      needsAppFolderArgument: !isPackaged,
      // The cast only satisfies the emitter's types: listeners still receive whatever `emit` is
      // given.
      on: (event, listener) => void this.events.on(event, listener as () => void),
      requestSingleInstance: async () => true,
      registerLinkScheme: () => {},
      whenReady: async () => {},
      beforeClose: () => {},
      beforeQuit: (hook) => void (cleanUp = hook),
      // `??=` starts the clean-up on the first call only; a second `quit()` finds the promise and
      // leaves it alone. The `false` tells the hook that nothing has failed.
      quit: () => void (this.quitting ??= cleanUp(false)),
      // Records the message and nothing more: the clean-up hook does not run and `quitting` stays
      // as it was.
      abort: async (message) => void (this.abortMessage = message),
      setTheme: (source) => void (this.theme = source),
      // The theme "system" counts as light here, so only an explicit "dark" gives true.
      usesDarkColors: () => this.theme === 'dark',
      bounceDockIcon: () => {},
      openExternal: async (url) => void this.openedLinks.push(url),
    }
  }

  readonly web: Web = {
    origin: 'rideva-assets://frontend',
    // A second handler for the same scheme takes the place of the first.
    handleScheme: (scheme, handler) => void this.schemes.set(scheme, handler),
    connectBridge: (host) => void (this.bridge = host),
    rewriteHeaders: (rewriter) => void (this.rewriter = rewriter),
    clearCache: async () => {},
  }

  readonly menus: Menus = {
    setApplicationMenu: (items) => void (this.applicationMenu = items),
    setDockMenu: (items) => void (this.dockMenu = items),
    setJumpList: (tasks) => {
      this.jumpList = tasks
      return 'ok'
    },
    popUp: (items) => void this.popUps.push(items),
    registerShortcut: (accelerator, action) => void this.shortcuts.set(accelerator, action),
    unregisterShortcut: (accelerator) => void this.shortcuts.delete(accelerator),
  }

  readonly dialogs: Platform.Dialogs = {
    open: async (options) => {
      // Recorded before an answer is looked up, so a cancelled dialog shows up here as well.
      this.shownDialogs.push(options)
      // With the answers `[['/a'], []]`, the first dialog gives `['/a']`, the second `[]`, and any
      // later one `[]` too, because the queue is then empty.
      return this.dialogAnswers.shift() ?? []
    },
    // Goes through `open`, so both kinds of dialog draw on one queue in the order they are shown.
    // Only the first path counts: `['/a', '/b']` gives "/a", and an empty answer gives null.
    save: async (options) => (await this.dialogs.open(options))[0] ?? null,
  }

  readonly spelling: Platform.Spelling = {
    availableLanguages: () => ['de', 'en-GB', 'en-US'],
    languages: () => this.spellingLanguages,
    setLanguages: (codes) => void (this.spellingLanguages = codes),
    setEnabled: () => {},
    addToDictionary: (word) => void this.dictionary.push(word),
  }

  readonly biometrics: Platform.Biometrics = {
    hasTouchId: () => true,
    promptTouchId: async () => {},
    hasWindowsHello: async () => true,
    verifyWithWindowsHello: async () => true,
  }

  readonly mediaAccess: Platform.MediaAccess = { ask: async () => true, status: () => 'granted' }

  readonly updates: Platform.Updates = {
    listen: (listener) => void this.updateListeners.push(listener),
    checkAndNotify: async () => {
      // Listeners run synchronously in the order they were added, so all have been told by the
      // time the promise resolves.
      for (const listener of this.updateListeners) listener({ status: 'checking-for-update' })
    },
  }

  readonly location: Platform.Location = {
    status: async () => null,
    currentPosition: async () => null,
  }

  readonly credentials: Platform.Credentials = {
    read: async (account) => this.storedCredentials.get(account) ?? null,
    write: async (account, secret) => void this.storedCredentials.set(account, secret),
  }

  /**
   * The global is looked up at each call, so a `fetch` that a test puts in its place later is used
   * here too.
   */
  readonly fetch: Platform.Fetch = (url, init) => fetch(url, init)

  openWindow(options: WindowOptions): MemoryWindow {
    const window = new MemoryWindow(options, () => this.events.emit('allWindowsClosed'))
    // Nothing takes a window out again, so a test can still inspect one that has closed.
    this.windows.push(window)
    return window
  }
}
