// @ts-check
// Plain JavaScript, because tests start the process that keeps the journal's copy as it stands.

/** The number of a database that an earlier release has filled. A new one has 0. */
export const EARLIER_RELEASE = 2

/** That of a database which an earlier release began, and which holds nothing of the copy. */
export const BEGUN_ANEW = 1

/** The changes of a run are numbered from `run * CHANGES_PER_RUN`. */
export const CHANGES_PER_RUN = 2 ** 32

/**
 * Tells whether two texts are the same, or one was damaged. It guards against accidents only.
 * @param {string} text
 */
export function textDigest(text) {
  let [high, low] = [0xdeadbeef, 0x41c6ce57]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    high = Math.imul(high ^ code, 2654435761)
    low = Math.imul(low ^ code, 1597334677)
  }
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909)
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909)
  return (high >>> 0).toString(36).padStart(7, '0') + (low >>> 0).toString(36).padStart(7, '0')
}
