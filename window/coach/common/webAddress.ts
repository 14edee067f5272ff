/** Of the catalogue's links, only these may reach the system. */
export function isWebAddress(address: string | undefined): address is string {
  return /^https?:\/\//i.test(address ?? '')
}
