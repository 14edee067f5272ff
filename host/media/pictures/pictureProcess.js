// @ts-check
// Plain JavaScript, so that unit tests can start it as it stands.
import sharp from 'sharp'

const drawings = {
  /**
   * An upright copy whose short side is `side` at most.
   * @param {Buffer} bytes
   * @param {number} side
   * @param {number} [quality]
   */
  async reduced(bytes, side, quality = 80) {
    const picture = sharp(bytes)
      .autoOrient()
      .resize(side, side, { fit: 'outside', withoutEnlargement: true })
    // Browsers tell a picture's format by its bytes, whatever its name says.
    return (
      (await picture.metadata()).hasAlpha ? picture.png() : picture.jpeg({ quality })
    ).toBuffer()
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

/** @param {{ id: number, drawing: keyof Drawings, args: [never, never, never] }} request */
async function answer({ id, drawing, args }) {
  try {
    process.send?.({ id, picture: await drawings[drawing](...args) })
  } catch (error) {
    process.send?.({ id, error })
  }
}
process.on('message', answer)

// A terminal sends these to the host as well, which may still need pictures while it quits.
for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {})
// An ordinary exit waits for the library's threads, now and then for ever.
const end = () => process.kill(process.pid, 'SIGKILL')
process.on('disconnect', end)
process.on('uncaughtException', (error) => {
  console.error(error)
  end()
})
