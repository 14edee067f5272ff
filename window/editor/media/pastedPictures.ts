const EMBEDDED_PHOTO = /^data:(image\/(?:bmp|gif|jpeg|png|webp));base64,(.+)$/s
/** Pages fill gaps and draw signs with smaller ones, but a code to scan can be as short. */
const MIN_PHOTO_LENGTH = 4000
const MIN_CODE_SIDE = 64

/**
 * What a paste brings as files. `replacesText` tells that nothing else is pasted: words that were copied
 * often come with a picture of them, and a picture with an address that only its own page can read.
 */
export function pastedPictures(clipboard: DataTransfer): { files: File[]; replacesText: boolean } {
  const html = clipboard.getData('text/html')
  const page = new DOMParser().parseFromString(html, 'text/html')
  const hasWords = html
    ? page.body.textContent.trim() !== ''
    : [...clipboard.types].some((type) => type !== 'Files')
  if (clipboard.files.length > 0 && !hasWords) {
    return { files: [...clipboard.files], replacesText: true }
  }
  const photos = [...page.images].flatMap(({ src }) => embeddedPhoto(src) ?? [])
  return { files: photos, replacesText: false }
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
    return new File([bytes], type.replace('image/', 'picture.'), { type })
  } catch {
    return undefined
  }
}
