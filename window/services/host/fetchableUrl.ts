import { fetchableAddress } from '@shared/fileAddresses'

/** The form of an address that `fetch()` accepts, in pages and workers alike. */
export function fetchableUrl(address: string): string {
  return fetchableAddress(address, globalThis.location)
}
