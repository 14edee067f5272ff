import { open, readFile } from 'node:fs/promises'
import { drawPicture } from '@host/media/pictures/drawPicture'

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

const KEPT_TYPES: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/jpg': '.jpg',
  'image/png': '.png',
  'image/gif': '.gif',
}

/** The picture of a `data:` address, as PNG where its own format would not be shown. */
export async function readDataPicture(
  address: string,
): Promise<{ bytes: Buffer; extension: string }> {
  const response = await fetch(address)
  const bytes = Buffer.from(await response.arrayBuffer())
  const type = response.headers.get('content-type')?.split(';')[0] ?? ''
  const extension = KEPT_TYPES[type]
  if (extension) return { bytes, extension }
  return { bytes: await drawPicture('png', bytes), extension: '.png' }
}
