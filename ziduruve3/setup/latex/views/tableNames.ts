const POOL_BYTES = 256

let pool = ''
let cursor = 0

/** Successive ids are windows on one pool of random digits, each a digit further on. */
export function randomHexId(length = 11): string {
  if (cursor + length > pool.length) {
    const bytes = crypto.getRandomValues(new Uint8Array(POOL_BYTES))
    pool = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
    cursor = 0
  }
  return pool.slice(cursor, cursor++ + length)
}

/** A to Z, then AA, as in a spreadsheet. The first column has the index 0. */
export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter
}
