import { Settings } from 'luxon'
import { afterEach, expect, test } from 'vitest'
import { wholeDays } from './dateRange'

afterEach(() => void (Settings.defaultZone = 'system'))

test('counts calendar days, whatever the clocks do between them', () => {
  Settings.defaultZone = 'Europe/Oslo'
  // Summer time ends twice in this range, which makes it an hour longer than 366 times 24.
  const days = wholeDays([new Date('2023-10-28T12:00Z'), new Date('2024-10-27T12:00Z')])
  expect(days).toEqual({
    start: Date.parse('2023-10-27T22:00:00.000Z'),
    end: Date.parse('2024-10-27T22:59:59.999Z'),
    count: 366,
  })
})
