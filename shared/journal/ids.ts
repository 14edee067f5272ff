const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'

/** For names, not for secrets. */
export function randomString(length: number): string {
  const draw = () => ALPHABET.charAt(Math.floor(Math.random() * ALPHABET.length))
  return Array.from({ length }, draw).join('')
}

export function newEntryV1Id(date: Date): string {
  return `${date.getTime()}-${randomString(16)}`
}

export function newMediaFileV1Id(jId: string): string {
  return `${jId}-${randomString(16)}`
}

/** Ascending, because an entry shows media that came at once in the order of their ids. */
export function newMediaFileV1Ids(jId: string, count: number): string[] {
  return Array.from({ length: count }, () => newMediaFileV1Id(jId)).sort()
}

/** Imports bring in attachments of any kind, so an extension does not tell one from an entry. */
export function isMediaFileV1Name(name: string): boolean {
  return /^-?\d+-[a-z\d]{16}-[a-z\d]{16}\.[a-z\d]{1,16}$/i.test(name)
}

/** Read from the right, because the id of an entry dated before 1970 begins with a hyphen. */
export function parseMediaFileV1Name(name: string): { mId: string; jId: string } {
  const mId = name.replace(/\..*/s, '')
  return { mId, jId: mId.replace(/-[^-]*$/, '') }
}
