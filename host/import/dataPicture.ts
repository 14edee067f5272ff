import { drawPicture } from '@host/media/pictures/drawPicture'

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
