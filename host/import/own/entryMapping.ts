/*
 * Turns the parsed JSON of a first- or second-generation entry into the content that an import
 * sends. Each generation has its own schema on top of the shared fields; once parseEntry has
 * applied it, whatever that generation names or nests differently is renamed for entryContent.
 * Encrypted archives use the second mapping too, with their fields still sealed.
 */
import type { ImportEntryContent } from '@shared/channels/import'
import { ABSENT_V1 } from '@shared/journal/generation'
import { z } from 'zod'
import { entryContent, field, locationOf, orElse, parseEntry } from '../entryContent'
import type { EntryDraft } from '../entryDraft'

/**
 * Any type but 'html', a missing one included, becomes markdown.
 */
const documentType = field.text.transform((type) => (type === 'html' ? type : 'markdown'))
/**
 * Without this, the mark for an absent value would be kept as a temperature.
 */
const temperature = field.measure.transform((degrees) => (degrees === ABSENT_V1 ? null : degrees))
const weatherFields = {
  id: orElse(z.number(), -1),
  description: field.text,
  icon: field.text,
  place: field.text,
}

const commonFields = {
  address: field.text,
  favourite: field.flag,
  sentiment: field.code,
  tags: field.tags,
  text: field.text,
  timezone: field.zone,
  type: documentType,
}

const entryV1Json = z.object({
  ...commonFields,
  date_journal: field.date,
  mood: field.code,
  lat: field.measure,
  lon: field.measure,
  music_artist: field.text,
  music_title: field.text,
  weather: z.object({ ...weatherFields, degree_c: temperature }).nullish(),
})

export function mapRidevaV1Entry(json: unknown, draft: EntryDraft): ImportEntryContent {
  const { date_journal, mood, lat, lon, music_artist, music_title, weather, ...common } =
    parseEntry(entryV1Json, json, draft)
  return entryContent({
    ...common,
    entryDate: date_journal,
    activity: mood,
    location: locationOf(lat, lon),
    music: { artist: music_artist, title: music_title },
    weather: weather ? renameTemperature(weather) : null,
  })
}

/**
 * Only the name changes: an absent temperature is null by now.
 */
function renameTemperature<T extends { degree_c: number | null }>({ degree_c, ...rest }: T) {
  return { ...rest, degreeC: degree_c }
}

const entryV2Payload = z.object({
  ...commonFields,
  dateOfJournal: field.date,
  activity: field.code,
  location: z.object({ lat: field.measure, lng: field.measure }).nullish(),
  music: orElse(z.object({ artist: field.text, title: field.text }), null),
  weather: orElse(z.object({ ...weatherFields, degreeC: temperature }), null),
})

/**
 * The location may be null, hence the optional reads. The schema does not list encryptedLocation,
 * which the encrypted importer takes from the JSON itself.
 */
export function mapRidevaV2Entry(json: unknown, draft: EntryDraft): ImportEntryContent {
  const { dateOfJournal, location, ...unchanged } = parseEntry(entryV2Payload, json, draft)
  return entryContent({
    ...unchanged,
    entryDate: dateOfJournal,
    location: locationOf(location?.lat, location?.lng),
  })
}
