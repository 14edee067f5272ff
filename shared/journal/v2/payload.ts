/*
 * Turns a stored entry into the object that is sent to the sync service. `entryV2ToPayload` reads
 * the row and its tag titles, and folds the flat music, weather and coordinate columns into nested
 * objects, or null where nothing is known. `parseLocation` goes the other way for a location
 * received as JSON.
 */
import type { JournalDatabase } from '../database'
import { measuredValue, placeOf } from '../generation'
import type { EntryType, EntryV2, LatLng } from '../records'
import { tagTitlesV2 } from '../tags'

/** An entry as the sync service's requests carry it. */
export interface EntryV2Payload {
  activity: number
  address: string
  dateOfJournal: string
  favourite: boolean
  location: LatLng | null
  music: { artist: string; title: string } | null
  sentiment: number
  tags: string[]
  /**
   * Null while only part of the entry has arrived from the server; an empty text is a complete
   * one.
   */
  text: string | null
  timezone: string
  type: EntryType
  weather: {
    degreeC: number | null
    description: string
    icon: string
    id: number
    place: string
  } | null
}

/** Reads a decrypted `encryptedLocation`. Null when it holds no coordinates. */
export function parseLocation(json: string): LatLng | null {
  try {
    // Text such as `null` parses but cannot be destructured; that error lands in the same `catch`
    // as malformed JSON.
    const { lat, lng } = JSON.parse(json)
    return typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : null
  } catch {
    return null
  }
}

function weatherOf(entry: EntryV2): EntryV2Payload['weather'] {
  const weather = {
    degreeC: measuredValue(entry.weatherDegreeC),
    description: entry.weatherDescription ?? '',
    icon: entry.weatherIcon ?? '',
    id: entry.weatherId || -1,
    place: entry.weatherPlace ?? '',
  }
  // One known value is enough: an icon alone keeps the object, with `id` -1 and `degreeC` null.
  // The temperature is compared with null so that 0 degrees counts as known.
  const { degreeC, id, ...texts } = weather
  const isKnown = degreeC !== null || id !== -1 || Object.values(texts).some(Boolean)
  return isKnown ? weather : null
}

export async function entryV2ToPayload(
  db: JournalDatabase,
  linkedAccountId: string,
  id: number,
): Promise<EntryV2Payload | null> {
  const entry = await db.entriesV2.get({ linkedAccountId, id })
  if (!entry) return null
  // Either half makes a song; an artist without a title is sent with an empty title.
  const { musicArtist: artist, musicTitle: title } = entry
  return {
    activity: entry.activity,
    address: entry.address,
    dateOfJournal: entry.dateOfJournal,
    favourite: Boolean(entry.favourite),
    location: placeOf(entry),
    music: artist || title ? { artist: artist ?? '', title: title ?? '' } : null,
    sentiment: entry.sentiment,
    tags: await tagTitlesV2(db, entry),
    text: entry.text,
    timezone: entry.timezone || '',
    type: entry.type,
    weather: weatherOf(entry),
  }
}
