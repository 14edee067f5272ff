import type { MessageChannel, Messages } from '@shared/channels/table'
import type { PublicConfig, Settings } from '@shared/config/publicConfig'
import type { DesktopPlatform } from '../platform/desktopPlatform'
import type { AppWindow } from '../platform/window'
import type { Channels } from './channels'
import type { WindowLock } from './windowLock'

export interface SecretsProvider {
  version: string
  /** The key of the settings store. */
  encryptionKey: Buffer
  fileSystemEncryptionKey: Buffer
  fileSystemEncryptionIV: Buffer
  passphraseKey: Buffer
  googleApiKey: string | null
  mapTilerKey: string | null
  googleAnalyticsSecret: string | null
  openDevToolKey: string | null
}

/** What a feature of the host is given at start-up. */
export interface HostContext {
  platform: DesktopPlatform
  userDataFolder: string
  secrets: SecretsProvider
  config: PublicConfig
  /** The build's `RIDEVA_*` settings, overridden by the environment. */
  settings: Settings
  channels: Channels
  windowLock: WindowLock
  /** The main window of the moment. */
  mainWindow(): AppWindow | null
  /** The listener runs at every `appReady`: whatever page was there before is gone. */
  onPageLoad(listener: () => void): void
  /** Posts to the main window of the moment; to nobody when there is none. */
  post<C extends MessageChannel>(channel: C, payload: Messages[C]): void
  /** The hook runs, and is awaited, before the process ends, be it by a fault. */
  onQuit(hook: (hasFailed: boolean) => Promise<void>): void
  /** The hook runs at the sign-out's "reset"; it rejects when something stays behind. */
  onReset(hook: () => Promise<void>): void
}
