import { open } from 'node:fs/promises'
import { fileExtension, mimeTypeForExtension } from '@shared/journal/mediaTypes'

const SIGNATURES = {
  heic: /^.{4}ftyp(?:hei[cxms]|hev[cxms]|mif1|msf1)/s,
  jpg: /^\xFF\xD8\xFF/,
  png: /^\x89PNG/,
  gif: /^GIF8/,
}

export type PictureFormat = keyof typeof SIGNATURES

/** By the first bytes: phones, messengers and other journals do not name all photos rightly. */
export async function pictureFormat(path: string): Promise<PictureFormat | undefined> {
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0)
    const start = buffer.toString('latin1')
    const formats = Object.keys(SIGNATURES) as PictureFormat[]
    return formats.find((format) => SIGNATURES[format].test(start))
  } finally {
    await file.close()
  }
}

/** A picture is shown only as what its name says. */
export function nameAsShown(name: string, format: PictureFormat | undefined): string {
  const extension = fileExtension(name)
  const isNamed = extension === format || mimeTypeForExtension(extension).startsWith('image/')
  return !format || isNamed ? name : `${name}.${format}`
}
