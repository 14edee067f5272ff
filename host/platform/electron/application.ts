/*
 * Wraps Electron's `app` and its neighbours as the `Application` that the host sees. Creating it
 * first settles the user-data folder, then sets the engine's switches, which count only until the
 * engine starts, and then forwards Electron's events through one emitter. That emitter keeps
 * nothing back: an event without a listener is lost, so listeners belong on it early. The two quit
 * hooks each hold back one quit and start it again once their work has settled.
 */
import { EventEmitter } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Settings } from '@shared/config/publicConfig'
import { app, dialog, nativeTheme, shell } from 'electron'
import type { Application } from '../desktopPlatform'
import { allowsDictionaryDownloads } from '../system/dictionaries'
import { UNWANTED_VIDEO_FEATURE } from '../system/engineFeatures'
import { appFolder, operatingSystem } from '../system/installation'

function settleUserDataFolder({ RIDEVA_USER_DATA }: Settings): string {
  const debugFolder = join(app.getPath('appData'), 'Rideva Desktop Debug')
  // An empty setting counts as none, because of `||`. A relative one is resolved against the
  // working directory.
  const folder = resolve(
    RIDEVA_USER_DATA || (app.isPackaged ? app.getPath('userData') : debugFolder),
  )
  // The mode applies to folders made here; one that exists already keeps its permissions.
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  app.setPath('userData', folder)
  return folder
}

function prepareSystem({ RIDEVA_GOOGLE_API_KEY }: Settings): void {
  // Keeps the engine from deleting the journal on a nearly full disk.
  app.commandLine.appendSwitch('unlimited-storage')
  app.commandLine.appendSwitch('disable-features', UNWANTED_VIDEO_FEATURE)
  if (operatingSystem === 'win32') {
    app.commandLine.appendSwitch('enable-features', 'WinrtGeolocationImplementation')
    app.setAppUserModelId(app.name || 'Rideva Desktop')
  } else if (RIDEVA_GOOGLE_API_KEY) {
    process.env.GOOGLE_API_KEY = RIDEVA_GOOGLE_API_KEY
  }
}

function forwardEvents(): EventEmitter {
  const events = new EventEmitter()
  app.on('second-instance', (_event, args) => events.emit('secondLaunch', args))
  app.on('open-url', (event, url) => {
    event.preventDefault()
    events.emit('openLink', url)
  })
  app.on('window-all-closed', () => events.emit('allWindowsClosed'))
  app.on('activate', () => events.emit('activate'))
  app.on('browser-window-focus', () => events.emit('focusChanged', true))
  app.on('browser-window-blur', () => events.emit('focusChanged', false))
  return events
}

/** Must run before Electron is ready. */
export function createApplication(settings: Settings): Application {
  const userDataFolder = settleUserDataFolder(settings)
  prepareSystem(settings)
  if (!allowsDictionaryDownloads(settings)) {
    // The engine refuses to connect to this port.
    app.on('session-created', (session) =>
      session.setSpellCheckerDictionaryDownloadURL('https://127.0.0.1:9/'),
    )
  }
  const events = forwardEvents()

  return {
    os: operatingSystem,
    name: app.name,
    isPackaged: app.isPackaged,
    args: process.argv.slice(1),
    userDataFolder,
    databaseFolder: join(userDataFolder, 'IndexedDB'),
    appFolder,
    resourcesFolder: process.resourcesPath,
    executable: process.execPath,
    needsAppFolderArgument: Boolean(process.defaultApp),
    on: (event, listener) => void events.on(event, listener as () => void),
    requestSingleInstance: async () => app.requestSingleInstanceLock(),
    registerLinkScheme(scheme) {
      // When the general Electron executable runs the application, the system must be given the
      // application folder too, or a link would start Electron without the application.
      if (process.defaultApp) app.setAsDefaultProtocolClient(scheme, process.execPath, [appFolder])
      else app.setAsDefaultProtocolClient(scheme)
    },
    whenReady: () => app.whenReady(),
    beforeClose(hook) {
      // The listener is gone after its first call, so the second `quit` passes through. With
      // `finally`, that one comes even when the hook fails.
      app.once('before-quit', (event) => {
        event.preventDefault()
        void hook().finally(() => app.quit())
      })
    },
    beforeQuit(cleanUp) {
      // Electron emits this after the windows have closed, thus later than the hook of
      // `beforeClose` runs. Here too the first quit waits and the repeated one goes through.
      app.once('will-quit', (event) => {
        event.preventDefault()
        void cleanUp(false).finally(() => setImmediate(() => app.quit()))
      })
    },
    quit: () => app.quit(),
    // `exit` skips both quit hooks, unlike `quit`.
    async abort(message) {
      dialog.showErrorBox(app.name, message)
      app.exit(1)
    },
    setTheme: (source) => void (nativeTheme.themeSource = source),
    usesDarkColors: () => nativeTheme.shouldUseDarkColors,
    bounceDockIcon: () => void app.dock?.bounce(),
    openExternal: (url) => shell.openExternal(url),
  }
}
