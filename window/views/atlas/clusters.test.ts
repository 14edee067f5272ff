/*
 * Checks the grouping of places by its promises: no place is lost, areas hold only their own
 * group, and cuts fall in wide gaps.
 */
import { expect, test } from 'vitest'
import { areaAround, clusterPlaces } from './clusters'

test("a group's area holds its own places and no others", () => {
  // A fixed seed gives the same places on every run.
  let seed = 7
  const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647
  // Two thirds crowd into a tenth of a degree, the rest are spread worldwide.
  const places = Array.from({ length: 3000 }, (_, index) =>
    index % 3
      ? { lat: 48 + random() / 10, lng: 11 + random() / 10 }
      : { lat: random() * 180 - 90, lng: random() * 360 - 180 },
  )
  for (const size of [0.1, 0.01, 0.0001]) {
    const groups = clusterPlaces(places, size)
    expect(groups.flat()).toHaveLength(places.length)
    for (const group of groups) {
      const { south, west, north, east } = areaAround(group)
      const inside = places.filter(
        ({ lat, lng }) => lat >= south && lat <= north && lng >= west && lng <= east,
      )
      expect(inside).toHaveLength(group.length)
    }
  }
})

test('places are parted where they lie furthest from each other', () => {
  const at = (lng: number) => ({ lat: 0, lng })
  // The span of 42 exceeds 12, so it is cut at the gap from 10 to 40; 0 to 10 then fits.
  const groups = clusterPlaces([0, 9, 40, 10, 42].map(at), 12 / 360)
  expect(groups.map((group) => group.map(({ lng }) => lng))).toEqual([
    [0, 9, 10],
    [40, 42],
  ])
  expect(clusterPlaces([at(3), at(3)], 0)).toHaveLength(1)
  expect(clusterPlaces([], 1)).toEqual([])
})
