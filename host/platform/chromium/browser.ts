import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Settings } from '@shared/config/publicConfig'
import { launch, type Browser } from 'puppeteer-core'
import { DICTIONARY_HOST, allowsDictionaryDownloads } from '../system/dictionaries'
import { UNWANTED_VIDEO_FEATURE } from '../system/engineFeatures'
import type { Size } from '../window'
import { findBrowsers } from './findBrowser.js'
import { HOST_NAME, LAUNCH_PATH, ORIGIN } from './loopbackServer'
import { settlePreferences } from './preferences'
import { dropForeignLock } from './profileLock'
import { forgetVisits } from './visits'

const LAUNCH_ATTEMPTS = 5

/** The browser's databases cannot be opened at paths over 512 bytes, and they lie some way down. */
const LONGEST_FOLDER_PATH = 400

/** The browser's own traffic and prompts have no place in the application. */
const QUIET_SWITCHES = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  // With BackgroundResourceFetch it keeps compiled modules, but compiles them anew at every start.
  `--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,NetworkTimeServiceQuerying,BackForwardCache,BackgroundResourceFetch,${UNWANTED_VIDEO_FEATURE}`,
  // No switch turns these callers off; the browser refuses to connect to this port.
  '--gaia-url=https://127.0.0.1:9',
  '--component-updater=url-source=https://127.0.0.1:9',
  '--optimization-guide-service-get-models-url=https://127.0.0.1:9',
  '--hide-crash-restore-bubble',
  // Otherwise it complains of a profile that a newer browser has used, or that is damaged.
  '--noerrdialogs',
  // Edge may otherwise start itself anew, and the pipe would be lost.
  '--edge-skip-compat-layer-relaunch',
  '--password-store=basic',
  '--use-mock-keychain',
  // The atlas is drawn with WebGL, also where there is no graphics card.
  '--enable-unsafe-swiftshader',
  // Keeps the bar about unsupported switches out of the window.
  '--test-type',
]

export const isHeadless = process.env.RIDEVA_HEADLESS === '1'

interface BrowserOptions {
  userDataFolder: string
  serverPort: number
  size: Size
  settings: Settings
}

function switchesFor(profile: string, { serverPort, size, settings }: BrowserOptions): string[] {
  const hostRules = [`MAP ${HOST_NAME} 127.0.0.1:${serverPort}`]
  if (!allowsDictionaryDownloads(settings)) hostRules.push(`MAP ${DICTIONARY_HOST} 127.0.0.1:9`)
  const { RIDEVA_DEBUG_PORT: debugPort, RIDEVA_BROWSER_ARGS: extra = '' } = process.env
  return [
    ...QUIET_SWITCHES,
    `--app=${ORIGIN}${LAUNCH_PATH}`,
    `--user-data-dir=${profile}`,
    // Otherwise pictures of the journal may lie in the system's cache folder, which outlasts this one.
    `--disk-cache-dir=${profile}`,
    `--window-size=${size.width},${size.height}`,
    `--host-resolver-rules=${hostRules.join()}`,
    '--autoplay-policy=no-user-gesture-required',
    '--block-new-web-contents',
    '--class=Rideva',
    // The developer tools are closed as soon as they open; without their pages they are empty, too.
    ...(settings.RIDEVA_DEV_TOOLS_KEY || settings.RIDEVA_DEV_SERVER
      ? []
      : ['--custom-devtools-frontend=file:///none']),
    '--enable-experimental-web-platform-features',
    // Date fields follow their own language, not that of the browser.
    '--enable-blink-features=LangAttributeAwareFormControlUI',
    // The preference for lasting storage says the same, in case a release ignores one of the two.
    '--unlimited-storage',
    // The browser ends by itself when this pipe closes, so it cannot outlive a killed host.
    '--remote-debugging-pipe',
    ...(debugPort ? [`--remote-debugging-port=${debugPort}`] : []),
    ...(isHeadless ? ['--headless=new', '--mute-audio', '--screen-info={1920x1200}'] : []),
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...extra.split(' ').filter(Boolean),
  ]
}

async function start(executablePath: string, args: string[]): Promise<Browser> {
  for (let attempt = 1; ; attempt++) {
    const isLast = attempt === LAUNCH_ATTEMPTS
    try {
      return await launch({
        executablePath,
        args,
        ignoreDefaultArgs: true,
        defaultViewport: null,
        waitForInitialPage: false,
        handleSIGINT: false,
        handleSIGTERM: false,
        handleSIGHUP: false,
        timeout: 120_000,
        // A menu or a dialog answers whenever the user does.
        protocolTimeout: 0,
        // Only the browser itself can say why it does not start.
        dumpio: isLast,
      })
    } catch (error) {
      // The browser of a host that has just been killed may still hold the profile.
      if (isLast) throw error
      await delay(attempt * 300)
    }
  }
}

/** Starts the first browser that can be started. */
export async function launchBrowser(options: BrowserOptions): Promise<Browser> {
  const { userDataFolder } = options
  if (Buffer.byteLength(userDataFolder) > LONGEST_FOLDER_PATH) {
    const limit = `${LONGEST_FOLDER_PATH} bytes`
    throw new Error(`No entry can be stored in a folder whose path is longer than ${limit}.`)
  }
  const profile = join(userDataFolder, 'browser')
  await settlePreferences(join(profile, 'Default', 'Preferences'))
  await dropForeignLock(profile)
  await forgetVisits(profile)

  const args = switchesFor(profile, options)
  const { DISPLAY } = process.env
  const place = DISPLAY && !isHeadless ? ` on the display ${DISPLAY}` : ''
  const failures: string[] = []
  for (const path of findBrowsers()) {
    try {
      return await start(path, args)
    } catch (error) {
      const reason = `its own messages are above (${(error as Error).message})`
      failures.push(`${path} could not be started${place}; ${reason}`)
    }
  }
  throw new Error(
    failures.join('\n') ||
      'No Chromium, Chrome or Edge was found. Install one, or set RIDEVA_BROWSER.',
  )
}
