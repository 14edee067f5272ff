// Host code sees the desktop only through these interfaces. Logic stays above them; what a runtime
// or system lacks answers "unavailable" (null, false or an empty list), never a pretended success.
import type { AutoUpdateStatus, MacOSLocationStatus, OperatingSystem } from '@shared/channels/app'
import type { Menus } from './menus'
import type { Web } from './web'
import type { AppWindow, WindowOptions } from './window'

export interface DesktopPlatform {
  app: Application
  web: Web
  menus: Menus
  dialogs: Dialogs
  spelling: Spelling
  biometrics: Biometrics
  mediaAccess: MediaAccess
  updates: Updates
  location: Location
  credentials: Credentials
  /** Goes through the user's proxy, as the window's own requests do. */
  fetch: Fetch
  openWindow(options: WindowOptions): AppWindow
}

export type Fetch = (url: string | URL, init?: RequestInit) => Promise<Response>

export interface ApplicationEvents {
  secondLaunch: [args: string[]]
  openLink: [url: string]
  allWindowsClosed: []
  activate: []
  focusChanged: [focused: boolean]
}

export type ThemeSource = 'dark' | 'light' | 'system'

export interface Application {
  readonly os: OperatingSystem
  readonly name: string
  readonly isPackaged: boolean
  readonly args: string[]
  readonly userDataFolder: string
  /** Where the runtime keeps the databases of the window. */
  readonly databaseFolder: string
  /** The folder that holds `.output`. */
  readonly appFolder: string
  readonly resourcesFolder: string
  readonly executable: string
  /** True when the executable is a general runtime that must be told the application folder. */
  readonly needsAppFolderArgument: boolean
  on<E extends keyof ApplicationEvents>(
    event: E,
    listener: (...args: ApplicationEvents[E]) => void,
  ): void
  /** False when another process holds the lock; that one has then been handed `args`. */
  requestSingleInstance(): Promise<boolean>
  registerLinkScheme(scheme: string): void
  whenReady(): Promise<void>
  /**
   * When the process is told to end, the hook runs while the window is still there. When the user
   * closes the window, that is gone at once.
   */
  beforeClose(hook: () => Promise<void>): void
  /** The process ends only after `cleanUp` has settled. It is told whether a fault is what ends it. */
  beforeQuit(cleanUp: (hasFailed: boolean) => Promise<void>): void
  quit(): void
  /** Tells the user why the application cannot start, and ends the process. */
  abort(message: string): Promise<void>
  setTheme(source: ThemeSource): void
  usesDarkColors(): boolean
  bounceDockIcon(): void
  /** Unchecked: call `openOutside` instead. */
  openExternal(url: string): Promise<void>
}

export interface FileFilter {
  name: string
  /** Without dots. */
  extensions: string[]
}

export interface OpenDialogOptions {
  title?: string
  buttonLabel?: string
  filters?: FileFilter[]
  multiple?: boolean
}

export interface SaveDialogOptions {
  title?: string
  buttonLabel?: string
  /** A file name or a full path. */
  defaultPath?: string
  filters?: FileFilter[]
}

/** File dialogs, shown over the main window. */
export interface Dialogs {
  /** The chosen paths; none when cancelled. */
  open(options: OpenDialogOptions): Promise<string[]>
  /** The chosen path; null when cancelled. `closing` takes the dialog away, where that is possible. */
  save(options: SaveDialogOptions, closing: AbortSignal): Promise<string | null>
}

export interface Spelling {
  availableLanguages(): string[]
  languages(): string[]
  setLanguages(codes: string[]): void
  setEnabled(enabled: boolean): void
  addToDictionary(word: string): void
}

export interface Biometrics {
  hasTouchId(): boolean
  /** Rejects when the user fails or cancels. */
  promptTouchId(message: string): Promise<void>
  hasWindowsHello(): Promise<boolean>
  verifyWithWindowsHello(message: string): Promise<boolean>
}

export interface MediaAccess {
  ask(type: 'microphone' | 'camera'): Promise<boolean>
  status(type: 'microphone' | 'camera' | 'screen'): string | null
}

export interface Updates {
  listen(listener: (status: AutoUpdateStatus) => void): void
  checkAndNotify(): Promise<void>
}

export interface PositionRequest {
  maximumAge: number
  timeout: number
  /** Aborted when nobody waits for the answer any more. */
  signal: AbortSignal
}

export interface Location {
  status(): Promise<MacOSLocationStatus | null>
  /** The location module's answer, unchecked. */
  currentPosition(request: PositionRequest): Promise<unknown>
}

/** The system's credential store. Both operations reject where there is none or it is locked. */
export interface Credentials {
  read(account: string): Promise<string | null>
  write(account: string, secret: string): Promise<void>
}
