import { fetchableAddress } from '@shared/fileAddresses'
import { isQuickPicture } from '@shared/html/quickPicture'
import defaultExportImage from './templates/def'
import type { Picture } from './writing/runs'

const FETCH_TIMEOUT_MS = 30_000
/** 300 dots per inch across the text of a page: a year of whole photos would be too much to write. */
const MAX_SIDE = 1880
const JPEG_QUALITY = 0.85
/** A photo takes several times as much as PNG as it does as JPEG. */
const MAX_REDRAWN_PNG_SIZE = 1024 * 1024

const PLACEHOLDER: Picture = { type: 'png', data: defaultExportImage, width: 20, height: 20 }

/** By the first bytes: a file's name, and with it its content type, can be wrong. */
const SIGNATURES = [
  ['png', '\x89PNG'],
  ['jpg', '\xFF\xD8'],
  ['gif', 'GIF8'],
  ['bmp', 'BM'],
] as const

/** What a worker cannot do itself. */
export interface PictureHelp {
  /** Of a drawing, or of any other picture that takes long. */
  rasterize(picture: Blob): Promise<ImageBitmap | undefined>
  /** Of the page's host; the data is a data address. */
  askHost(url: string): Promise<[data: string, width: number, height: number]>
}

/** The decoder has applied the orientation that a camera notes, which Word ignores. */
async function redraw(image: ImageBitmap, type: 'png' | 'jpg'): Promise<Picture> {
  const { width, height } = image
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height))
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale))
  // Otherwise each picture would go to the graphics card and back.
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  if (type === 'jpg') {
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  const format = { type: type === 'jpg' ? 'image/jpeg' : 'image/png', quality: JPEG_QUALITY }
  const file = await canvas.convertToBlob(format)
  if (type === 'png' && file.size > MAX_REDRAWN_PNG_SIZE) return redraw(image, 'jpg')
  return { type, data: new Uint8Array(await file.arrayBuffer()), width, height }
}

/** In a part of one of these names. */
function holdsOrientation(data: Uint8Array): boolean {
  const text = new TextDecoder('latin1').decode(data)
  return text.includes('Exif\0\0') || text.includes('eXIf')
}

async function toPicture(file: Blob, help: PictureHelp): Promise<Picture | undefined> {
  const data = new Uint8Array(await file.arrayBuffer())
  const head = String.fromCharCode(...data.subarray(0, 4))
  const type = SIGNATURES.find(([, signature]) => head.startsWith(signature))?.[0]
  const drawn = isQuickPicture(data) ? createImageBitmap(file) : help.rasterize(file)
  const image = await drawn.catch(() => undefined)
  if (!image) return type && { type, data, width: -1, height: -1 }
  try {
    const { width, height } = image
    const isLarge = Math.max(width, height) > MAX_SIDE
    // Nearly all photos come from the host, upright and as large as a page needs them.
    const isPhoto = type === 'jpg' || type === 'png'
    if (isPhoto && (isLarge || holdsOrientation(data))) return await redraw(image, type)
    if (!type || isLarge) return await redraw(image, 'png')
    return { type, data, width, height }
  } finally {
    image.close()
  }
}

/** On the web. Each further picture of theirs would take as long. */
const silentServers = new Set<string>()

async function fetchImageByRequest(src: string, help: PictureHelp): Promise<Picture | undefined> {
  const address = fetchableAddress(src, location)
  const server = /^https?:\/\/[^/]+/.exec(address)?.[0] ?? ''
  if (!src || silentServers.has(server)) return undefined
  const signal = AbortSignal.timeout(FETCH_TIMEOUT_MS)
  let reply: Response | undefined
  try {
    reply = await fetch(address, { signal })
    if (!reply.ok || !reply.headers.get('content-type')?.includes('image/')) return undefined
    return await toPicture(await reply.blob(), help)
  } catch {
    const isSilent = signal.aborted && !reply
    // The host's own may only be busy.
    if (isSilent && server && server !== location.origin) silentServers.add(server)
    return undefined
  }
}

/** From its address, else from the host, else a placeholder. Runs in a worker. */
export async function fetchExportImage(src: string, help: PictureHelp): Promise<Picture> {
  const fetched = await fetchImageByRequest(src, help)
  if (fetched) return fetched
  const [data, width, height] = await help.askHost(src)
  const supplied = await fetchImageByRequest(data, help)
  if (!supplied) return PLACEHOLDER
  return width > 0 && height > 0 ? { ...supplied, width, height } : supplied
}
