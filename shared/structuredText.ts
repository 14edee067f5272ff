declare const btoa: (binary: string) => string
declare const atob: (text: string) => string

const CHUNK = 0x8000

interface Base64 {
  encode(bytes: Uint8Array): string
  decode(text: string): Uint8Array
}

const webBase64: Base64 = {
  encode(bytes) {
    let binary = ''
    for (let start = 0; start < bytes.length; start += CHUNK) {
      binary += String.fromCharCode(...bytes.subarray(start, start + CHUNK))
    }
    return btoa(binary)
  },
  decode: (text) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0)),
}

/** JSON that also carries dates and bytes; the latter arrive as a `Uint8Array`. */
export function createCodec(base64 = webBase64) {
  function replacer(this: Record<string, unknown>, key: string, value: unknown): unknown {
    // `value` has already been through its own `toJSON`.
    const original = this[key]
    if (original instanceof Date) return { $date: String(original.getTime()) }
    if (original instanceof ArrayBuffer) return { $bytes: base64.encode(new Uint8Array(original)) }
    if (!ArrayBuffer.isView(original)) return value
    const { buffer, byteOffset, byteLength } = original
    return { $bytes: base64.encode(new Uint8Array(buffer, byteOffset, byteLength)) }
  }

  function reviver(_key: string, value: { $bytes?: unknown; $date?: unknown } | null): unknown {
    if (typeof value?.$date === 'string') return new Date(Number(value.$date))
    return typeof value?.$bytes === 'string' ? base64.decode(value.$bytes) : value
  }

  return {
    encode: (value: unknown): string => JSON.stringify(value, replacer),
    decode: (text: string): unknown => JSON.parse(text, text.includes('{"$') ? reviver : undefined),
  }
}
