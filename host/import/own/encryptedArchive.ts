/*
 * Imports a second-generation archive whose texts, addresses, weather places, coordinates and
 * media are sealed. Entries pass through the run one at a time: the JSON is first mapped as in a
 * plain archive, then its sealed fields are decrypted, then its media are added. The one private
 * key unwraps the blocks of the fields as well as the key of each media file. A field that stays
 * shut is told to the draft and does not stop the entry.
 */
import type { KeyObject } from 'node:crypto'
import { posix } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { readMemberText, type ZipMember } from '@host/files/zipArchive'
import { throughCipher } from '@host/media/byteStreams'
import { fileDecipher, unwrapSharedKey } from '@host/media/endToEnd'
import type { ImportEntryContent } from '@shared/channels/import'
import { parseLocation } from '@shared/journal/v2/payload'
import { z } from 'zod'
import { field } from '../entryContent'
import type { EntryDraft } from '../entryDraft'
import type { ImportRun } from '../importRun'
import { readMemberJson } from '../members'
import { entriesWithMedia } from './entryFolders'
import { mapRidevaV2Entry } from './entryMapping'

/** Where the sync puts the coordinates of an encrypted drive's entry. */
const sealedFields = z.object({ encryptedLocation: field.text })

/** Blocks are joined before decoding: a character may straddle two of them. */
async function decryptFieldLines(
  sealed: string,
  privateKey: KeyObject,
  run: ImportRun,
): Promise<string> {
  const blocks: Buffer[] = []
  for (const line of sealed.split('\n')) {
    // An empty field has no blocks, so it comes out empty without counting as damage.
    if (!line.trim()) continue
    // A long text has thousands of blocks, and the window must not wait for all of them.
    await nextTurn()
    // The text is cut short here, but importEntry checks for cancellation after the read and
    // throws before it sends anything.
    if (run.isCancelled) break
    blocks.push(unwrapSharedKey(line, privateKey))
  }
  return Buffer.concat(blocks).toString()
}

/** A field that does not decrypt is left empty, and the entry is reported. */
async function decryptEntryFields(
  json: unknown,
  privateKey: KeyObject,
  draft: EntryDraft,
  run: ImportRun,
): Promise<ImportEntryContent> {
  // Shared by all calls of decrypt, so that several damaged fields of an entry make one report.
  let complete = true
  const decrypt = async (sealed: string) => {
    try {
      return await decryptFieldLines(sealed, privateKey, run)
    } catch (error) {
      console.error('Unable to decrypt a field of an imported entry: ', error)
      complete = false
      return ''
    }
  }
  const content = mapRidevaV2Entry(json, draft)
  const { text, address, weather } = content
  const coordinates = await decrypt(sealedFields.parse(json).encryptedLocation)
  const sealedLocation = parseLocation(coordinates)
  // Coordinates can decrypt well and still be no location. An empty string needs no check: after a
  // failure, decrypt has already cleared the flag.
  if (coordinates && !sealedLocation) complete = false
  const decrypted = {
    ...content,
    text: await decrypt(text),
    address: await decrypt(address),
    location: content.location ?? sealedLocation,
    weather: weather && { ...weather, place: await decrypt(weather.place) },
  }
  if (!complete) draft.reportMissing('Parts')
  return decrypted
}

async function decryptArchiveMedia(
  media: ZipMember,
  membersByName: Map<string, ZipMember>,
  privateKey: KeyObject,
): Promise<AsyncIterable<Buffer>> {
  // For e1/a.jpg this is e1/a-key.txt, with the IV on its first line and the wrapped key on its
  // second.
  const keyMember = membersByName.get(posix.join(media.folder, `${media.stem}-key.txt`))
  if (!keyMember) throw new Error('A media file has no key')
  const [iv = '', encryptedSharedKey = ''] = (await readMemberText(keyMember)).split('\n')
  return throughCipher(media.bytes(), fileDecipher({ iv, encryptedSharedKey }, privateKey))
}

export async function importEncryptedV2Archive(
  members: ZipMember[],
  run: ImportRun,
  privateKey: KeyObject,
): Promise<void> {
  // Built from all members, because entriesWithMedia leaves the key files out of an entry's media.
  const membersByName = new Map(members.map((member) => [member.name, member]))
  for (const { entry, index, media } of await entriesWithMedia(members)) {
    await run.importEntry('Encrypted Rideva V2', index, async (draft) => {
      const content = await decryptEntryFields(await readMemberJson(entry), privateKey, draft, run)
      for (const member of media) {
        if (!draft.admits(member.size)) continue
        const decrypt = () => decryptArchiveMedia(member, membersByName, privateKey)
        await draft.addBytes(decrypt, member.extension)
      }
      return content
    })
  }
}
