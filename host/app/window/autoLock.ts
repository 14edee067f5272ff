import os from 'node:os'
import type { SettingsStore } from '../storage/settingsStore'
import type { WindowLock } from '../windowLock'
import type { MainWindow } from './mainWindow'

const CHECK_MS = 1000

/** It goes on while the computer sleeps, and nobody can set it. */
const minutesUp = () => os.uptime() / 60

/**
 * Locks the window once it has been without the focus, or asleep, for the chosen time. The window
 * cannot watch the time itself: its page stands still while a print preview is open.
 */
export function startAutoLock(store: SettingsStore, mainWindow: MainWindow, lock: WindowLock) {
  let focused = false
  let lastUse = minutesUp()

  function check(): void {
    const now = minutesUp()
    const minutesAway = now - lastUse
    const limit = Number(store.get('timeout') ?? -1)
    if (focused || lock.isLocked) lastUse = now
    if (lock.isLocked || !store.get('passcode') || limit < 0 || minutesAway < limit) return
    mainWindow.current?.closeSurfaces()
    mainWindow.post('main->renderer:lock', undefined)
  }

  setInterval(check, CHECK_MS).unref()

  return function onFocusChanged(isFocused: boolean): void {
    // The time counts from the moment itself, not from the check before it.
    check()
    focused = isFocused
    lastUse = minutesUp()
  }
}
