import { AppEvent, bus } from '../bus'
import { isConfigured } from '../config'
import { bridge } from './bridge'

const OPENABLE = /^(?:https?:\/\/|mailto:|tel:|x-apple\.systempreferences:)/i

/**
 * Opens an address in the system's browser, mail program or settings. Addresses come from entries
 * and services too, so any other scheme, which could start a program, is refused with false. So is
 * an address that the build does not name.
 */
export function openExternal(address: string): boolean {
  if (!OPENABLE.test(address)) return false
  if (!isConfigured(address)) {
    bus.emit(AppEvent.SHOW_SETTINGS_WHISPER, { messageKey: 'error.errorMessageNoService' })
    return false
  }
  bridge.openLinkInBrowser(address)
  return true
}
