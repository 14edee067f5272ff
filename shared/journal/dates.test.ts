/*
 * Checks that `entryDateTokens` gives five whole numbers even for dates and zones that cannot be
 * read.
 */
import { expect, test } from 'vitest'
import { entryDateTokens } from './dates'

/**
 * The edge of a Date's range, which a zone's offset can overstep.
 */
const LAST_INSTANT = 8.64e15

test.each([
  ['no date', 'UTC'],
  ['', undefined],
  [LAST_INSTANT, 'Pacific/Kiritimati'],
  [-LAST_INSTANT, 'America/Los_Angeles'],
  ['2024-03-01T08:00:00Z', 'Nowhere/Land'],
])('an entry of %j in the zone %j has a place in the journal', (instant, zone) => {
  const tokens = Object.values(entryDateTokens(instant, zone))
  expect(tokens.filter(Number.isInteger)).toHaveLength(5)
})
