/*
 * Pins the edges of the warning bands and the wording of the storage text, including a limit of
 * zero.
 */
import { expect, test } from 'vitest'
import { entriesQuota, storageQuota } from './quota'

// Both edges are exclusive: exactly 65 or 85 percent still belongs to the lower band.
test.each([
  [65, 100, undefined],
  [66, 100, 'yellow-darken-1'],
  [85, 100, 'yellow-darken-1'],
  [86, 100, 'error'],
  [86, 0, undefined],
])('%i entries of %i are in the band %s', (entriesCount, entriesCountLimit, band) => {
  expect(entriesQuota({ id: 'a', entriesCount, entriesCountLimit }).band).toBe(band)
})

test.each([
  [0, 999, '0 B of 999 B used'],
  [123_456_789, 10e9, '123 MB of 10 GB used'],
  [1000, 0, '∞'],
])('%i of %i bytes read "%s"', (filesStorageSize, filesStorageSizeLimit, text) => {
  expect(storageQuota({ id: 'a', filesStorageSize, filesStorageSizeLimit }).text).toBe(text)
})
