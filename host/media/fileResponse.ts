import { open, stat } from 'node:fs/promises'
import { fileExtension, mimeTypeForExtension } from '@shared/journal/mediaTypes'

const CHUNK_SIZE = 256 * 1024

/** From `start` up to, but not including, `end`. */
interface ByteRange {
  start: number
  end: number
}

export function notFound(): Response {
  return new Response('not_found', { status: 404 })
}

/** Browsers tell a picture's format by its bytes, as long as the type is that of a picture. */
export function pictureResponse(bytes: Buffer): Response {
  const headers = { 'Content-Type': 'image/jpeg', 'Cache-Control': 'no-store' }
  return new Response(new Uint8Array(bytes), { headers })
}

/** Null for a header that is not one range of bytes; such a header is to be ignored. */
function parseRange(header: string | null, size: number): ByteRange | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first) return last ? { start: Math.max(size - Number(last), 0), end: size } : null
  return { start: Number(first), end: last ? Math.min(Number(last) + 1, size) : size }
}

/** Reads only on demand. Node 20's `Readable.toWeb` would run ahead through the whole file. */
async function bodyOf(path: string, { start, end }: ByteRange) {
  const file = await open(path)
  let position = start

  async function nextChunk(): Promise<Uint8Array> {
    const chunk = Buffer.allocUnsafeSlow(Math.min(CHUNK_SIZE, end - position))
    const { bytesRead } = await file.read(chunk, 0, chunk.length, position)
    position += bytesRead
    return chunk.subarray(0, bytesRead)
  }

  return new ReadableStream<Uint8Array>({
    async pull(controller) {
      const chunk = await nextChunk().catch(async (error: unknown) => {
        await file.close()
        throw error
      })
      if (chunk.length > 0) controller.enqueue(chunk)
      if (chunk.length > 0 && position < end) return
      controller.close()
      await file.close()
    },
    cancel: () => file.close(),
  })
}

/** The file, or the part of it that a player asks for when it seeks. */
export async function fileResponse(path: string, rangeHeader: string | null): Promise<Response> {
  const stats = await stat(path)
  if (!stats.isFile()) return notFound()
  const { size } = stats
  const range = parseRange(rangeHeader, size)
  if (range && range.start >= range.end) {
    return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } })
  }

  const { start, end } = range ?? { start: 0, end: size }
  return new Response(await bodyOf(path, { start, end }), {
    status: range ? 206 : 200,
    headers: {
      // Only media types are named, so that an imported file can never run as a page.
      'Content-Type': mimeTypeForExtension(fileExtension(path)),
      'Content-Length': String(end - start),
      'Accept-Ranges': 'bytes',
      // The browser's cache would keep the plain bytes on disk.
      'Cache-Control': 'no-store',
      ...(range && { 'Content-Range': `bytes ${start}-${end - 1}/${size}` }),
    },
  })
}
