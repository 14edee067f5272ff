/*
 * Checks that the grid holds whole weeks where these begin on Sunday, Monday or Saturday, and that
 * a day key must be a real date with padded numbers.
 */
import { dayKey, parseDayKey } from '@window/journal/dateLabels'
import { expect, test } from 'vitest'
import { weeksOfMonth } from './monthGrid'

// December 2024 and January of year 1 need days of a neighbouring year.
test.each([
  ['en', 2026, 2, '2026-02-01', '2026-02-28'],
  ['de', 2026, 2, '2026-01-26', '2026-03-01'],
  ['de', 2024, 12, '2024-11-25', '2025-01-05'],
  ['en', 1, 1, '0000-12-31', '0001-02-03'],
  ['ar-EG', 2024, 2, '2024-01-27', '2024-03-01'],
])('in %s the grid of %i-%i runs from %s to %s', (locale, year, month, first, last) => {
  const days = weeksOfMonth(year, month, locale).flat().map(dayKey)
  expect([days[0], days.at(-1)]).toEqual([first, last])
})

test.each(['2023-02-29', '2024-13-01', '2024-1-1', 'today', ''])('%j names no day', (key) => {
  expect(parseDayKey(key)).toBeNull()
})
