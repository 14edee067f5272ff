import type { ZipMember } from '@host/files/zipArchive'
import type { ImportRun } from '../importRun'
import {
  folderName,
  groupMembers,
  hasExtension,
  isMedia,
  jsonMembers,
  readMemberJson,
} from '../members'
import { mapRidevaV1Entry, mapRidevaV2Entry } from './entryMapping'

function stemOf(entry: ZipMember): string {
  return entry.name.slice(0, entry.name.indexOf('.'))
}

/** Imports bring in attachments of any kind, and the export names them as it names pictures. */
function isAttachmentV1(member: ZipMember): boolean {
  const isNamedById = /^-?\d+-[a-z\d]{16}-[a-z\d]{16}\.[a-z\d]{1,16}$/i.test(member.name)
  return isMedia(member) || (isNamedById && !hasExtension(member, '.json'))
}

export async function importRidevaV1(members: ZipMember[], run: ImportRun): Promise<void> {
  const entries = jsonMembers(members)
  // A media file's name begins with its entry's id. Cutting each name at the few lengths that ids
  // have avoids comparing every file with every entry.
  const stemLengths = [...new Set(entries.map((entry) => stemOf(entry).length))].filter(Boolean)
  const mediaByStem = groupMembers(
    members.filter((member) => member.folder === '' && isAttachmentV1(member)),
    (member) => stemLengths.map((length) => member.name.slice(0, length)),
  )

  for (const [position, entry] of entries.entries()) {
    await run.importEntry('Rideva V1', position + 1, async (draft) => {
      const content = mapRidevaV1Entry(await readMemberJson(entry))
      await draft.addMembers(mediaByStem.get(stemOf(entry)))
      return content
    })
  }
}

/** Each entry of a second-generation archive with the media that share its folder. */
export function entriesWithMedia(members: ZipMember[]) {
  const mediaByFolder = groupMembers(members.filter(isMedia), (member) => [member.folder])
  return jsonMembers(members).map((entry, position) => ({
    entry,
    index: position + 1,
    media: mediaByFolder.get(folderName(entry)) ?? [],
  }))
}

export async function importRidevaV2(members: ZipMember[], run: ImportRun): Promise<void> {
  for (const { entry, index, media } of entriesWithMedia(members)) {
    await run.importEntry('Rideva V2', index, async (draft) => {
      const content = mapRidevaV2Entry(await readMemberJson(entry))
      await draft.addMembers(media)
      return content
    })
  }
}
