/*
 * Checks that `burstAmounts` sums the rewards past the third into one burst, skips amounts out of
 * range and reads at most a hundred records.
 */
import { expect, test, vi } from 'vitest'
import { burstAmounts } from './gemRecords'

vi.mock('@window/services/i18n', () => ({ t: String }))

test.each([
  [
    [5, 10, 15, 20, 25, 30],
    [5, 10, 15, 75],
  ],
  [[0, 7, 1_000_001], [7]],
  [Array<number>(101).fill(1), [1, 1, 1, 97]],
])('pending rewards make at most four bursts (%#)', (amounts, bursts) => {
  expect(burstAmounts(amounts.map((amount) => ({ id: 'r', amount })))).toEqual(bursts)
})
