/*
 * Builds tiny pictures byte by byte and checks the limits of `isEndlessPicture`. The bytes hold
 * just the structure that the counters walk through, so lengths and padding must be exact.
 */
import { expect, test } from 'vitest'
import { isEndlessPicture } from './endlessPicture'

/** Hexadecimal bytes; a text between quotes stands for its letters. */
function bytesOf(source: string): Uint8Array {
  // Gives two digits only for codes from 16 up; a lower one would shift all pairs after it.
  const letters = (_: string, text: string) =>
    [...text].map((letter) => letter.charCodeAt(0).toString(16)).join('')
  const digits = source.replace(/'([^']*)'/g, letters).replaceAll(' ', '')
  return Uint8Array.from(digits.match(/../g) ?? [], (pair) => parseInt(pair, 16))
}

/**
 * An extension with one block of four bytes, then an image with two colours of its own and one
 * block of two bytes.
 */
const GIF_IMAGE = '21f904 0000000000 2c 0000000001000100 80 000000ffffff 02 024401 00'

test.each([
  ['GIF', 10_000, `'GIF89a' 01000100 80 0000 000000ffffff`, GIF_IMAGE, '3b'],
  ['WebP', 10_000, `'RIFF' 00000000 'WEBP' 'VP8X' 01000000 0000`, `'ANMF' 03000000 01020300`, ''],
  ['PNG', 10_000, '89504e470d0a1a0a', `00000001 'fcTL' 00 00000000`, `00000000 'IEND' 00000000`],
  // The first segment holds a small picture, and another one follows the end.
  ['JPEG', 100, 'ffd8 ffe1 0006 ffda ffda', 'ffda 0002 12ff00ffd034', 'ffd9 ffda 0002 ffda 0002'],
])('a %s of more than %i images is endless', (_, most, start, image, end) => {
  const picture = (images: number) => bytesOf(start + image.repeat(images) + end)
  expect(isEndlessPicture(picture(most))).toBe(false)
  expect(isEndlessPicture(picture(most + 1))).toBe(true)
  // The cut falls within the last parts, where reading must neither fail nor count more.
  expect(isEndlessPicture(picture(most).subarray(0, -20))).toBe(false)
})

test.each([
  ['zTXt', true, `'k' 00 00`],
  ['iCCP', true, `'k' 00 00`],
  ['iTXt', true, `'k' 00 01`],
  ['iTXt', false, `'k' 00 00`],
])('a PNG with five megabytes of packed %s is endless: %s', (name, isEndless, start) => {
  // Only the declared length counts, here 5,000,000 or 805,696 against a limit of 4,000,000; the
  // content itself is not there.
  const picture = (length: string) => bytesOf(`89504e470d0a1a0a ${length} '${name}' ${start}`)
  expect(isEndlessPicture(picture('004c4b40'))).toBe(isEndless)
  expect(isEndlessPicture(picture('000c4b40'))).toBe(false)
})
