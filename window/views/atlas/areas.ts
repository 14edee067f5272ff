/*
 * Writes an area as text and reads it back, with null for text that is no area.
 */
import type { Area } from '@window/journal/places'

/** `south,west,north,east`, which names the area's page. */
export function areaKey({ south, west, north, east }: Area): string {
  return [south, west, north, east].join(',')
}

export function parseAreaKey(key: string): Area | null {
  // Number('') is 0, so a blank part must become NaN to be refused.
  const bounds = key.split(',').map((part) => (part.trim() ? Number(part) : NaN))
  if (bounds.length !== 4 || !bounds.every(Number.isFinite)) return null
  const [south, west, north, east] = bounds as [number, number, number, number]
  return south <= north ? { south, west, north, east } : null
}
