import type { PickedMetadata } from '@shared/channels/files'
import { DateTime, IANAZone } from 'luxon'
import type { EntryDetails } from '../storedEntry'
import { knownZone } from './zones'

/** A date and a time as the fields of a form hold them, and the zone in which they are meant. */
export interface WallClock {
  day: string
  time: string
  zone: string
}

export function wallClockOf(date: Date, entryZone: string): WallClock {
  const zone = knownZone(entryZone)
  const [day = '', time = ''] = DateTime.fromJSDate(date, { zone }).toISO()?.split('T') ?? []
  return { day, time: time.slice(0, 5), zone }
}

/** Null while a field is empty or half typed. */
export function instantOf({ day, time, zone }: WallClock): Date | null {
  const instant = DateTime.fromISO(`${day}T${time}`, { zone })
  return zone && instant.isValid && instant.year >= 1000 ? instant.toJSDate() : null
}

/** The changes that a picked photo suggests. */
export function detailsFromPhoto({ date, timezone, location }: PickedMetadata) {
  const changes: Partial<EntryDetails> = location ? { location } : {}
  if (!date) return changes
  // The host read the camera's clock as if it stood in this computer's zone.
  const clock = DateTime.fromJSDate(date)
  const zone = timezone && IANAZone.isValidZone(timezone) ? timezone : (clock.zoneName ?? 'UTC')
  const entryDate = clock.setZone(zone, { keepLocalTime: true }).toJSDate()
  return { ...changes, entryDate, timezone: zone }
}
