import type { SettingsStore } from '../storage/settingsStore'
import type { MainWindow } from './mainWindow'

const MINUTE_MS = 60_000

/** A page that is being printed stands still, and cannot lock itself when its time has come. */
export function createPrintLimit(store: SettingsStore, mainWindow: MainWindow) {
  let timer: NodeJS.Timeout | undefined

  return function onFocusChanged(focused: boolean): void {
    clearTimeout(timer)
    const minutes = Number(store.get('timeout') ?? -1)
    if (focused || !store.get('passcode') || minutes < 0) return
    timer = setTimeout(() => mainWindow.current?.endPrint(), minutes * MINUTE_MS).unref()
  }
}
