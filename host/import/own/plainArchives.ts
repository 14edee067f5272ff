import type { ZipMember } from '@host/files/zipArchive'
import { isMediaFileV1Name } from '@shared/journal/ids'
import { z } from 'zod'
import { orElse } from '../entryContent'
import type { ImportRun } from '../importRun'
import { groupMembers, isMedia, jsonMembers, readMemberJson } from '../members'
import { inNamedOrder } from '../namedOrder'
import { entriesWithMedia } from './entryFolders'
import { mapRidevaV1Entry, mapRidevaV2Entry } from './entryMapping'

/** The names of the entry's media, which are not all in an archive that could not be made whole. */
const mediaNames = z.object({ photos: orElse(z.array(z.unknown()), []).catch([]) })

/** With the folder, since several archives may have been unpacked and packed into one. */
function stemOf({ name, folder }: ZipMember): string {
  return name.slice(0, name.indexOf('.', folder.length))
}

const isAttachmentV1 = (member: ZipMember) => isMedia(member) || isMediaFileV1Name(member.fileName)

export async function importRidevaV1(members: ZipMember[], run: ImportRun): Promise<void> {
  const entries = jsonMembers(members)
  // A media file's name begins with its entry's id. Cutting each name at the few lengths that ids
  // have avoids comparing every file with every entry.
  const stemLengths = [...new Set(entries.map((entry) => stemOf(entry).length))].filter(Boolean)
  const mediaByStem = groupMembers(members.filter(isAttachmentV1), (member) =>
    stemLengths.map((length) => member.name.slice(0, length)),
  )

  for (const [position, entry] of entries.entries()) {
    await run.importEntry('Rideva V1', position + 1, async (draft) => {
      const json = await readMemberJson(entry)
      const content = mapRidevaV1Entry(json, draft)
      const { photos } = mediaNames.parse(json)
      const media = mediaByStem.get(stemOf(entry)) ?? []
      if (media.length < photos.length) draft.reportMissing('Files')
      // Whoever unpacks an archive and packs it again has its members in another order.
      await draft.addMembers(inNamedOrder(media, photos, ({ fileName }) => fileName))
      return content
    })
  }
}

export async function importRidevaV2(members: ZipMember[], run: ImportRun): Promise<void> {
  for (const { entry, index, media } of await entriesWithMedia(members)) {
    await run.importEntry('Rideva V2', index, async (draft) => {
      const content = mapRidevaV2Entry(await readMemberJson(entry), draft)
      await draft.addMembers(media)
      return content
    })
  }
}
