import { buffer } from 'node:stream/consumers'
import { ZipFile } from 'yazl'
import { readMemberText, withZipMembers } from '../zipArchive'

export type ZipContents = Record<string, string | Buffer>

export function zipOf(contents: ZipContents, { mode = 0o100644, compress = true } = {}) {
  const zip = new ZipFile()
  for (const [name, content] of Object.entries(contents)) {
    zip.addBuffer(Buffer.from(content), name, { mode, compress })
  }
  zip.end()
  return buffer(zip.outputStream)
}

/** Swaps a text for one of the same length, to get what the writer refuses to make. */
export function tampered(zip: Buffer, text: string, replacement: string): Buffer {
  return Buffer.from(zip.toString('latin1').replaceAll(text, replacement), 'latin1')
}

/** Where a member's record in the directory holds what. */
const RECORD = { checksum: 16, size: 24, nameLength: 28, place: 42, name: 46 }

/** Has the directory of the archive lie about the inflated size of a member. */
export function withDeclaredSize(zip: Buffer, name: string, size: number): Buffer {
  zip.writeUInt32LE(size, zip.lastIndexOf(name) - RECORD.name + RECORD.size)
  return zip
}

/** Has the directory give the bytes of one member for another one as well. */
export function withSharedBytes(zip: Buffer, name: string, other: string): Buffer {
  const from = zip.lastIndexOf(other) - RECORD.name
  const to = zip.lastIndexOf(name) - RECORD.name
  zip.copy(zip, to + RECORD.checksum, from + RECORD.checksum, from + RECORD.nameLength)
  zip.copy(zip, to + RECORD.place, from + RECORD.place, from + RECORD.name)
  return zip
}

export function contentsOf(path: string): Promise<Record<string, string>> {
  return withZipMembers(path, async (members) => {
    const pairs = members.map(async (member) => [member.name, await readMemberText(member)])
    return Object.fromEntries(await Promise.all(pairs))
  })
}
