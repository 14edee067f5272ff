/*
 * Puts the same typed texts through both functions, because whatever passes as a picture also
 * passes as a link, but not the reverse.
 */
import { expect, test } from 'vitest'
import { imageAddress, linkAddress } from './addresses'

test.each([
  [' https://example.org/a b ', 'https://example.org/a b', true],
  ['example.org:8080/a?b', 'https://example.org:8080/a?b', true],
  ['mailto:me@example.org', 'mailto:me@example.org', false],
  ['rideva://view//1700000000000-abc', 'rideva://view//1700000000000-abc', false],
  ['javascript:alert(1)//a.b', null, false],
  ['file:///etc/passwd', null, false],
  ['https://', null, false],
  ['two words', null, false],
])('%j as a link and as an image', (typed, link, isImage) => {
  expect(linkAddress(typed)).toBe(link)
  // Mail and entry addresses are links only, hence null here.
  expect(imageAddress(typed)).toBe(isImage ? link : null)
})
