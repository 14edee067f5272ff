/*
 * Checks that a written offset or zone name yields a zone with that offset on the given date, and
 * that other input yields the computer's own.
 */
import { IANAZone } from 'luxon'
import { afterEach, expect, test, vi } from 'vitest'
import { namedZone } from './namedZone'

const JULY = new Date('2018-07-01T12:00:00Z')

afterEach(() => vi.unstubAllEnvs())

test.each([
  ['GMT+0200', 120],
  ['GMT-07:00', -420],
  ['UTC+14:00', 840],
  ['GMT+0000', 0],
  ['GMT+0530', 330],
  ['GMT+05:45', 345],
  ['GMT-0230', -150],
  ['America/New_York', -240],
])('finds a zone whose clocks showed what they showed in %s', (written, offset) => {
  // Tokyo's +0900 matches no row, so falling back to it would fail.
  vi.stubEnv('TZ', 'Asia/Tokyo')
  expect(IANAZone.create(namedZone(written, JULY)).offset(JULY.getTime())).toBeCloseTo(offset)
})

// Berlin is at +0200 in July, so the last case keeps it.
test.each([null, '', 'Mars/Olympus', 'GMT+0213', 'GMT-2500', 'GMT+0200'])(
  'takes the zone of this computer for %j',
  (written) => {
    vi.stubEnv('TZ', 'Europe/Berlin')
    expect(namedZone(written, JULY)).toBe('Europe/Berlin')
  },
)
