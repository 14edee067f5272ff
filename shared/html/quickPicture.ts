import { announcedImages, gifImages, isEndlessPicture, segmentsOf } from './endlessPicture'

/** More than nearly all cameras take. */
const MOST_PIXELS = 25_000_000
/** More than a recording of the largest screens has. */
const MOST_MOVING_PIXELS = 10_000_000

interface Size {
  pixels: number
  moves?: boolean
}

function jpegSize(bytes: Uint8Array, view: DataView): Size {
  let pixels = 0
  for (const { marker, start } of segmentsOf(bytes)) {
    const isFrame = marker < 0xd0 && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame && start + 5 <= bytes.length)
      pixels = Math.max(pixels, view.getUint16(start + 1) * view.getUint16(start + 3))
  }
  return { pixels }
}

function webpSize(bytes: Uint8Array, view: DataView): Size {
  const side = (at: number) => (view.getUint32(at, true) & 0xffffff) + 1
  const sides = view.getUint32(21, true)
  switch (bytes[15]) {
    case 0x58:
      return { pixels: side(24) * side(27), moves: announcedImages(bytes) > 1 }
    case 0x4c:
      return { pixels: ((sides & 0x3fff) + 1) * (((sides >>> 14) & 0x3fff) + 1) }
    default:
      return { pixels: (view.getUint16(26, true) & 0x3fff) * (view.getUint16(28, true) & 0x3fff) }
  }
}

const SIZE_BOX = 0x69737065

/** Each part, such as the transparency, names its own. */
function boxedSize(bytes: Uint8Array, view: DataView): Size {
  let pixels = 0
  for (
    let at = 0;
    (at = bytes.indexOf(SIZE_BOX >>> 24, at)) >= 0 && at + 16 <= bytes.length;
    at++
  ) {
    if (view.getUint32(at) === SIZE_BOX)
      pixels = Math.max(pixels, view.getUint32(at + 8) * view.getUint32(at + 12))
  }
  return { pixels }
}

type Measure = (bytes: Uint8Array, view: DataView) => Size

/** Browsers tell a picture's format by its first bytes. */
const FORMATS: [start: RegExp, measure: Measure][] = [
  [
    /^GIF8/,
    (bytes, view) => ({
      pixels: view.getUint16(6, true) * view.getUint16(8, true),
      moves: gifImages(bytes) > 1,
    }),
  ],
  [
    /^\x89PNG/,
    (bytes, view) => ({
      pixels: view.getUint32(16) * view.getUint32(20),
      moves: announcedImages(bytes) > 1,
    }),
  ],
  [/^\xff\xd8/, jpegSize],
  [/^RIFF[^]{4}WEBP/, webpSize],
  // AVIF, and HEIC, which browsers pass over.
  [/^[^]{4}ftyp/, boxedSize],
]

/** Undefined for a drawing, and for formats that are hardly used. */
export function sizeOf(bytes: Uint8Array): Size | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 12))
  const measure = FORMATS.find(([format]) => format.test(start))?.[1]
  // No picture is shorter.
  if (bytes.length < 30) return undefined
  return measure?.(bytes, new DataView(bytes.buffer, bytes.byteOffset, bytes.length))
}

/** Whether a page may show a picture itself. */
export function isQuickPicture(bytes: Uint8Array): boolean {
  const { pixels, moves } = sizeOf(bytes) ?? { pixels: Infinity }
  return pixels <= (moves ? MOST_MOVING_PIXELS : MOST_PIXELS) && !isEndlessPicture(bytes)
}
