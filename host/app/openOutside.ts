import type { Application } from '../platform/desktopPlatform'

const SCHEMES = ['http:', 'https:', 'mailto:', 'tel:']
const SETTINGS_PANES =
  /^x-apple\.systempreferences:com\.apple\.preference\.(security\?Privacy_LocationServices|keyboard(\?\w+)?)$/

/** The one way to hand an address to the system, which would also run programs and open files. */
export function openOutside(app: Application, address: string): void {
  const url = URL.canParse(address) ? new URL(address) : null
  const isSettingsPane = app.os === 'darwin' && SETTINGS_PANES.test(address)
  if (url && (SCHEMES.includes(url.protocol) || isSettingsPane)) {
    app.openExternal(url.href).catch(console.error)
  } else {
    console.warn(`Refused to open an address of the kind "${url?.protocol ?? 'unknown'}"`)
  }
}
