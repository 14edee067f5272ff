import { createWriteStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { safeSegment } from '@host/disk/safeSegment'
import { withScratchFolder } from '@host/disk/scratchFolder'
import { writeAtomically } from '@host/disk/writeAtomically'
import type { Bytes } from '@host/media/byteStreams'
import { exists } from '@host/media/folders'
import type { WrittenArchive } from '@shared/channels/files'
import PQueue from 'p-queue'
import { ZipFile } from 'yazl'

/** Opens a media file; null when it is not there. */
export type MediaSource = () => Promise<Bytes | null>

export interface ExportMember {
  name: string
  /** A text, or the places where a media file may be. */
  content: string | MediaSource[]
  /** Where to find something like it, which is better than nothing but leaves the archive incomplete. */
  substitutes?: MediaSource[]
}

/** A member that is known to be readable to its end. */
type ReadyMember = { name: string; text: string } | { name: string; file: string }

async function fetchFirst(sources: MediaSource[], file: string): Promise<boolean> {
  for (const open of sources) {
    try {
      const bytes = await open()
      if (!bytes) continue
      await writeFile(file, bytes)
      return true
    } catch (error) {
      console.error('Unable to export a media file: ', error)
    }
  }
  return false
}

interface PreparedMember {
  ready?: ReadyMember
  /** False also for a member of which only a substitute is ready. */
  isWhole: boolean
}

async function prepare(
  { name, content, substitutes = [] }: ExportMember,
  file: string,
): Promise<PreparedMember> {
  safeSegment(name)
  if (typeof content === 'string') return { isWhole: true, ready: { name, text: content } }
  const isWhole = await fetchFirst(content, file)
  const isFound = isWhole || (await fetchFirst(substitutes, file))
  return { isWhole, ready: isFound ? { name, file } : undefined }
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

/** `journal.zip`, or else `journal (2).zip` and so on. */
async function freeName(target: string): Promise<string> {
  const { dir, name, ext } = parse(target)
  let path = target
  for (let count = 2; await exists(path); count++) path = join(dir, `${name} (${count})${ext}`)
  return path
}

/**
 * Writes the members that can be had, and names the others. A member cannot be taken back out of an
 * archive, so media go through a scratch folder first. An archive with gaps never replaces an
 * existing file, which may be the only complete backup, but gets a name of its own beside it.
 */
export function writeArchive(
  userDataFolder: string,
  target: string,
  members: ExportMember[],
  concurrency: number,
): Promise<WrittenArchive> {
  return withScratchFolder(userDataFolder, async (scratch) => {
    const tasks = members.map((member, position) => async () => {
      try {
        return await prepare(member, join(scratch, String(position)))
      } catch (error) {
        console.error(`Unable to export ${member.name}: `, error)
        return { isWhole: false }
      }
    })
    const prepared: PreparedMember[] = await new PQueue({ concurrency }).addAll(tasks)
    const ready = prepared.flatMap((member) => member.ready ?? [])
    const missing = members.filter((_, at) => !prepared[at]?.isWhole).map(({ name }) => name)
    const path = missing.length > 0 ? await freeName(target) : target
    await writeAtomically(path, (draft) => pack(ready, draft))
    return { name: basename(path), missing }
  })
}
