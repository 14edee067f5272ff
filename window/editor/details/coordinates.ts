import type { LatLng } from '@shared/journal/records'

const PAIR = /^(-?\d+(?:\.\d+)?)(?:\s*[,;]\s*|\s+)(-?\d+(?:\.\d+)?)$/

export function formatCoordinates({ lat, lng }: LatLng): string {
  return [lat, lng].map((degrees) => Number(degrees.toFixed(5))).join(', ')
}

/** Reads "48.8584, 2.2945", as maps copy it. Null for anything that is no place on earth. */
export function parseCoordinates(text: string): LatLng | null {
  const [lat = NaN, lng = NaN] = PAIR.exec(text.trim())?.slice(1).map(Number) ?? []
  return Math.abs(lat) <= 90 && Math.abs(lng) <= 180 ? { lat, lng } : null
}
