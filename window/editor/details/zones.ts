import { plainZoneName } from '@shared/journal/dates'
import { IANAZone } from 'luxon'

/** The browser lists these zones under the names that their cities have given up. */
const RENAMED: Record<string, string> = {
  'Africa/Asmera': 'Africa/Asmara',
  'America/Coral_Harbour': 'America/Atikokan',
  'America/Godthab': 'America/Nuuk',
  'Asia/Calcutta': 'Asia/Kolkata',
  'Asia/Katmandu': 'Asia/Kathmandu',
  'Asia/Rangoon': 'Asia/Yangon',
  'Asia/Saigon': 'Asia/Ho_Chi_Minh',
  'Atlantic/Faeroe': 'Atlantic/Faroe',
  'Europe/Kiev': 'Europe/Kyiv',
  'Pacific/Enderbury': 'Pacific/Kanton',
  'Pacific/Ponape': 'Pacific/Pohnpei',
  'Pacific/Truk': 'Pacific/Chuuk',
}

/** A zone that is missing or unknown counts as UTC, as it does in the calendar. */
export const knownZone = (zone: string) => (IANAZone.isValidZone(zone) ? zone : 'UTC')

export function zoneName(zone: string): string {
  return (RENAMED[zone] ?? plainZoneName(zone)).replaceAll('_', ' ')
}

/** Every zone, the given ones first, and each name once. */
export function listZones(first: string[]): string[] {
  const byName = new Map<string, string>()
  for (const zone of [...first, ...Intl.supportedValuesOf('timeZone')]) {
    if (!byName.has(zoneName(zone))) byName.set(zoneName(zone), zone)
  }
  return [...byName.values()]
}
