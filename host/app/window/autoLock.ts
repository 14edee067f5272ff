import type { SettingsStore } from '../storage/settingsStore'
import type { WindowLock } from '../windowLock'
import type { MainWindow } from './mainWindow'

const MINUTE_MS = 60_000
const CHECK_MS = 1000

/** The wall's clock goes on while the computer sleeps; the other cannot be set back. */
const readClocks = () => [Date.now(), performance.now()] as const

/**
 * Locks the window once it has been without the focus, or asleep, for the chosen time. The window
 * cannot watch the time itself: its page stands still while a print preview is open.
 */
export function startAutoLock(store: SettingsStore, mainWindow: MainWindow, lock: WindowLock) {
  let focused = false
  let lastUse = readClocks()

  function check(): void {
    const [wall, running] = readClocks()
    const minutesAway = Math.max(wall - lastUse[0], running - lastUse[1]) / MINUTE_MS
    const limit = Number(store.get('timeout') ?? -1)
    if (focused || lock.isLocked) lastUse = [wall, running]
    if (lock.isLocked || !store.get('passcode') || limit < 0 || minutesAway < limit) return
    mainWindow.current?.endPrint()
    mainWindow.post('main->renderer:lock', undefined)
  }

  setInterval(check, CHECK_MS).unref()

  return function onFocusChanged(isFocused: boolean): void {
    // The time counts from the moment itself, not from the check before it.
    check()
    focused = isFocused
    lastUse = readClocks()
  }
}
