/*
 * Turns a stored V1 entry into the snake_case object that is written as its JSON file. One
 * function collects the entry, its media names and its tag titles from the database, and the other
 * builds the object from these without any database access, so it also serves callers that already
 * hold them.
 */
import type { JournalDatabase } from '../database'
import { ABSENT_V1, placeOf } from '../generation'
import type { EntryType, EntryV1 } from '../records'
import { tagTitlesV1 } from '../tags'
import { mediaFilesOfEntryV1 } from './media'

/** The file "<jId>.json" of a Google Drive journal and of a ZIP export. */
export interface EntryV1Json {
  id: string
  date_modified: number
  date_journal: number
  timezone: string
  text: string
  preview_text: string
  mood: number
  lat: number
  lon: number
  address: string
  label: string
  folder: string
  sentiment: number
  favourite: boolean
  music_title: string
  music_artist: string
  photos: string[]
  weather: { id: number; degree_c: number; description: string; icon: string; place: string }
  tags: string[]
  type: EntryType
}

/**
 * Gives null when this account has no entry with the id. The reads share no transaction of their
 * own, so a caller that needs them consistent has to provide one.
 */
export async function entryV1ToJson(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: string,
): Promise<EntryV1Json | null> {
  const entry = await db.entriesV1.get({ linkedAccountId, jId })
  if (!entry) return null
  const media = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
  return jsonOfEntryV1(
    entry,
    media.map(({ name }) => name),
    await tagTitlesV1(db, entry),
  )
}

/** Rows taken over from other clients' files can lack values, so each gets its default. */
export function jsonOfEntryV1(entry: EntryV1, photos: string[], tags: string[]): EntryV1Json {
  // Without a place both coordinates become `ABSENT_V1`. A coordinate of 0 is kept, since defaults
  // in destructuring replace only undefined.
  const { lat = ABSENT_V1, lng: lon = ABSENT_V1 } = placeOf(entry) ?? {}
  // The order of these keys is the order in the written text, which a test compares as a string.
  return {
    id: entry.jId,
    date_modified: entry.dateModified,
    date_journal: entry.dateOfJournal,
    timezone: entry.timezone || '',
    text: entry.text || '',
    preview_text: entry.previewText || '',
    mood: entry.mood || 0,
    lat,
    lon,
    address: entry.address || '',
    label: entry.label || '',
    folder: entry.folder || '',
    sentiment: entry.sentiment || 0,
    favourite: Boolean(entry.favourite),
    music_title: entry.musicTitle,
    music_artist: entry.musicArtist,
    photos: photos.filter(Boolean),
    weather: {
      id: entry.weatherId || -1,
      degree_c: entry.weatherDegreeC ?? ABSENT_V1,
      description: entry.weatherDesc || '',
      icon: entry.weatherIcon || '',
      place: entry.weatherPlace || '',
    },
    tags,
    type: entry.type || '',
  }
}
