/*
 * Turns two kinds of journal archive into entries: one property list per entry, or JSON journals
 * that hold a list of entries. Both take the same path: a zod schema checks the raw value, a
 * mapper shapes it with `entryContent`, and the callback of `run.importEntry` adds the photos to
 * the draft. The first kind pairs a photo with its entry by file stem, the second by the digest
 * that the entry lists.
 */
import { readMemberText, type ZipMember } from '@host/files/zipArchive'
import type { ImportEntryContent } from '@shared/channels/import'
import { z } from 'zod'
import { entryContent, field, locationOf, orElse, parseEntry } from '../entryContent'
import type { EntryDraft } from '../entryDraft'
import type { ImportRun } from '../importRun'
import { folderName, groupMembers, isMedia, parseJson } from '../members'
import { inNamedOrder } from '../namedOrder'
import { readJsonList } from './jsonList'
import { namedZone } from './namedZone'
import { readPropertyList } from './propertyList'

/**
 * Several references in a row count as one, so `![](dayone-moment:a)![](dayone-moment:b)` goes in
 * a single match. No match runs past a line end.
 */
const REFERENCES = String.raw`(?:!\[\]\(dayone-moment:[^()\n]*\))+`

/** A paragraph or a line of nothing else goes with its references: it would leave a gap. */
const PICTURES = new RegExp(`(?<=\\n\\n)${REFERENCES}\\n\\n|^${REFERENCES}\\n|${REFERENCES}`, 'gm')

/** Pictures become attachments, so their references in the text would lead nowhere. */
const withoutPictures = (text: string) => text.replace(PICTURES, '').trim()
/**
 * Text that is no number gives NaN and so null, and 0 gives null too.
 */
const coordinate = field.text.transform((text) => Number(text) || null)

/**
 * `Starred` may hold anything here, since the mapper takes only a real `true` for a favourite.
 */
const entryV1 = z.object({
  'Entry Text': field.text,
  'Creation Date': field.date,
  'Time Zone': field.zone,
  Location: z
    .object({ 'Place Name': field.text, Latitude: coordinate, Longitude: coordinate })
    .nullish(),
  Starred: z.unknown().optional(),
  Tags: field.tags,
})

function mapDayOneV1Entry(propertyList: unknown, draft: EntryDraft): ImportEntryContent {
  const entry = parseEntry(entryV1, propertyList, draft)
  return entryContent({
    text: withoutPictures(entry['Entry Text']),
    type: 'markdown',
    entryDate: entry['Creation Date'],
    timezone: namedZone(entry['Time Zone'], entry['Creation Date']),
    address: entry.Location?.['Place Name'] ?? '',
    location: locationOf(entry.Location?.Latitude, entry.Location?.Longitude),
    favourite: entry.Starred === true,
    tags: entry.Tags,
  })
}

/**
 * An entry `entries/A.doentry` gets the photo `photos/A.jpg`, since both have the stem `A`.
 */
export async function importDayOneV1(
  members: ZipMember[],
  entries: ZipMember[],
  run: ImportRun,
): Promise<void> {
  const photos = members.filter((member) => folderName(member) === 'photos' && isMedia(member))
  const photosByEntry = groupMembers(photos, (photo) => [photo.stem])

  for (const [position, entry] of entries.entries()) {
    // Numbers in reports start at 1, while `position` starts at 0.
    await run.importEntry('Dayone V1', position + 1, async (draft) => {
      // Read inside the callback, so that an unreadable entry fails alone. Nothing has been added
      // to the draft by then.
      const content = mapDayOneV1Entry(await readPropertyList(await readMemberText(entry)), draft)
      await draft.addMembers(photosByEntry.get(entry.stem))
      return content
    })
  }
}

/**
 * Items of any shape pass, because only their number is looked at.
 */
const otherMedia = orElse(z.array(z.unknown()), [])

const entryV2 = z.object({
  text: field.text,
  creationDate: field.date,
  timeZone: field.zone,
  location: z
    .object({ placeName: field.text, latitude: field.measure, longitude: field.measure })
    .nullish(),
  starred: field.flag,
  tags: field.tags,
  photos: orElse(z.array(z.object({ md5: field.text, identifier: field.text })), []),
  videos: otherMedia,
  audios: otherMedia,
  pdfAttachments: otherMedia,
})

/**
 * Takes an entry that is already parsed, because the caller also needs its photos and other media.
 */
function mapDayOneV2Entry(entry: z.output<typeof entryV2>): ImportEntryContent {
  return entryContent({
    text: withoutPictures(entry.text),
    type: 'markdown',
    entryDate: entry.creationDate,
    timezone: namedZone(entry.timeZone, entry.creationDate),
    address: entry.location?.placeName ?? '',
    location: locationOf(entry.location?.latitude, entry.location?.longitude),
    favourite: entry.starred,
    tags: entry.tags,
  })
}

/** The files are named by their digests, and lie in no order. */
function digestsOf({ text, photos }: z.output<typeof entryV2>): string[] {
  const named = Array.from(text.matchAll(/dayone-moment:\/*([^()\s]+)/g), ([, name]) => name)
  const ordered = inNamedOrder(photos, named, ({ identifier }) => identifier)
  // A digest listed twice would otherwise attach one file twice.
  return [...new Set(ordered.map(({ md5 }) => md5))]
}

/** A damaged journal does not keep the next one out. */
async function* entriesOf(journals: ZipMember[], run: ImportRun): AsyncGenerator<string> {
  for (const journal of journals) {
    try {
      // Entries are handed on while the list is read, so those before the damage are imported
      // already.
      yield* readJsonList(journal, 'entries')
    } catch (error) {
      run.reportUnreadable('JSON', error)
    }
  }
}

export async function importDayOneV2(
  members: ZipMember[],
  journals: ZipMember[],
  run: ImportRun,
): Promise<void> {
  // Exports that were unpacked and packed into one may hold the same photo several times.
  const photos = members.filter((member) => folderName(member) === 'photos')
  // Of several photos with one stem, the last stays in the map.
  const photosByDigest = new Map(photos.map((photo) => [photo.stem, photo]))

  // Counts on across the journals, so a number in a report is unique within the archive.
  let index = 0
  for await (const json of entriesOf(journals, run)) {
    await run.importEntry('Dayone V2', ++index, async (draft) => {
      const entry = parseEntry(entryV2, parseJson(json), draft)
      const content = mapDayOneV2Entry(entry)
      const digests = digestsOf(entry)
      // A digest without a file becomes an empty list, which `flatMap` drops.
      const found = digests.flatMap((digest) => photosByDigest.get(digest) ?? [])
      await draft.addMembers(found)
      const others = [entry.videos, entry.audios, entry.pdfAttachments].flat()
      // With the digests `m1` and `missing` and a file for `m1` alone, 1 < 2 reports the gap.
      // Videos, sounds and PDFs are not imported, so one of them is enough to report.
      if (found.length < digests.length || others.length > 0) draft.reportMissing('Files')
      return content
    })
  }
}
