import { mkdir } from 'node:fs/promises'
import { join, posix } from 'node:path'
import type { HostContext } from '@host/app/context'
import { safeSegment } from '@host/disk/safeSegment'
import { writeAtomically } from '@host/disk/writeAtomically'
import { downloadToFile } from '@host/media/byteStreams'
import { lastSegment, removeTree, treePath } from '@host/media/folders'
import { z } from 'zod'
import { replaceTree } from './replaceTree'
import { readMemberText, withZipMembers, type ZipMember } from './zipArchive'

/** Of a program, packed or not. */
const MAX_BYTES = 500 * 1024 * 1024

/** Of its prompts, which the window reads at each start. */
const MAX_PROMPTS_BYTES = 1024 * 1024

function fileNameOf(url: string): string {
  return safeSegment(lastSegment(new URL(url).pathname))
}

/** What an address writes as "My%20Program.zip" is "My Program" in the archive. */
function spelledOut(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

async function unpack(members: ZipMember[], folder: string): Promise<void> {
  const total = members.reduce((sum, member) => sum + member.size, 0)
  if (total > MAX_BYTES) throw new Error('The program is too large')
  await mkdir(folder)
  for (const member of members) {
    if (member.isLink) throw new Error('The program holds a link')
    const segments = member.name.replace(/^\.\//, '').split('/').map(safeSegment)
    await writeAtomically(join(folder, ...segments), member.bytes())
  }
}

/**
 * Installs the program in place of the previous one, and gives its prompts, one for each day. When it
 * is no longer wanted once it is here, nothing changes.
 */
function installProgram(
  { userDataFolder, platform: { fetch } }: HostContext,
  url: string,
  portraitUrl: string | null | undefined,
  isWanted: () => boolean,
) {
  const program = safeSegment(posix.parse(fileNameOf(url)).name)

  return replaceTree(userDataFolder, 'coachFiles', async (coachFiles, scratch) => {
    const folder = join(coachFiles, program)
    const archive = join(scratch, 'program.zip')
    await downloadToFile(fetch, url, archive, MAX_BYTES)
    const lines = await withZipMembers(archive, async (members) => {
      await unpack(members, folder)
      // The folder keeps the address's spelling, by which the window asks for its pictures.
      const names = [program, spelledOut(program)]
      const prompts = members.find((member) => names.includes(member.name))
      if (!prompts) return []
      if (prompts.size > MAX_PROMPTS_BYTES) throw new Error('The prompts are too long')
      return (await readMemberText(prompts)).split('\n')
    })
    if (portraitUrl) {
      const portrait = join(folder, 'author', fileNameOf(portraitUrl))
      await downloadToFile(fetch, portraitUrl, portrait, MAX_BYTES)
    }
    return isWanted() ? lines : null
  })
}

export function registerCoachChannels(context: HostContext): void {
  const { channels, userDataFolder } = context
  let lastChosen = 0
  let installed = 0
  channels.handle(
    'renderer->main:downloadCoachProgram',
    {
      argument: z.object({ coachUrl: z.string(), coachAuthorImageUrl: z.string().nullish() }),
      failure: '',
    },
    ({ coachUrl, coachAuthorImageUrl }) => {
      const chosen = ++lastChosen
      return installProgram(context, coachUrl, coachAuthorImageUrl, () => {
        // A slow download must not replace a program that was chosen after it.
        if (chosen < installed) return false
        installed = chosen
        return true
      })
    },
  )

  channels.handle(
    'renderer->main:deleteCoachProgram',
    { argument: z.string(), failure: undefined },
    (program) => removeTree(treePath(userDataFolder, 'coachFiles', program)),
  )
}
