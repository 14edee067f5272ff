import { open } from 'node:fs/promises'

const SIGNATURES = {
  heic: /^.{4}ftyp(?:hei[cxms]|hev[cxms]|mif1|msf1)/s,
  jpg: /^\xFF\xD8\xFF/,
  png: /^\x89PNG/,
  gif: /^GIF8/,
}

/** By the first bytes: phones, messengers and other journals do not name all photos rightly. */
export async function pictureFormat(path: string): Promise<keyof typeof SIGNATURES | undefined> {
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0)
    const start = buffer.toString('latin1')
    const formats = Object.keys(SIGNATURES) as (keyof typeof SIGNATURES)[]
    return formats.find((format) => SIGNATURES[format].test(start))
  } finally {
    await file.close()
  }
}
