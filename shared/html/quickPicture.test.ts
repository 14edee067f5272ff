/*
 * Checks `sizeOf` and `isQuickPicture` on pictures that sharp really encodes, so that the places
 * where sizes are read fit actual files.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { isQuickPicture, sizeOf } from './quickPicture'

const plain = (width: number, height: number, channels: 3 | 4 = 3) =>
  sharp({ create: { width, height, channels, background: '#3850' } })

// Each is 30 × 20, so 600 pixels. WebP keeps its size in one of three layouts, told apart by byte
// 15.
test.each([
  ['GIF', plain(30, 20).gif()],
  ['PNG', plain(30, 20).png()],
  ['JPEG', plain(30, 20).jpeg()],
  ['progressive JPEG', plain(30, 20).withMetadata().jpeg({ progressive: true })],
  ['WebP', plain(30, 20).webp()],
  ['lossless WebP', plain(30, 20).webp({ lossless: true })],
  ['transparent WebP', plain(30, 20, 4).webp()],
  ['transparent AVIF', plain(30, 20, 4).avif()],
])('the pixels of a %s are counted', async (_, picture) => {
  expect(sizeOf(await picture.toBuffer())?.pixels).toBe(600)
})

test('a picture is shown as it is up to a size, which is smaller if it moves', async () => {
  // 24.5 million pixels, just below the limit of 25 million; the next has 25.5 million.
  expect(isQuickPicture(await plain(5000, 4900).png().toBuffer())).toBe(true)
  expect(isQuickPicture(await plain(5000, 5100).png().toBuffer())).toBe(false)
  const images = [plain(8, 8), plain(8, 8).negate()].map((image) => image.png().toBuffer())
  const film = await sharp(await Promise.all(images), { join: { animated: true } })
    .gif()
    .toBuffer()
  expect(isQuickPicture(film)).toBe(true)
  // Overwrites the width and height in the header. The 16 million pixels would do for a still
  // picture, but two images make it a moving one, whose limit is 10 million.
  film.writeUInt16LE(4000, 6)
  film.writeUInt16LE(4000, 8)
  expect(isQuickPicture(film)).toBe(false)
})
