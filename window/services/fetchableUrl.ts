import { FILES_PATH, FILES_SCHEME } from '@shared/config/addresses'

/** The form of an address that `fetch()` accepts, in pages and workers alike. */
export function fetchableUrl(address: string): string {
  const isStockBrowser = globalThis.location?.protocol === 'http:'
  if (!isStockBrowser || !address.startsWith(FILES_SCHEME)) return address
  return location.origin + FILES_PATH + address.slice(FILES_SCHEME.length)
}
