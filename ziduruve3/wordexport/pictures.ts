import { fetchableAddress } from '@shared/fileAddresses'
import defaultExportImage from './templates/def'
import type { Picture } from './writing/runs'

const FETCH_TIMEOUT_MS = 30_000
/** More than a printer resolves at the width of the page. */
const MAX_REDRAWN_SIDE = 2400
const REDRAWN_QUALITY = 0.92

const PLACEHOLDER: Picture = { type: 'png', data: defaultExportImage, width: 20, height: 20 }

/** By the first bytes: a file's name, and with it its content type, can be wrong. */
const SIGNATURES = [
  ['png', '\x89PNG'],
  ['jpg', '\xFF\xD8'],
  ['gif', 'GIF8'],
  ['bmp', 'BM'],
] as const

async function decode(file: Blob): Promise<HTMLImageElement | undefined> {
  const image = new Image()
  image.src = URL.createObjectURL(file)
  const decoded = await new Promise<boolean>((resolve) => {
    image.onload = () => resolve(true)
    image.onerror = () => resolve(false)
  })
  URL.revokeObjectURL(image.src)
  return decoded ? image : undefined
}

async function redraw(image: HTMLImageElement, type: 'png' | 'jpg'): Promise<Picture> {
  const { naturalWidth: width, naturalHeight: height } = image
  const scale = Math.min(1, MAX_REDRAWN_SIDE / Math.max(width, height))
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale))
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
  const format = { type: type === 'jpg' ? 'image/jpeg' : 'image/png', quality: REDRAWN_QUALITY }
  const file = await canvas.convertToBlob(format)
  return { type, data: new Uint8Array(await file.arrayBuffer()), width, height }
}

async function toPicture(file: Blob): Promise<Picture | undefined> {
  const data = new Uint8Array(await file.arrayBuffer())
  const head = String.fromCharCode(...data.subarray(0, 64))
  const type = SIGNATURES.find(([, signature]) => head.startsWith(signature))?.[0]
  const image = await decode(file)
  if (!image) return type && { type, data, width: -1, height: -1 }
  if (!type) return redraw(image, 'png')
  // Word ignores the orientation that a camera notes, and would show the photo on its side.
  if (type === 'jpg' && head.includes('Exif')) return redraw(image, 'jpg')
  return { type, data, width: image.naturalWidth, height: image.naturalHeight }
}

async function fetchImageByRequest(src: string): Promise<Picture | undefined> {
  if (!src) return undefined
  try {
    const signal = AbortSignal.timeout(FETCH_TIMEOUT_MS)
    const reply = await fetch(fetchableAddress(src, location), { signal })
    if (!reply.ok || !reply.headers.get('content-type')?.includes('image/')) return undefined
    return await toPicture(await reply.blob())
  } catch {
    return undefined
  }
}

/** From its address, else from the host, which answers with a data address, else a placeholder. */
export async function fetchExportImage(
  src: string,
  askHost: (url: string) => Promise<[data: string, width: number, height: number]>,
): Promise<Picture> {
  const fetched = await fetchImageByRequest(src)
  if (fetched) return fetched
  const [data, width, height] = await askHost(src)
  const supplied = await fetchImageByRequest(data)
  if (!supplied) return PLACEHOLDER
  return width > 0 && height > 0 ? { ...supplied, width, height } : supplied
}
