/** More than ten minutes of film have. */
const MOST_IMAGES = 10_000
/** Cameras write about ten, each of which the window draws over the whole picture. */
const MOST_SCANS = 100
/** In bytes. The window unpacks all notes of a PNG, each of which can be a thousand times as long. */
const MOST_PACKED_NOTES = 4_000_000

export function gifImages(bytes: Uint8Array): number {
  const colours = (at: number) => {
    const flags = bytes[at] ?? 0
    return flags & 0x80 ? 6 << (flags & 7) : 0
  }
  let images = 0
  for (let at = 13 + colours(10); at < bytes.length; at++) {
    if (bytes[at] === 0x2c) {
      images++
      at += 11 + colours(at + 9)
    } else if (bytes[at] === 0x21) at += 2
    else break
    while (bytes[at]) at += 1 + bytes[at]!
  }
  return images
}

const codeOf = (name: string) =>
  [...name].reduce((code, letter) => code * 256 + letter.charCodeAt(0), 0)

/** The parts of a PNG or WebP, each with the place of its content. */
function* chunksOf(bytes: Uint8Array): Generator<{ name: number; start: number; length: number }> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const isPng = bytes[0] === 0x89
  for (let at = isPng ? 8 : 12; at + 8 <= bytes.length;) {
    const length = view.getUint32(isPng ? at : at + 4, !isPng)
    yield { name: view.getUint32(isPng ? at + 4 : at), start: at + 8, length }
    at += isPng ? 12 + length : 8 + length + (length % 2)
  }
}

/** Each image of an animated one is announced by a chunk. */
const IMAGES = ['fcTL', 'ANMF'].map(codeOf)

export function announcedImages(bytes: Uint8Array): number {
  let images = 0
  for (const { name } of chunksOf(bytes)) if (IMAGES.includes(name)) images++
  return images
}

const [PLAIN_OR_PACKED, ...PACKED] = ['iTXt', 'zTXt', 'iCCP'].map(codeOf)

function packedNotes(bytes: Uint8Array): number {
  let size = 0
  for (const { name, start, length } of chunksOf(bytes)) {
    const title = name === PLAIN_OR_PACKED ? bytes.subarray(start, start + 81).indexOf(0) : -1
    if (PACKED.includes(name) || (title >= 0 && bytes[start + title + 1] === 1)) size += length
  }
  return size
}

/** The segments of a JPEG, up to its end: another picture may follow. */
export function* segmentsOf(bytes: Uint8Array): Generator<{ marker: number; start: number }> {
  for (let at = 2; (at = bytes.indexOf(0xff, at)) >= 0;) {
    const marker = bytes[at + 1] ?? 0xd9
    if (marker === 0xd9) return
    const isSegment = marker >= 0xc0 && marker < 0xff && (marker < 0xd0 || marker > 0xd8)
    if (isSegment) {
      yield { marker, start: at + 4 }
      at += 2 + (bytes[at + 2] ?? 0) * 256 + (bytes[at + 3] ?? 0)
    } else at += marker === 0xff ? 1 : 2
  }
}

function jpegScans(bytes: Uint8Array): number {
  let scans = 0
  for (const { marker } of segmentsOf(bytes)) if (marker === 0xda) scans++
  return scans
}

type Count = (bytes: Uint8Array) => number

/** Browsers tell a picture's format by its first bytes, whatever its name says. */
const FORMATS: [start: RegExp, count: Count, most: number][] = [
  [/^GIF8/, gifImages, MOST_IMAGES],
  [/^\x89PNG/, packedNotes, MOST_PACKED_NOTES],
  [/^(?:\x89PNG|RIFF[^]{4}WEBP)/, announcedImages, MOST_IMAGES],
  [/^\xff\xd8/, jpegScans, MOST_SCANS],
]

function countsFor(bytes: Uint8Array) {
  const start = String.fromCharCode(...bytes.subarray(0, 12))
  return FORMATS.filter(([format]) => format.test(start))
}

export const hasPictureStart = (bytes: Uint8Array) => countsFor(bytes).length > 0

/** Whether a picture holds so much that the window would hardly do anything but draw it. */
export const isEndlessPicture = (bytes: Uint8Array) =>
  countsFor(bytes).some(([, count, most]) => count(bytes) > most)
