import type { HostContext } from '../context'

const FLASH_MS = 2000

/** The user may have turned to something else while a long download ran. */
export function signalAttention({ platform, mainWindow }: HostContext): void {
  if (platform.app.os === 'darwin') platform.app.bounceDockIcon()
  if (platform.app.os !== 'win32') return
  mainWindow()?.flashFrame(true)
  setTimeout(() => mainWindow()?.flashFrame(false), FLASH_MS).unref()
}
