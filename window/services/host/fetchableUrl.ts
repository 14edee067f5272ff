import { fetchableAddress } from '@shared/fileAddresses'

/** The form of an address that `fetch()` accepts, in pages and workers alike. */
export function fetchableUrl(address: string): string {
  return fetchableAddress(address, globalThis.location)
}

/** Whether a file of the host's can be read to its end, which it sees to before it gives the first byte. */
export async function isReadable(address: string): Promise<boolean> {
  const firstByte = { headers: { range: 'bytes=0-0' } }
  const reply = await fetch(fetchableUrl(address), firstByte).catch(() => null)
  // An empty file has no first byte.
  return !!reply && (reply.ok || reply.status === 416)
}
