import { OWN_SLICE } from '@shared/html/ownSlice'
import { UNREACHABLE } from '@shared/html/unreachable'
import { readPasted } from '../readPasted'

const EMBEDDED_PHOTO = /^data:(image\/(?:bmp|gif|jpeg|png|webp));base64,(.+)$/s
/** Pages fill gaps and draw signs with smaller ones, but a code to scan can be as short. */
const MIN_PHOTO_LENGTH = 4000
const MIN_CODE_SIDE = 64

/** Older ones draw them in a markup of their own, mostly in a comment beside the picture for others. */
const VML_PICTURE = /<v:imagedata\b[^>]*\ssrc=["']?file:/gi
/** A word processor names pictures of its own folder. Their bytes are only in its own format, as hexadecimal digits. */
const RTF_PICTURE = /\\(png|jpeg)blip(?:\\[a-z]+-?\d*|\{[^{}]*\}|\s)*([\da-f\s]+)/gi

interface Pasted {
  files: File[]
  /** Nothing else is pasted. */
  replacesText: boolean
  /** The text had pictures that did not come with it. */
  isIncomplete: boolean
}

/**
 * What a paste brings as files. Words that were copied often come with a picture of them, and a picture
 * with an address that only its own page can read.
 */
export function pastedPictures(clipboard: DataTransfer): Pasted {
  const html = clipboard.getData('text/html')
  const page = readPasted(html)
  const pictures = [...page.querySelectorAll('img')]
  const hasWords = html
    ? page.textContent.trim() !== ''
    : [...clipboard.types].some((type) => type !== 'Files')
  if (clipboard.files.length > 0 && !hasWords) {
    return { files: [...clipboard.files], replacesText: true, isIncomplete: false }
  }
  const staysInText = html.includes(OWN_SLICE)
  const photos = staysInText ? [] : pictures.flatMap(({ src }) => embeddedPhoto(src) ?? [])
  const missing = countUnreachable(html, pictures)
  const others = missing > 0 ? picturesInRtf(clipboard.getData('text/rtf')) : []
  if (missing > 0 && others.length === 0) others.push(...clipboard.files)
  return {
    files: [...photos, ...others],
    replacesText: false,
    isIncomplete: others.length < missing,
  }
}

function countUnreachable(html: string, pictures: Element[]): number {
  const count = pictures.filter((it) => UNREACHABLE.test(it.getAttribute('src') ?? '')).length
  return count || (html.match(VML_PICTURE)?.length ?? 0)
}

function picturesInRtf(rtf: string): File[] {
  return [...rtf.matchAll(RTF_PICTURE)].map(([, type = '', digits = '']) => {
    const hex = digits.replace(/\s/g, '')
    const bytes = new Uint8Array(hex.length >> 1)
    for (let at = 0; at < bytes.length; at++) bytes[at] = parseInt(hex.substr(2 * at, 2), 16)
    return pictureFile(bytes, `image/${type.toLowerCase()}`)
  })
}

function pictureFile(bytes: Uint8Array<ArrayBuffer>, type: string): File {
  return new File([bytes], type.replace('image/', 'picture.'), { type })
}

/** Its shorter side. Of the types that draw a code in so few bytes. */
function sideOf(bytes: Uint8Array<ArrayBuffer>, type: string): number {
  const header = new DataView(bytes.buffer)
  switch (type) {
    case 'image/png':
      return Math.min(header.getUint32(16), header.getUint32(20))
    case 'image/gif':
      return Math.min(header.getUint16(6, true), header.getUint16(8, true))
    default:
      return 0
  }
}

function embeddedPhoto(address: string): File | undefined {
  const [, type = '', content] = EMBEDDED_PHOTO.exec(address) ?? []
  if (!content) return
  try {
    const bytes = Uint8Array.from(atob(decodeURIComponent(content)), (sign) => sign.charCodeAt(0))
    if (address.length < MIN_PHOTO_LENGTH && sideOf(bytes, type) < MIN_CODE_SIDE) return undefined
    return pictureFile(bytes, type)
  } catch {
    return undefined
  }
}
