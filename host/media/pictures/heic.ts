import { open, readFile } from 'node:fs/promises'
import { drawPicture } from './drawPicture'

const HEIC_SIGNATURE = /^.{4}ftyp(?:hei[cxms]|hev[cxms]|mif1|msf1)/s

/** By the first bytes: phones and messengers also name such photos ".jpg". */
export async function isHeic(path: string): Promise<boolean> {
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0)
    return HEIC_SIGNATURE.test(buffer.toString('latin1'))
  } finally {
    await file.close()
  }
}

/** A HEIC photo, which hardly any program but a phone's shows, as a JPEG file. */
export async function heicToJpeg(path: string): Promise<Buffer> {
  return drawPicture('heicToJpeg', await readFile(path))
}
