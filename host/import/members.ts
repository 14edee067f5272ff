import { posix } from 'node:path'
import { readMemberText, type ZipMember } from '@host/files/zipArchive'
import { isMediaFileV1Name } from '@shared/journal/ids'

export const PRIVATE_KEY_MEMBER = 'encryptedPrivateKey.p8'

const IMPORT_MEDIA_EXTENSIONS = [
  '.jpeg',
  '.jpg',
  '.png',
  '.gif',
  '.heic',
  '.bmp',
  '.webp',
  '.mp3',
  '.mp4',
  '.mov',
]

export function hasExtension(member: ZipMember, extension: string): boolean {
  return member.extension.toLowerCase() === extension
}

export function isMedia(member: ZipMember): boolean {
  return IMPORT_MEDIA_EXTENSIONS.includes(member.extension.toLowerCase())
}

/**
 * Whoever packs an unpacked export again puts all of it into one more folder. Only in archives of
 * JSON does a member's place count from the root.
 */
export function withoutOuterFolder(members: ZipMember[]): ZipMember[] {
  const outer = `${members[0]?.folder.split('/')[0]}/`
  const isWrapped = members.every((member) => member.name.startsWith(outer))
  if (!isWrapped || !members.some((member) => hasExtension(member, '.json'))) return members
  const inner = (path: string) => path.slice(outer.length)
  return withoutOuterFolder(
    members.map((member) => ({
      ...member,
      name: inner(member.name),
      folder: inner(member.folder),
    })),
  )
}

/** The own name of the member's folder, at whatever depth that lies. */
export function folderName(member: ZipMember): string {
  return posix.basename(member.folder)
}

/** Those that may hold entries, by name. */
export function jsonMembers(members: ZipMember[]): ZipMember[] {
  return members
    .filter((member) => hasExtension(member, '.json') && !member.fileName.startsWith('.'))
    .filter((member) => !isMediaFileV1Name(member.fileName))
    .sort((a, b) => Number(a.name > b.name) - Number(a.name < b.name))
}

/** Many times what an entry holds. Each takes far more memory than its signs in the text. */
const MAX_JSON_VALUES = 1_000_000

/** A small archive can unpack to more lists, records and fields than the memory holds. */
export function parseJson(text: string): unknown {
  const signs = /[[{]|":/g
  for (let count = 0; signs.test(text); count++) {
    if (count === MAX_JSON_VALUES) throw new Error('The JSON holds too many values')
  }
  return JSON.parse(text)
}

export async function readMemberJson(member: ZipMember): Promise<unknown> {
  return parseJson(await readMemberText(member))
}

/** Groups keep the archive's order. A member joins one group for each of its keys. */
export function groupMembers(
  members: ZipMember[],
  keysOf: (member: ZipMember) => string[],
): Map<string, ZipMember[]> {
  const groups = new Map<string, ZipMember[]>()
  for (const member of members) {
    for (const key of keysOf(member)) {
      const group = groups.get(key)
      if (group) group.push(member)
      else groups.set(key, [member])
    }
  }
  return groups
}
