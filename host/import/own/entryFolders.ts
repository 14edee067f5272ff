// A second-generation archive keeps each entry in a folder, or one alone at the root, with its files.
import type { ZipMember } from '@host/files/zipArchive'
import {
  folderName,
  groupMembers,
  hasExtension,
  jsonMembers,
  PRIVATE_KEY_MEMBER,
  readMemberJson,
} from '../members'

/** Far more than an entry takes; another product's whole journal is not parsed to find out. */
const MAX_ENTRY_BYTES = 16 * 1024 * 1024

export function isPayloadV2(json: unknown): boolean {
  return !!json && typeof json === 'object' && 'schemaVersion' in json && json.schemaVersion === 2
}

async function holdsEntry(member: ZipMember): Promise<boolean> {
  return member.size <= MAX_ENTRY_BYTES && readMemberJson(member).then(isPayloadV2, () => false)
}

/** The export writes the entry first, whereas by name an attached JSON file may come before it. */
export async function beginsWithEntryV2([first]: ZipMember[]): Promise<boolean> {
  return !!first && hasExtension(first, '.json') && holdsEntry(first)
}

/** Where exactly one of a folder's JSON files is an entry, the others are attached to it. */
async function entriesAmong(files: ZipMember[]): Promise<ZipMember[]> {
  if (files.length === 1) return files
  const entries: ZipMember[] = []
  for (const file of files) if (await holdsEntry(file)) entries.push(file)
  return entries.length === 1 ? entries : files
}

/** Imports bring in files of any kind, and the export writes them all. */
function mayBeAttachment({ name, fileName, extension }: ZipMember): boolean {
  const isKey = name === PRIVATE_KEY_MEMBER || fileName.endsWith('-key.txt')
  const isLeftBySystem = fileName.startsWith('.') || /^(?:thumbs\.db|desktop\.ini)$/i.test(fileName)
  return !isKey && !isLeftBySystem && /^\.[a-z\d]{1,16}$/i.test(extension)
}

const byFolder = (members: ZipMember[]) => groupMembers(members, ({ folder }) => [folder])

/** Each entry, in the order of the names, with the files that share its folder. */
export async function entriesWithMedia(members: ZipMember[]) {
  const candidates = jsonMembers(members)
  const entries = new Set<ZipMember>()
  for (const files of byFolder(candidates).values()) {
    for (const entry of await entriesAmong(files)) entries.add(entry)
  }
  const media = byFolder(members.filter((file) => !entries.has(file) && mayBeAttachment(file)))
  return candidates
    .filter((file) => entries.has(file))
    .map((entry, position) => ({
      entry,
      index: position + 1,
      media: media.get(folderName(entry)) ?? [],
    }))
}
