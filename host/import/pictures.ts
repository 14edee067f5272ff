import { open, readFile } from 'node:fs/promises'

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

/** The pixels of a HEIC photo, which hardly any program but a phone's shows, as a JPEG file. */
export async function heicToJpeg(path: string): Promise<Buffer> {
  const { default: decode } = await import('heic-decode')
  const { default: sharp } = await import('sharp')
  const { width, height, data } = await decode({ buffer: await readFile(path) })
  return sharp(data, { raw: { width, height, channels: 4 } })
    .jpeg({ quality: 100 })
    .toBuffer()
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
  const { default: sharp } = await import('sharp')
  return { bytes: await sharp(bytes).png().toBuffer(), extension: '.png' }
}
