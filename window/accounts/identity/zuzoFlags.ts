// What the companion remembers in local storage. None of it is worth a failure.

const helloKey = (uid: string) => `rideva_zuzo_hello_played:${uid}`

/**
 * Access to local storage can throw, as can a write over its quota; a failed read then counts as
 * nothing stored.
 */
function quietly<T>(access: () => T): T | undefined {
  try {
    return access()
  } catch {
    return undefined
  }
}

export function hasPlayedZuzoHello(uid: string): boolean {
  return uid !== '' && quietly(() => localStorage.getItem(helloKey(uid))) === 'true'
}

export function markZuzoHelloPlayed(uid: string): void {
  if (uid) quietly(() => localStorage.setItem(helloKey(uid), 'true'))
}

export function clearZuzoHelloPlayed(uid: string): void {
  if (uid) quietly(() => localStorage.removeItem(helloKey(uid)))
}

/**
 * The muted flag has no uid in its key, so it goes even when `uid` is empty.
 */
export function clearZuzoFlags(uid: string): void {
  quietly(() => localStorage.removeItem('lc_zuzoMuted'))
  clearZuzoHelloPlayed(uid)
}
