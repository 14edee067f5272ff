import { bridge } from './bridge'

const OPENABLE = /^(?:https?:\/\/|mailto:|tel:|x-apple\.systempreferences:)/i

/**
 * Opens an address in the system's browser, mail program or settings. Addresses come from entries
 * and services too, so any other scheme, which could start a program, is refused with false.
 */
export function openExternal(address: string): boolean {
  const isOpenable = OPENABLE.test(address)
  if (isOpenable) bridge.openLinkInBrowser(address)
  return isOpenable
}
