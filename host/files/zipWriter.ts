import { createWriteStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { safeSegment } from '@host/disk/safeSegment'
import { withScratchFolder } from '@host/disk/scratchFolder'
import { writeAtomically } from '@host/disk/writeAtomically'
import type { Bytes } from '@host/media/byteStreams'
import { exists } from '@host/media/folders'
import PQueue from 'p-queue'
import { ZipFile } from 'yazl'

export interface ExportMember {
  name: string
  /** A text, or what opens a media file. Null from that leaves the file out without complaint. */
  content: string | (() => Promise<Bytes | null>)
}

/** A member that is known to be readable to its end. */
type ReadyMember = { name: string; text: string } | { name: string; file: string }

async function prepare({ name, content }: ExportMember, file: string): Promise<ReadyMember[]> {
  safeSegment(name)
  if (typeof content === 'string') return [{ name, text: content }]
  const bytes = await content()
  if (!bytes) return []
  await writeFile(file, bytes)
  return [{ name, file }]
}

async function pack(members: ReadyMember[], path: string): Promise<void> {
  const zip = new ZipFile()
  const output = createWriteStream(path)
  zip.on('error', (error) => output.destroy(error))
  for (const member of members) {
    // Media are compressed already. Texts wait their turn, or all would be deflated at once.
    if ('file' in member) zip.addFile(member.file, member.name, { compress: false })
    else zip.addReadStreamLazy(member.name, (open) => open(null, Readable.from(member.text)))
  }
  zip.end()
  await pipeline(zip.outputStream, output)
}

/**
 * Writes the members that can be had, and answers whether those were all. A member cannot be taken
 * back out of an archive, so media go through a scratch folder first. An archive with gaps never
 * replaces an existing file, which may be the only complete backup.
 */
export function writeArchive(
  userDataFolder: string,
  target: string,
  members: ExportMember[],
  concurrency: number,
): Promise<boolean> {
  return withScratchFolder(userDataFolder, async (scratch) => {
    let complete = true
    const tasks = members.map((member, position) => async () => {
      try {
        return await prepare(member, join(scratch, String(position)))
      } catch (error) {
        console.error(`Unable to export ${member.name}: `, error)
        complete = false
        return []
      }
    })
    const ready = (await new PQueue({ concurrency }).addAll(tasks)).flat()
    if (complete || !(await exists(target))) {
      await writeAtomically(target, (draft) => pack(ready, draft))
    }
    return complete
  })
}
