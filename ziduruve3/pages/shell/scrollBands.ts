export interface ScrollBand {
  /** Both in percent. */
  top: number
  opacity: number
}

/** Sorts places in the document, each a fraction of its height, into a hundred bands. */
export function scrollBands(places: number[]): ScrollBand[] {
  const counts = new Map<number, number>()
  for (const place of places) {
    const band = Math.min(Math.max(Math.floor(place * 100), 0), 99)
    counts.set(band, (counts.get(band) ?? 0) + 1)
  }
  const most = Math.max(...counts.values())
  return [...counts]
    .sort(([first], [second]) => first - second)
    .map(([top, count]) => ({ top, opacity: (count / most) * 100 }))
}
