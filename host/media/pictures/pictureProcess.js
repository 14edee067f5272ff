// @ts-check
// Plain JavaScript, so that unit tests can start it as it stands.
import sharp from 'sharp'
import { answerCalls } from '../../platform/system/helperCalls.js'

/** More than a screen recording has. The window draws each image of a larger one for a second or so. */
const MAX_MOVING_PIXELS = 4_000_000

/**
 * The window draws a GIF as large as it says, the library only as large as its first image, if the
 * rest is improbable.
 * @param {Buffer} bytes
 * @param {import('sharp').Metadata} metadata
 */
function shownPixels(bytes, { format, width, height }) {
  return format === 'gif' ? bytes.readUInt16LE(6) * bytes.readUInt16LE(8) : width * height
}

const drawings = {
  /**
   * An upright copy whose short side is `side` at most. Null for what moves, unless it is huge.
   * @param {Buffer} bytes
   * @param {number} side
   * @param {number} [quality]
   */
  async reduced(bytes, side, quality = 80) {
    // Refusing a huge picture would leave it to the window, which takes far longer to draw it.
    const picture = sharp(bytes, { limitInputPixels: false })
      .autoOrient()
      .resize(side, side, { fit: 'outside', withoutEnlargement: true })
    const metadata = await picture.metadata()
    const { format, hasAlpha, pages = 1 } = metadata
    if (pages > 1 && shownPixels(bytes, metadata) <= MAX_MOVING_PIXELS) return null
    // A drawing can ask for hours of work, and the window shows none that is named as a photo.
    if (format === 'svg') throw new Error('This is no photo')
    // Browsers tell a picture's format by its bytes, whatever its name says.
    return (hasAlpha ? picture.png() : picture.jpeg({ quality })).toBuffer()
  },

  /** @param {Buffer} bytes */
  async pixels(bytes) {
    return shownPixels(bytes, await sharp(bytes, { limitInputPixels: false }).metadata())
  },

  /**
   * An upright copy whose long side is `side` at most.
   * @param {Buffer} bytes
   * @param {number} side
   * @param {string} format
   */
  async wallpaper(bytes, side, format) {
    const picture = sharp(bytes).autoOrient()
    const { width, height } = (await picture.metadata()).autoOrient
    const longSide = Math.max(width, height)
    if (longSide > side) {
      const [newWidth, newHeight] = [width, height].map((length) =>
        Math.max(1, Math.floor((length * side) / longSide)),
      )
      picture.resize(newWidth, newHeight, { fit: 'fill' })
    }
    return picture.toFormat(/** @type {keyof import('sharp').FormatEnum} */ (format)).toBuffer()
  },

  /** @param {Buffer} bytes */
  png: (bytes) => sharp(bytes).png().toBuffer(),

  /** @param {Buffer} bytes */
  async heicToJpeg(bytes) {
    const { default: decode } = await import('heic-decode')
    const { width, height, data } = await decode({ buffer: bytes })
    return sharp(data, { raw: { width, height, channels: 4 } })
      .jpeg({ quality: 100 })
      .toBuffer()
  },
}

/** @typedef {typeof drawings} Drawings */

answerCalls(drawings)
