import { posix } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { crc32 } from 'node:zlib'
import yauzl, { type Entry, type ZipFile } from 'yauzl'

const MAX_TEXT_BYTES = 256 * 1024 * 1024
const FILE_TYPE_BITS = 0o170000
const SYMBOLIC_LINK = 0o120000
/** Without the name, which follows it. */
const LOCAL_HEADER_BYTES = 30

/** A file of an archive. Its names come from outside and are not fit to become paths. */
export interface ZipMember {
  /** The full name, with "/" between folders. */
  name: string
  /** The full name of its folder; "" at the root. */
  folder: string
  fileName: string
  /** The file name less its extension. */
  stem: string
  /** With the dot, as written. */
  extension: string
  /** Reading fails unless exactly this many bytes come out. */
  size: number
  isLink: boolean
  bytes(): AsyncIterable<Buffer>
}

async function* verifiedBytes(zip: ZipFile, entry: Entry): AsyncGenerator<Buffer> {
  let size = 0
  let checksum = 0
  for await (const chunk of (await zip.openReadStreamPromise(entry)) as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > entry.uncompressedSize) throw new Error('A member is larger than it declares')
    checksum = crc32(chunk, checksum)
    yield chunk
  }
  if (size < entry.uncompressedSize || checksum !== entry.crc32) {
    throw new Error('A member is damaged')
  }
}

/**
 * The members that begin within another one. No writer stores two in the same bytes, from which a small
 * archive would fill the disk. The others are sound: above 4 GB, some writers only misplace the last ones.
 */
function overlapping(entries: readonly Entry[]): Set<Entry> {
  const start = (entry: Entry) => entry.relativeOffsetOfLocalHeader
  let end = 0
  const inside = entries
    .toSorted((a, b) => start(a) - start(b))
    .filter((entry) => {
      if (start(entry) < end) return true
      end = start(entry) + LOCAL_HEADER_BYTES + entry.compressedSize
      return false
    })
  return new Set(inside)
}

async function listMembers(zip: ZipFile): Promise<ZipMember[]> {
  const members: ZipMember[] = []
  const entries: Entry[] = []
  for await (const entry of zip.eachEntry()) entries.push(entry)
  const damaged = overlapping(entries)
  for (const entry of entries) {
    const { generalPurposeBitFlag, fileNameRaw, extraFields } = entry
    const name = yauzl.getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false)
    if (name.endsWith('/')) continue
    const { dir, base, name: stem, ext } = posix.parse(name)
    members.push({
      name,
      folder: dir,
      fileName: base,
      stem,
      extension: ext,
      size: entry.uncompressedSize,
      isLink: ((entry.externalFileAttributes >>> 16) & FILE_TYPE_BITS) === SYMBOLIC_LINK,
      bytes() {
        if (damaged.has(entry)) throw new Error('A member lies within another one')
        return verifiedBytes(zip, entry)
      },
    })
  }
  return members
}

/** Lends `use` the files of an archive, in archive order. Only what it reads is inflated. */
export async function withZipMembers<T>(
  path: string,
  use: (members: ZipMember[]) => Promise<T>,
): Promise<T> {
  // The library's own checks would refuse the whole archive for the sake of one bad member.
  const zip = await yauzl.openPromise(path, {
    autoClose: false,
    decodeStrings: false,
    validateEntrySizes: false,
  })
  try {
    return await use(await listMembers(zip))
  } finally {
    zip.close()
  }
}

export async function readMemberText(member: ZipMember): Promise<string> {
  if (member.size > MAX_TEXT_BYTES) throw new Error('A text member is too large')
  return new TextDecoder().decode(await buffer(member.bytes()))
}
