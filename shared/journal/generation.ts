import type { EntryV1, EntryV2, LatLng } from './records'

export const LOCAL_JOURNAL_ID = ''

/** How the first generation, and its files on Drive, store an absent coordinate or temperature. */
export const ABSENT_V1 = Number.MAX_VALUE

/** Sync and self-hosted drives use the second generation of every record. */
export function isSecondGeneration(linkedAccountId: string): boolean {
  return linkedAccountId.startsWith('sync-') || linkedAccountId.startsWith('self-')
}

export function isEntryV1(entry: EntryV1 | EntryV2): entry is EntryV1 {
  return 'jId' in entry
}

/** A stored coordinate or temperature of either generation, or null when it stands for none. */
export function measuredValue(value: number | null | undefined): number | null {
  return value != null && value < 1000 ? value : null
}

/** Earlier releases stored a 0 as absent, so of a place that is half there the other half is 0. */
export function placeOf(entry: EntryV1 | EntryV2): LatLng | null {
  const lat = measuredValue(entry.lat)
  const lng = measuredValue(isEntryV1(entry) ? entry.lon : entry.lng)
  return lat === null && lng === null ? null : { lat: lat ?? 0, lng: lng ?? 0 }
}
