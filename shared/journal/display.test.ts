/*
 * Pins down the texts and pictures that a journal shows for dates, readings, moods, weather and
 * activities, above all at the edges: midnight, a clock change, zero, and values that are missing
 * or unknown.
 */
import { expect, test } from 'vitest'
import { entryDateTokens, formatEntryDate } from './dates'
import { activityIconPath, formatTemperatureOrCoordinates } from './display'
import { sentimentLevel, weatherIconPath } from './display'

// At 23:30 UTC, Kolkata is 5:30 ahead and so already at 5:00 on New Year's Day. At 01:00 UTC on 31
// March, Berlin's clocks jump from 2:00 to 3:00.
test.each([
  ['2024-12-31T23:30:00Z', 'Asia/Kolkata', [2025, 1, 1, 5, 0]],
  ['2024-03-01T00:05:00Z', 'America/Los_Angeles', [2024, 2, 29, 16, 5]],
  ['2024-06-30T22:00:00Z', 'Europe/Berlin', [2024, 7, 1, 0, 0]],
  ['2024-03-31T01:00:00Z', 'Europe/Berlin', [2024, 3, 31, 3, 0]],
  ['2024-01-01T00:00:00Z', 'Etc/GMT+5', [2023, 12, 31, 19, 0]],
  ['2024-01-01T00:00:00Z', 'Nowhere/Land', [2024, 1, 1, 0, 0]],
  [-60_000, '', [1969, 12, 31, 23, 59]],
])('the date tokens of %s in %j', (instant, zone, tokens) => {
  expect(Object.values(entryDateTokens(instant, zone))).toEqual(tokens)
})

test('a date label names only a foreign zone, and never fails', () => {
  // Made from local parts, so the label reads 3:04 PM in whatever zone the test runs.
  const date = new Date(2024, 2, 1, 15, 4)
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone
  // The label compares offsets, not names. Chatham's includes 45 minutes, which sets it apart from
  // the zones of nearly all computers.
  const foreign = own === 'Pacific/Chatham' ? 'UTC' : 'Pacific/Chatham'
  expect(formatEntryDate(null, date, { tz: own })).toMatch(/^March 1, 2024.+3:04\sPM$/)
  expect(
    formatEntryDate('fr', date, { style: { year: 'numeric' }, tz: foreign, weekday: true }),
  ).toBe(`2024 (${foreign}) · ven.`)
  expect(formatEntryDate('en', 0, { tz: 'Etc/GMT-14' })).toContain(' (GMT+14)')
  expect(formatEntryDate('en', 'no date')).toBe('')
})

// 21.6 × 1.8 + 32 is 70.88, hence 71°F. A reading of 0, be it a degree or a longitude, counts as
// present.
test.each([
  [[1, 2, 21.6, 'fahrenheit'], '71°F'],
  [[null, null, -0.3, 'celsius'], '0°C'],
  [[1, 2, Number.MAX_VALUE, 'celsius'], ''],
  [[1, 2, 0, 'celsius'], '0°C'],
  [[1.234, -5, null, 'celsius'], 'Lat: 1.23 Long: -5.00'],
  [[51.48, 0, null, 'celsius'], 'Lat: 51.48 Long: 0.00'],
  [[Number.MAX_VALUE, 5, null, 'celsius'], ''],
  [[null, 5, null, 'celsius'], undefined],
] as const)('the reading of %j is %j', ([lat, lng, degreeC, unit], text) => {
  expect(formatTemperatureOrCoordinates(lat, lng, degreeC, unit)).toBe(text)
})

test('values map to their pictures', () => {
  const sentiments = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 1.75, 0, -1, NaN]
  expect(sentiments.map(sentimentLevel)).toEqual([4, 3, 3, 2, 1, 0, 0, 5, 5, 5])
  expect(['w10n', '10n', '05d', ''].map(weatherIconPath)).toEqual([
    '/home/weather_3d/w10n.png',
    '/home/weather_3d/w10n.png',
    '/home/weather_3d/unknown.png',
    '',
  ])
  // 8 lies past the last code and 2.5 between two of them.
  expect([0, 8, 2.5].map(activityIconPath)).toEqual(['/home/activity_3d/a0.png', '', ''])
})
