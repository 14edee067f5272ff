import type { Cipher, Decipher } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { writeAtomically } from '@host/disk/writeAtomically'
import type { Fetch } from '@host/platform/desktopPlatform'

export type Bytes = AsyncIterable<Uint8Array>

/** Opens the file only when the first bytes are asked for, so that its errors have a listener. */
export async function* fileBytes(path: string): AsyncGenerator<Buffer> {
  yield* createReadStream(path, { highWaterMark: 256 * 1024 })
}

/**
 * Follows redirects, and fails on any status but a success. No file that is kept here is a web page:
 * one comes from a network that has its users sign in, or that blocks the address.
 */
export async function* download(
  fetch: Fetch,
  url: string,
  headers: Record<string, string> = {},
): Bytes {
  if (!/^https?:\/\//i.test(url)) throw new Error('Only web addresses can be downloaded')
  const response = await fetch(url, { headers })
  const type = response.headers.get('Content-Type') ?? ''
  if (!response.ok || /^text\/html\b/i.test(type)) {
    await response.body?.cancel()
    throw new Error(`The server answered ${response.status} ${type}`)
  }
  if (response.body) yield* response.body
}

const PICTURE = /^(?:\xff\xd8\xff|\x89PNG|GIF8|BM|RIFF[^]{4}WEBP|[^]{4}ftyp)/

interface Expected {
  size?: number | null
  isPicture?: boolean | null
  maxSize?: number | null
}

/** Fails as soon as the bytes are not what was asked for. */
export async function* checkedBytes(bytes: Bytes, { size, isPicture, maxSize }: Expected): Bytes {
  let received = 0
  for await (const chunk of bytes) {
    if (
      isPicture &&
      received === 0 &&
      !PICTURE.test(Buffer.from(chunk).toString('latin1', 0, 12))
    ) {
      throw new Error('The server sent no picture')
    }
    received += chunk.length
    if (received > (size ?? maxSize ?? Infinity)) throw new Error('The server sent too much')
    yield chunk
  }
  if (size != null && received !== size) throw new Error('The server sent something else')
}

export function bearer(token: string | null | undefined): Record<string, string> {
  return token ? { Authorization: `Bearer ${token}` } : {}
}

export async function* throughCipher(
  bytes: Bytes,
  cipher: Cipher | Decipher,
): AsyncGenerator<Buffer> {
  for await (const chunk of bytes) yield cipher.update(chunk)
  yield cipher.final()
}

/** Tells a wrong key or a damaged file apart from a failing disk. */
export const isCipherFailure = (error: unknown) =>
  String((error as NodeJS.ErrnoException).code).startsWith('ERR_OSSL')

function reportFailure(operation: string) {
  return (error: Error): never => {
    const step = isCipherFailure(error) ? 'crypt' : 'write'
    console.error(`Persist ${operation} ${step} failed: `, error.message)
    throw error
  }
}

export function copyThroughCipher(bytes: Bytes, target: string, cipher: Cipher): Promise<void> {
  const encrypted = throughCipher(bytes, cipher)
  return writeAtomically(target, encrypted).catch(reportFailure('copy readable stream'))
}

export function decryptToCache(source: string, target: string, decipher: Decipher): Promise<void> {
  const plain = throughCipher(fileBytes(source), decipher)
  return writeAtomically(target, plain, { durable: false }).catch(
    reportFailure('retrieve To Cache'),
  )
}

export function downloadToFile(
  fetch: Fetch,
  url: string,
  target: string,
  maxSize: number,
): Promise<void> {
  return writeAtomically(target, checkedBytes(download(fetch, url), { maxSize }))
}
