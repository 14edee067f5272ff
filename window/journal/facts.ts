/*
 * Turns an entry into short facts for display: mood, activity, weather, music and place, in that
 * order. Each is built whether or not the entry has it, with an empty text where nothing is known,
 * and factsOf drops the empty ones last.
 */
import {
  activityIconPath,
  formatTemperatureOrCoordinates,
  sentimentIconPath,
  weatherIconPath,
} from '@shared/journal/display'
import { isEntryV1, placeOf } from '@shared/journal/generation'
import { t } from '@window/services/i18n'
import { activityOf, type Entry } from './entries'
import { activityName, sentimentName } from './labels'

export interface Fact {
  picture?: string
  icon?: string
  text: string
  /** What a list, which has only one line, shows beside the picture. */
  brief?: string
}

/**
 * Leaves out empty parts, so "Song" without an artist stays "Song" and does not end in a
 * separator.
 */
const joined = (...parts: (string | null | undefined)[]) => parts.filter(Boolean).join(' · ')

function weatherFact(entry: Entry, temperatureUnit: string): Fact {
  const description = isEntryV1(entry) ? entry.weatherDesc : entry.weatherDescription
  const brief = formatTemperatureOrCoordinates(null, null, entry.weatherDegreeC, temperatureUnit)
  return { picture: weatherIconPath(entry.weatherIcon), text: joined(brief, description), brief }
}

function placeFact(entry: Entry): Fact {
  const { lat, lng } = placeOf(entry) ?? {}
  // An empty address also gives way to the coordinates, which ?? would not allow.
  const text = entry.address || formatTemperatureOrCoordinates(lat, lng, null) || ''
  return { icon: 'mdi-map-marker', text, brief: text }
}

/** What is known of an entry besides its date, its text and its tags, in words. */
export function factsOf(entry: Entry, temperatureUnit: string): Fact[] {
  const sentiment = sentimentName(entry.sentiment)
  const activity = activityName(activityOf(entry))
  const all: Fact[] = [
    { picture: sentimentIconPath(entry.sentiment), text: sentiment ? t(sentiment) : '' },
    { picture: activityIconPath(activityOf(entry)), text: activity ? t(activity) : '' },
    weatherFact(entry, temperatureUnit),
    { icon: 'mdi-music-note', text: joined(entry.musicTitle, entry.musicArtist) },
    placeFact(entry),
  ]
  // A picture or icon alone does not keep a fact; its text decides.
  return all.filter(({ text }) => text)
}
