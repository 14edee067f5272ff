/*
 * Checks the address from which a picture is loaded, and the short form in which a storage address
 * is kept.
 */
import { expect, test } from 'vitest'
import { shownAddress, storedAddress } from './imageAddress'

const BASE = 'https://files.example/'

// The file photo.pdf ends in o.pdf too, yet only the whole name o.pdf gives way to t.png.
test.each([
  ['qka://a/o.pdf?b', `${BASE}a/t.png?b`],
  ['qka://a/photo.pdf', `${BASE}a/photo.pdf`],
  ['figures/a.png', 'qk://figures/a.png'],
  ['https://b.example/o.pdf', 'https://b.example/o.pdf'],
])('%s is shown from %s', (src, shown) => {
  expect(shownAddress(src, BASE)).toBe(shown)
})

test('a storage address is stored without its base, and not loaded while that is unset', () => {
  const stored = storedAddress(`${BASE}a.png`, BASE)
  expect(stored).toBe('qka://a.png')
  expect(shownAddress(stored, 'https://content.rideva.invalid/')).toBe('')
})
