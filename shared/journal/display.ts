/*
 * Turns the stored numbers and codes of an entry into short labels and picture paths. Values that
 * have no picture give an empty path, except that unknown weather and sync states fall back to a
 * general picture.
 */
import { ActivityCode, SyncState } from './enums'
import { ABSENT_V1 } from './generation'

type Reading = number | null | undefined

/** The temperature when there is one, else the coordinates, else nothing. */
export function formatTemperatureOrCoordinates(
  lat: Reading,
  lng: Reading,
  degreeC: Reading,
  unit?: string,
): string | undefined {
  // Compared with null, because 0 degrees is a temperature. The marker for an absent one ends here
  // with "", even if there are coordinates.
  if (degreeC != null) {
    if (degreeC === ABSENT_V1) return ''
    const [value, symbol] = unit === 'fahrenheit' ? [degreeC * 1.8 + 32, '°F'] : [degreeC, '°C']
    // -0.3 is rounded to "-0", which loses its sign here.
    return value.toFixed(0).replace(/^-0$/, '0') + symbol
  }
  if (lat == null || lng == null) return undefined
  return lat > 360 || lng > 360 ? '' : `Lat: ${lat.toFixed(2)} Long: ${lng.toFixed(2)}`
}

const FACES = ['very_satisfied', 'satisfied', 'neutral', 'dissatisfied', 'very_dissatisfied']

/** From 0 for the happiest face to 4 for the saddest; 5 is no face. */
export function sentimentLevel(value: Reading): 0 | 1 | 2 | 3 | 4 | 5 {
  // `!value` covers null, undefined, NaN and 0, the value for no mood.
  if (!value || !Number.isFinite(value) || value < 0) return 5
  if (value < 0.5) return 4
  if (value < 1) return 3
  if (value === 1) return 2
  return value < 1.5 ? 1 : 0
}

export function sentimentIconPath(value: Reading): string {
  // Level 5 lies past the end of FACES and so gives undefined.
  const face = FACES[sentimentLevel(value)]
  return face ? `/home/sentiment_3d/sentiment_3d_${face}.png` : ''
}

export function weatherIconPath(icon: string | null | undefined): string {
  if (!icon) return ''
  // The "w" is optional on the way in and put back on the way out: "10n" and "w10n" share a
  // picture.
  const code = /^w?((?:0[12349]|1[013]|50)[dn])$/.exec(icon)?.[1]
  return `/home/weather_3d/${code ? `w${code}` : 'unknown'}.png`
}

export function activityIconPath(activity: Reading): string {
  const known = Object.values(ActivityCode).some((code) => code === activity)
  return known ? `/home/activity_3d/a${activity}.png` : ''
}

export function syncStateIconPath(state: number | null | undefined): string {
  if (state === SyncState.SYNCED) return '/home/sync_3d/sync_done.png'
  if (state === SyncState.PARTIALLY_SYNCED) return '/home/sync_3d/sync_pending.png'
  return '/home/sync_3d/sync_unsync.png'
}
