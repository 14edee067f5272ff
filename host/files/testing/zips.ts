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

/** Has the directory of the archive lie about the inflated size of a member. */
export function withDeclaredSize(zip: Buffer, name: string, size: number): Buffer {
  const NAME_OFFSET = 46
  const SIZE_OFFSET = 24
  zip.writeUInt32LE(size, zip.lastIndexOf(name) - NAME_OFFSET + SIZE_OFFSET)
  return zip
}

export function contentsOf(path: string): Promise<Record<string, string>> {
  return withZipMembers(path, async (members) => {
    const pairs = members.map(async (member) => [member.name, await readMemberText(member)])
    return Object.fromEntries(await Promise.all(pairs))
  })
}
