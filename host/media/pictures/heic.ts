import { drawPicture } from './drawPicture'

/**
 * A HEIC photo, which hardly any program but a phone's shows, as a JPEG file. Undefined for one that
 * cannot be decoded, which is kept as it is.
 */
export async function heicToJpeg(photo: Buffer): Promise<Buffer | undefined> {
  return drawPicture('heicToJpeg', photo).catch((error: unknown) => {
    console.error('Unable to convert a HEIC photo: ', error)
    return undefined
  })
}
