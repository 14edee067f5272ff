/*
 * Checks the conversions between what the detail fields show and what an entry stores:
 * coordinates, a date with its clock and zone, a photo's metadata and the names of zones.
 */
import { expect, test } from 'vitest'
import { parseCoordinates } from './coordinates'
import { detailsFromPhoto, instantOf, wallClockOf } from './entryTime'
import { listZones, zoneName } from './zones'

// 91 and -181 lie just outside the ranges of latitude and longitude. In "48,85 2,29" the first
// comma already separates two numbers, and the rest then fits no pair.
test.each([
  ['48.8584, 2.2945', { lat: 48.8584, lng: 2.2945 }],
  [' -33.86 151 ', { lat: -33.86, lng: 151 }],
  ['91, 0', null],
  ['10, -181', null],
  ['48,85 2,29', null],
  ['Paris', null],
])('reads the coordinates %j', (text, expected) => {
  expect(parseCoordinates(text)).toEqual(expected)
})

test('the fields show the clock of the entry’s zone, and UTC for an unknown one', () => {
  const date = new Date('2024-12-31T20:15:00Z')
  // Tokyo is nine hours ahead of UTC, so 20:15 on the last day of 2024 is 05:15 in the next year.
  const tokyo = { day: '2025-01-01', time: '05:15', zone: 'Asia/Tokyo' }
  expect(wallClockOf(date, 'Asia/Tokyo')).toEqual(tokyo)
  expect(instantOf(tokyo)).toEqual(date)
  expect(wallClockOf(date, '')).toEqual({ day: '2024-12-31', time: '20:15', zone: 'UTC' })
})

// The year 20 is a valid date, but `instantOf` wants 1000 or more, because a year that is half
// typed looks like this.
test.each([{ day: '' }, { day: '0020-01-01' }, { time: '' }, { zone: '' }])(
  'the unfinished field %j gives no date',
  (part) => {
    expect(instantOf({ day: '2025-01-01', time: '05:15', zone: 'UTC', ...part })).toBeNull()
  },
)

test('a photo keeps the time its camera showed, in the zone it names', () => {
  // Month 6 is July. The date is made in the zone of the machine, so its clock reads 18:30
  // wherever the test runs.
  const date = new Date(2021, 6, 4, 18, 30)
  expect(detailsFromPhoto({ date, timezone: 'Etc/GMT-9' })).toEqual({
    entryDate: new Date('2021-07-04T18:30:00+09:00'),
    timezone: 'Etc/GMT-9',
  })
  // The signs of the Etc zones are reversed: Etc/GMT-9 is nine hours ahead of UTC.
  expect(zoneName('Etc/GMT-9')).toBe('GMT+9')
  expect(detailsFromPhoto({ date }).entryDate).toEqual(date)
})

test('a zone is listed once, under the name that its city has now', () => {
  const names = listZones(['Asia/Kolkata', 'UTC']).map(zoneName)
  expect(names.slice(0, 2)).toEqual(['Asia/Kolkata', 'UTC'])
  expect(names).toContain('Europe/Kyiv')
  expect(names.filter((name) => /Kolkata|Calcutta/.test(name))).toHaveLength(1)
})
