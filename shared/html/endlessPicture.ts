/** More than ten minutes of film have. */
const MOST_IMAGES = 10_000
/** Cameras write about ten, each of which the window draws over the whole picture. */
const MOST_SCANS = 100

function gifImages(bytes: Uint8Array): number {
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

/** Of an animated PNG or WebP, in which each image is announced by a chunk of this name. */
function chunksNamed(name: 'fcTL' | 'ANMF', bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const isPng = name === 'fcTL'
  const wanted = [...name].reduce((code, letter) => code * 256 + letter.charCodeAt(0), 0)
  let count = 0
  for (let at = isPng ? 8 : 12; at + 8 <= bytes.length;) {
    if (view.getUint32(isPng ? at + 4 : at) === wanted) count++
    const length = view.getUint32(isPng ? at : at + 4, !isPng)
    at += isPng ? 12 + length : 8 + length + (length % 2)
  }
  return count
}

function jpegScans(bytes: Uint8Array): number {
  let scans = 0
  for (let at = 2; (at = bytes.indexOf(0xff, at)) >= 0;) {
    const marker = bytes[at + 1] ?? 0xd9
    if (marker === 0xd9) break
    if (marker === 0xda) scans++
    const isSegment = marker >= 0xc0 && marker < 0xff && (marker < 0xd0 || marker > 0xd8)
    if (isSegment) at += 2 + (bytes[at + 2] ?? 0) * 256 + (bytes[at + 3] ?? 0)
    else at += marker === 0xff ? 1 : 2
  }
  return scans
}

type Count = (bytes: Uint8Array) => number

/** Browsers tell a picture's format by its first bytes, whatever its name says. */
const FORMATS: [start: RegExp, count: Count, most: number][] = [
  [/^GIF8/, gifImages, MOST_IMAGES],
  [/^\x89PNG/, (bytes) => chunksNamed('fcTL', bytes), MOST_IMAGES],
  [/^RIFF[^]{4}WEBP/, (bytes) => chunksNamed('ANMF', bytes), MOST_IMAGES],
  [/^\xff\xd8/, jpegScans, MOST_SCANS],
]

function formatOf(bytes: Uint8Array) {
  const start = String.fromCharCode(...bytes.subarray(0, 12))
  return FORMATS.find(([format]) => format.test(start))
}

export const hasPictureStart = (bytes: Uint8Array) => formatOf(bytes) !== undefined

/** Whether a picture consists of so many that the window would hardly do anything but draw them. */
export function isEndlessPicture(bytes: Uint8Array): boolean {
  const [, count, most = 0] = formatOf(bytes) ?? []
  return !!count && count(bytes) > most
}
