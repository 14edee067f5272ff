import { boundedLine } from '@shared/journal/boundedLine'
import { entryDateTokens, isEntryDate } from '@shared/journal/dates'
import { previewOf } from '@shared/journal/entryFields'
import { ABSENT_V1 } from '@shared/journal/generation'
import type { EntryV1 } from '@shared/journal/records'
import { z } from '@shared/zodWithoutEval'
import type { GoogleDriveClient } from '../../clients/googleDrive'

// The files come from the product's other clients too, which leave values out.
const text = z.string().catch('')
const number = (absent: number) => z.number().catch(absent)

const weather = z.object({
  id: number(-1),
  degree_c: number(ABSENT_V1),
  description: text,
  icon: text,
  place: text,
})

const entryFile = z.object({
  date_journal: z.number().refine(isEntryDate),
  date_modified: number(0),
  timezone: text,
  text,
  mood: number(0),
  lat: number(ABSENT_V1),
  lon: number(ABSENT_V1),
  address: text,
  label: text,
  folder: text,
  sentiment: number(0),
  favourite: z.boolean().catch(false),
  music_title: text,
  music_artist: text,
  weather: weather.catch(() => weather.parse({})),
  photos: z.array(z.string()).catch([]),
  tags: z.array(z.string()).catch([]),
  type: z.enum(['html', 'markdown', '']).catch(''),
})

/** The row's fields and the tag titles in the text of an `EntryV1Json`; throws when it is none. */
function parseEntryFile(content: string) {
  const json = entryFile.parse(JSON.parse(content))
  const { timezone, address, label, folder, sentiment, favourite, mood, type } = json
  const fields = {
    ...{ timezone, address, label, folder, sentiment, favourite, mood, type },
    text: json.text,
    photos: json.photos,
    previewText: previewOf(json.text, type),
    dateOfJournal: json.date_journal,
    dateModified: json.date_modified || json.date_journal,
    lat: json.lat,
    lon: json.lon,
    musicTitle: json.music_title,
    musicArtist: json.music_artist,
    weatherId: json.weather.id || -1,
    weatherDegreeC: json.weather.degree_c,
    weatherDesc: json.weather.description,
    weatherIcon: json.weather.icon,
    weatherPlace: json.weather.place,
    ...entryDateTokens(json.date_journal, timezone),
  } satisfies Partial<EntryV1>
  return { fields, tags: json.tags.map((tag) => boundedLine(tag.toLowerCase())) }
}

/** Tells a file that holds no entry from an answer that is not the file. */
export class DamagedFile extends Error {}

/** Null when the file is gone. */
export async function readEntryFile(drive: GoogleDriveClient, id: string) {
  const content = await drive.readFile(id)
  if (!content) return null
  try {
    return parseEntryFile(await content.text())
  } catch {
    // The parser's own message would quote the file.
    const { size = content.size } = (await drive.details(id)) ?? {}
    if (size === content.size) throw new DamagedFile('The file is not an entry')
    throw new Error('The answer was not the file')
  }
}

/** Null also for a damaged file: it holds nothing that a write or a deletion could take away. */
export function readEntryIfAny(drive: GoogleDriveClient, id: string) {
  return readEntryFile(drive, id).catch((error: unknown) => {
    if (error instanceof DamagedFile) return null
    throw error
  })
}
