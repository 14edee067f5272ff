// Stands in for the `electron` module when the built host runs under Node. Whatever the host uses
// and this file does not know throws, as does a call before or after its time.
import { EventEmitter } from 'node:events'
import type Electron from 'electron'

type Handler = (request: Request) => Response | Promise<Response>
type Invoke = (event: unknown, ...args: unknown[]) => Promise<unknown>

/**
 * Stands for both the sender's main frame and the sending frame, so a comparison of the two by
 * identity holds.
 */
const PAGE = { url: 'rideva-assets://frontend/' }
/**
 * The host fills both maps through `protocol.handle` and `ipcMain.handle`; the commands `serve`
 * and `invoke` read them.
 */
const schemes = new Map<string, Handler>()
const invocations = new Map<string, Invoke>()
let ready = false

function strict<T extends object>(name: string, members: Partial<T>): T {
  return new Proxy(members as T, {
    get(target, key, receiver) {
      if (key in target || typeof key === 'symbol') return Reflect.get(target, key, receiver)
      throw new Error(`${name}.${key} is unknown to the stand-in`)
    },
  })
}

/**
 * Before `whenReady`, `ready` is false: "starting" passes and "ready" throws. Afterwards it is the
 * other way round.
 */
function require(state: 'ready' | 'starting', call: string): void {
  if (ready !== (state === 'ready')) throw new Error(`${call} was called while not ${state}`)
}

/** An emitter under a strict face: its own methods are known, all others must be listed. */
function emitting<T extends object>(name: string, members: Partial<T>): T & EventEmitter {
  // `Object.assign` reads a getter once and copies its value, so a member that must be computed on
  // each read cannot be listed here.
  return strict(name, Object.assign(new EventEmitter(), members) as Partial<T & EventEmitter>)
}

const webRequest = strict<Electron.WebRequest>('webRequest', {
  onBeforeSendHeaders: () => {},
  onHeadersReceived: () => {},
  onErrorOccurred: () => {},
})
const defaultSession = strict<Electron.Session>('defaultSession', {
  webRequest,
  setPermissionRequestHandler: () => {},
  setSpellCheckerEnabled: () => {},
})

export const session = strict<typeof Electron.session>('session', {
  // A getter, so that the state is checked at each read and not when the module loads.
  get defaultSession() {
    require('ready', 'session.defaultSession')
    return defaultSession
  },
})

export const app = emitting<Electron.App>('app', {
  name: 'Rideva Desktop',
  isPackaged: false,
  commandLine: strict<Electron.CommandLine>('commandLine', {
    appendSwitch: () => require('starting', 'appendSwitch'),
  }),
  getPath: () => process.env.RIDEVA_USER_DATA ?? '',
  setPath: () => require('starting', 'setPath'),
  requestSingleInstanceLock: () => true,
  setAsDefaultProtocolClient: () => true,
  isReady: () => ready,
  async whenReady() {
    // Set before the event, so that its listeners may already make calls that need the ready
    // state. With no `await` in it, the method does all this during the call itself.
    ready = true
    app.emit('ready')
  },
  quit() {
    let prevented = false
    // `emit` runs the listeners synchronously, so one that wants to hold up the quit must call
    // `preventDefault` before its first `await`. The process then lives on until the host quits or
    // exits again.
    app.emit('will-quit', { preventDefault: () => (prevented = true) })
    if (!prevented) process.exit()
  },
  exit: (code) => process.exit(code),
})

export const protocol = strict<Electron.Protocol>('protocol', {
  registerSchemesAsPrivileged: () => require('starting', 'registerSchemesAsPrivileged'),
  handle(scheme, handler) {
    require('ready', 'protocol.handle')
    schemes.set(scheme, handler as Handler)
  },
})

export const ipcMain = emitting<Electron.IpcMain>('ipcMain', {
  handle: (channel, listener) => void invocations.set(channel, listener as Invoke),
})

export const nativeTheme = strict<Electron.NativeTheme>('nativeTheme', {
  themeSource: 'system',
  shouldUseDarkColors: false,
})

export const Menu = strict<typeof Electron.Menu>('Menu', {
  buildFromTemplate: () => strict<Electron.Menu>('menu', {}),
  setApplicationMenu: () => {},
})

export class BrowserWindow extends EventEmitter {
  static current: BrowserWindow | undefined
  readonly webContents = emitting<Electron.WebContents>('webContents', { session: defaultSession })

  constructor() {
    // Comes before `super()`, so a window made too early throws before `current` changes.
    require('ready', 'new BrowserWindow')
    super()
    BrowserWindow.current = this
  }

  async loadURL(url: string): Promise<void> {
    // Loads nothing; the message tells the parent process which address the host has asked for.
    process.send?.({ loaded: url })
  }
}

export const dialog = strict<Electron.Dialog>('dialog', {
  showErrorBox: (title, text) => console.error(title, text),
})
export const clipboard = strict<Electron.Clipboard>('clipboard', {})
export const globalShortcut = strict<Electron.GlobalShortcut>('globalShortcut', {})
export const net = strict<Electron.Net>('net', {})
export const screen = strict<Electron.Screen>('screen', {})
export const shell = strict<Electron.Shell>('shell', {})
export const systemPreferences = strict<Electron.SystemPreferences>('systemPreferences', {})

async function serve(url: string) {
  // The URL's protocol ends in a colon and the map's keys do not: "rideva-assets:" becomes
  // "rideva-assets". Without a handler the result is undefined. Only status and size go back, as a
  // `Response` cannot cross the process channel.
  const handler = schemes.get(new URL(url).protocol.slice(0, -1))
  const response = await handler?.(new Request(url))
  return response && { status: response.status, size: (await response.arrayBuffer()).byteLength }
}

const commands = {
  serve,
  // The host is called through the one channel `rideva:invoke`; the `channel` given here travels
  // as the first argument after the event.
  invoke: (channel: string, argument: unknown) =>
    invocations.get('rideva:invoke')?.(
      { sender: { mainFrame: PAGE }, senderFrame: PAGE },
      channel,
      argument,
    ),
  quit: async () => app.quit(),
  crash: async () =>
    BrowserWindow.current?.webContents.emit('render-process-gone', {}, { reason: 'crashed' }),
}

// Listening also keeps the process alive while the channel is open. An `invoke` without a
// registered handler sends no answer.
process.on('message', ([name, ...args]: [keyof typeof commands, ...never[]]) => {
  const command = commands[name] as (...args: never[]) => Promise<unknown> | undefined
  command(...args)?.then((answer) => process.send?.({ answer }))
})
