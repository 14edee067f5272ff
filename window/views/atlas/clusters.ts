import type { Area } from '@window/journal/places'

interface Position {
  lat: number
  lng: number
}

/** A place on the flat map, on which the world is one unit wide. */
interface Point<P> {
  x: number
  y: number
  place: P
}

/** The flat map ends soon after it, and never reaches the poles. A pin there is seen whole. */
const LAST_LATITUDE = 84

export const latitudeOnMap = (latitude: number) =>
  Math.max(-LAST_LATITUDE, Math.min(latitude, LAST_LATITUDE))

type Axis = 'x' | 'y'

interface Span {
  axis: Axis
  first: number
  length: number
}

const STRIPS = 24

function toPoint<P extends Position>(place: P): Point<P> {
  const latitude = latitudeOnMap(place.lat)
  const y = Math.log(Math.tan(Math.PI / 4 + (latitude * Math.PI) / 360)) / (2 * Math.PI)
  return { x: place.lng / 360, y, place }
}

function spanOf(points: Point<unknown>[], axis: Axis): Span {
  let [first, last] = [Infinity, -Infinity]
  for (const { [axis]: position } of points) {
    first = Math.min(first, position)
    last = Math.max(last, position)
  }
  return { axis, first, length: last - first }
}

/**
 * Where the widest gap ends that reaches into the middle half, so that no cut is lopsided. Strips
 * find it without sorting, but for gaps that are narrower than a strip.
 */
function widestGap(points: Point<unknown>[], { axis, first, length }: Span): number {
  const strips = Array.from({ length: STRIPS }, () => ({ least: Infinity, most: -Infinity }))
  for (const { [axis]: position } of points) {
    const strip = strips[Math.min(Math.floor(((position - first) / length) * STRIPS), STRIPS - 1)]!
    strip.least = Math.min(strip.least, position)
    strip.most = Math.max(strip.most, position)
  }
  let [cut, widest, from] = [first, 0, first]
  for (const { least, most } of strips.filter(({ least }) => least < Infinity)) {
    const isCentral = least > first + length / 4 && from < first + (3 * length) / 4
    if (isCentral && least - from > widest) [cut, widest] = [least, least - from]
    from = most
  }
  return cut
}

function divide<P>(points: Point<P>[], size: number): Point<P>[][] {
  const [width, height] = [spanOf(points, 'x'), spanOf(points, 'y')]
  const longer = width.length >= height.length ? width : height
  if (longer.length <= size) return [points]
  const cut = widestGap(points, longer)
  const [before, after]: [Point<P>[], Point<P>[]] = [[], []]
  for (const point of points) (point[longer.axis] < cut ? before : after).push(point)
  return [...divide(before, size), ...divide(after, size)]
}

/**
 * Groups the places that lie within `size` of each other, as a share of the world's width. Straight
 * cuts keep the groups' areas apart, so that an area holds its own group's entries and no others.
 */
export function clusterPlaces<P extends Position>(places: readonly P[], size: number): P[][] {
  if (places.length === 0) return []
  return divide(places.map(toPoint), size).map((group) => group.map(({ place }) => place))
}

export function areaAround(places: readonly Position[]): Area {
  const area = { south: 90, west: 180, north: -90, east: -180 }
  for (const { lat, lng } of places) {
    area.south = Math.min(area.south, lat)
    area.north = Math.max(area.north, lat)
    area.west = Math.min(area.west, lng)
    area.east = Math.max(area.east, lng)
  }
  return area
}
