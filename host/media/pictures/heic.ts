import { readFile } from 'node:fs/promises'
import { drawPicture } from './drawPicture'

/** A HEIC photo, which hardly any program but a phone's shows, as a JPEG file. */
export async function heicToJpeg(path: string): Promise<Buffer> {
  return drawPicture('heicToJpeg', await readFile(path))
}
