export type OperatingSystem = 'darwin' | 'win32' | 'linux'

export interface LocationFix {
  src: 'corelocation'
  lat: number
  lng: number
}

export interface MacOSLocationStatus {
  servicesEnabled: boolean
  authorizationStatus: 'not-determined' | 'restricted' | 'denied' | 'authorized' | 'unknown'
}

export type AutoUpdateStatus =
  | { status: 'checking-for-update' | 'update-available' | 'update-not-available' }
  | { status: 'update-downloaded' }
  | { status: 'error'; error: string | null }
  | {
      status: 'download-progress'
      bytesPerSecond: number
      percent: number
      transferred: number
      total: number
    }

/** The answers of `renderer->main:retrieve`, by key. */
export interface Retrievable {
  platform: OperatingSystem
  httpPort: number
  hasTouchId: boolean
  hasPassport: boolean
  googleApiKey: string | null
  mapTilerKey: string | null
  googleAnalyticsSecret: string | null
  macOSLocationStatus: MacOSLocationStatus | null
  location: LocationFix | null
  isDocumentEdited: boolean | undefined
  availableSpellCheckerLanguages: string[]
  spellCheckerLanguages: string[]
}

export interface DockMenuItem {
  label: string
  /** The action id in the macOS dock menu. */
  postOpenWinMessage?: string
  /** The action id in the Windows jump list. */
  id?: string
}

export type HostCommand =
  | { key: 'reset' | 'close' | 'safeToClose' | 'dock' }
  | { key: 'promptTouchId'; message?: string }
  | { key: 'askForMediaAccess' | 'getMediaAccessStatus'; mediaType: string }
  | { key: 'setDocumentEdited'; edited?: boolean }
  | { key: 'setClosable'; closable?: boolean }
  | { key: 'setSpellCheckerEnabled'; enable: boolean }
  | { key: 'setSpellCheckerLanguages'; lang: string }
  | { key: 'setMenu' | 'setJumpList'; menuItems: DockMenuItem[] }

export interface ContextMenuItem {
  label?: string
  /** An editing command, "spellchecker" or "custom"; in a child, the action sent back. */
  role?: string
  type?: 'separator'
  payload?: string
  children?: ContextMenuItem[]
  action?: string
  checked?: boolean
  enabled?: boolean
}

export interface ZuzoRequest {
  url: string
  token: string
  timeout?: number
  body?: unknown
  audios?: { data: ArrayBuffer | ArrayBufferView; type?: string; name?: string }[]
}

export interface ZuzoResponse {
  ok: boolean
  status: number
  data: unknown
}

/** What is being written: the open entry, and the message to the companion with its attachments. */
export const DRAFT_NAMES = [
  'entry',
  'companion',
  'companionFiles',
  'companionRecording',
  'companionMessages',
  'chat',
] as const
export type DraftName = (typeof DRAFT_NAMES)[number]

export interface AppRequests {
  'renderer->main:retrieve': {
    argument: keyof Retrievable
    result: Retrievable[keyof Retrievable]
  }
  /** "reset" answers false when something could not be deleted. */
  'renderer->main:handle': { argument: HostCommand; result: boolean | string | null | void }
  /** The argument is the JSON text of `{ key, val }`. */
  'renderer->main:saveToStore': { argument: string; result: void }
  'renderer->main:retrieveFromStore': { argument: string; result: unknown }
  /** Resolves once the draft is on the disk; null deletes it. */
  'renderer->main:keepDraft': { argument: { name: DraftName; text: string | null }; result: void }
  /** Rejects for a draft that cannot be read, and puts it aside. */
  'renderer->main:retrieveDraft': { argument: DraftName; result: string | null }
  'renderer->main:hasDraft': { argument: DraftName; result: boolean }
  /** An entry whose draft ends the window each time, before this, is not opened for ever. */
  'renderer->main:entryHasOpened': { argument: void; result: void }
  /** The argument is the JSON text of a `ContextMenuItem` list. */
  'renderer->main:openContextMenu': { argument: string | null; result: void }
  'renderer->main:getCursorContentPoint': {
    argument: void
    result: { x: number; y: number } | null
  }
  'renderer->main:zuzoRequest': { argument: ZuzoRequest; result: ZuzoResponse }
  'renderer->main:handleMicrosoftPassport': {
    argument: { key: 'verify'; message: string }
    result: boolean | null | undefined
  }
  'renderer->main:writeLog': { argument: { channel?: string; message?: string }; result: void }
  'renderer->main:clearLogs': { argument: object; result: void }
  /** Both answer null on failure. Only this installation can unprotect what it protected. */
  'renderer->main:protectPassphrase': { argument: string; result: string | null }
  'renderer->main:unprotectPassphrase': { argument: string; result: string | null }
}

export interface HostMessages {
  'main->renderer:active': boolean
  'main->renderer:lock': void
  'main->renderer:postOpenWinMessage': string
  'main->renderer:saveAndCloseIfDirty': void
  'main->renderer:search': void
  'main->renderer:printEntry': void
  /** The user tried to close the window while it was not closable. */
  'main->renderer:closeRefused': void
  'main->renderer:signIn': { customToken: string; email: string }
  'main->renderer:addGoogleDrive': Record<string, never>
  'main->renderer:handleContextMenu': string
  'main->renderer:autoUpdate': AutoUpdateStatus
}

/** One-way signals from the window. */
export interface Signals {
  appReady: boolean
  /** Whether the window hides the journal behind its lock screen. */
  locked: boolean
  manipulateWindow: 'close' | 'maximize' | 'minimize'
  themeChanged: { titlebarColor: string; titlebarSymbolColor: string }
}
