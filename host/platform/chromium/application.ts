/*
 * Implements the application's side of the desktop platform for a host that runs in plain Node
 * beside a browser. It settles the data folder once, passes events on through the emitter it is
 * given, and leads each way out through `end`. The shared `ending` promise is set by whichever of
 * `quit` and `abort` comes first, and the process then ends just once.
 */
import { once, type EventEmitter } from 'node:events'
import { mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Application, ThemeSource } from '../desktopPlatform'
import { appFolder, operatingSystem } from '../system/installation'
import { openExternal } from './externalLinks'
import { requestSingleInstance } from './singleInstance'

interface ApplicationOptions {
  isProduction: boolean
  events: EventEmitter
  closeBrowser(): Promise<void>
  applyTheme(source: ThemeSource): void
}

/**
 * An empty variable counts as unset, hence `||` and not `??`.
 */
function applicationDataFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env
  if (operatingSystem === 'win32') return APPDATA || join(homedir(), 'AppData', 'Roaming')
  if (operatingSystem === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return XDG_CONFIG_HOME || join(homedir(), '.config')
}

export function createApplication(options: ApplicationOptions): Application {
  const { isProduction, events, closeBrowser, applyTheme } = options
  // Electron's profile is not interchangeable with this one, so each runtime has its own folder.
  const folderName = isProduction ? 'Rideva Desktop Chromium' : 'Rideva Desktop Chromium Debug'
  // Resolved, so that a relative override no longer depends on the working directory.
  const userDataFolder = resolve(
    process.env.RIDEVA_USER_DATA || join(applicationDataFolder(), folderName),
  )

  const args = process.argv.slice(2)
  let beforeClose = async () => {}
  let cleanUp = async (_hasFailed: boolean) => {}
  let ending: Promise<void> | undefined
  let theme: ThemeSource = 'system'

  // The browser is closed before the clean-up runs. A failure of either is only logged, so that
  // the process still exits.
  async function end(exitCode: number): Promise<void> {
    await closeBrowser().catch(console.error)
    await cleanUp(exitCode !== 0).catch(console.error)
    process.exit(exitCode)
  }

  // What the window still has to send need not be waited for once it is gone.
  const windowClosed = once(events, 'windowClosed')
  // Further calls and signals do nothing once an end is under way.
  const quit = () =>
    void (ending ??= Promise.race([beforeClose(), windowClosed]).then(() => end(0)))
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, quit)

  return {
    os: operatingSystem,
    name: 'Rideva Desktop',
    isPackaged: false,
    args,
    userDataFolder,
    databaseFolder: join(userDataFolder, 'browser', 'Default', 'IndexedDB'),
    appFolder,
    resourcesFolder: appFolder,
    executable: process.execPath,
    needsAppFolderArgument: true,
    on: (event, listener) => void events.on(event, listener as () => void),
    async requestSingleInstance() {
      // The folder has to exist before the instance is requested in it. The mode applies only to
      // folders made here.
      await mkdir(userDataFolder, { recursive: true, mode: 0o700 })
      return requestSingleInstance(userDataFolder, args, (handed) => {
        // A host that is ending refuses the launch handed to it. Otherwise it accepts, even if
        // nobody listens and `emit` returns false.
        if (ending) return false
        return events.emit('secondLaunch', handed) || true
      })
    },
    whenReady: async () => {},
    // Each hook replaces the one before, so only the last one set is run.
    beforeClose: (hook) => void (beforeClose = hook),
    beforeQuit: (hook) => void (cleanUp = hook),
    quit,
    abort(message) {
      if (!ending) console.error(message)
      // Skips the `beforeClose` hook. During a quit it returns the end already under way, whose
      // exit code stays 0.
      return (ending ??= end(1))
    },
    setTheme(source) {
      theme = source
      applyTheme(source)
    },
    // With "system" the answer is false, whatever the desktop uses.
    usesDarkColors: () => theme === 'dark',
    openExternal,
    // Nothing is installed that could own a link scheme or a dock icon.
    registerLinkScheme() {},
    bounceDockIcon() {},
  }
}
