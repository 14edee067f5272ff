/*
 * Lays one fault at a time over a reply that passes and expects the same error for each. The name
 * is one character over its limit, and w05d has the shape of a code but no place in the list.
 */
import { expect, test } from 'vitest'
import { checkWeather } from './weatherRecord'

const link = 'https://weather.example'
const sound = {
  tempDegreeC: '-3.5',
  code: 'w13n',
  name: 'Snow',
  lastUpdatedAt: '2026-01-01T10:00:00.000Z',
  attribution: { text: 'Example', link },
}

test.each([
  { tempDegreeC: null },
  { code: 'w05d' },
  { name: 'x'.repeat(65) },
  { lastUpdatedAt: '2026-01-01T10:00:00Z' },
  { attribution: { text: 'Example', link: 'https://elsewhere.example' } },
])('a sound reply is refused once it has %j', (fault) => {
  expect(checkWeather(sound, link).tempDegreeC).toBe(-3.5)
  expect(() => checkWeather({ ...sound, ...fault }, link)).toThrow('Invalid weather response')
})
