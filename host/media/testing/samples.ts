/*
 * Makes up small media files in memory, so that tests need no stored samples. Sounds and videos
 * come from FFmpeg's own test sources, plain pictures from sharp, and the unusual ones are put
 * together byte by byte.
 */
import { execFileSync } from 'node:child_process'
import { crc32, deflateSync } from 'node:zlib'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import sharp from 'sharp'

/** Has FFmpeg make up a recording; `options` end with the container. */
export function sampleRecording(source: string, ...options: string[]): Buffer {
  // The output goes to stdout, which `execFileSync` returns. Options must stand before "pipe:" to
  // apply to it.
  const args = ['-loglevel', 'error', '-f', 'lavfi', '-i', source, ...options, 'pipe:']
  return execFileSync(ffmpeg.path, args)
}

export function sampleVideo(seconds = 0.5): Buffer {
  const source = `testsrc=size=320x180:rate=10:duration=${seconds}`
  // An MP4 normally needs its start rewritten at the end, which a pipe does not allow;
  // `empty_moov` avoids that.
  return sampleRecording(source, '-pix_fmt', 'yuv420p', '-movflags', 'empty_moov', '-f', 'mp4')
}

export function samplePicture(width = 8, height = 8) {
  return sharp({ create: { width, height, channels: 3, background: 'teal' } })
}

/** A GIF of so many images, of one pixel each. */
export function movingPicture(images: number): Buffer {
  const start = Buffer.from('474946383961010001008000000000' + '00ffffff', 'hex')
  const image = Buffer.from('21f90400000000002c000000000100010000' + '0202440100', 'hex')
  return Buffer.concat([start, Buffer.alloc(image.length * images, image), Buffer.from(';')])
}

/** Black and white, without its pixels a few hundred bytes. */
export function hugePicture(side: number): Buffer {
  const chunk = (name: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(name), data])
    const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
    // The length counts the data alone, while the checksum covers the name as well.
    length.writeUInt32BE(data.length)
    checksum.writeUInt32BE(crc32(body))
    return Buffer.concat([length, body, checksum])
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(side, 0)
  header.writeUInt32BE(side, 4)
  header[8] = 1
  // Each row has a filter byte and one bit per pixel: a side of 20,000 gives 2,501 × 20,000, about
  // 50 million bytes, all zero and so easily deflated.
  const rows = Buffer.alloc((1 + Math.ceil(side / 8)) * side)
  const chunks = [
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', rows.subarray(0, 0)),
  ]
  return Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), ...chunks])
}

/** A short tone whose ID3 tag holds the cover. */
export function sampleSong(coverType: string, cover: Buffer): Buffer {
  const picture = Buffer.concat([Buffer.from(`\0${coverType}\0\x03\0`), cover])
  const frameHeader = Buffer.from('APIC\0\0\0\0\0\0')
  frameHeader.writeUInt32BE(picture.length, 4)
  const size = frameHeader.length + picture.length
  // The size is stored in groups of seven bits: 1000 becomes 7 and 104. Two groups are filled, so
  // frame header and picture together must stay below 16,384 bytes.
  const tagHeader = Buffer.from([...Buffer.from('ID3'), 3, 0, 0, 0, 0, size >> 7, size & 0x7f])
  const tone = sampleRecording('sine=duration=0.2', '-id3v2_version', '0', '-f', 'mp3')
  return Buffer.concat([tagHeader, frameHeader, picture, tone])
}
