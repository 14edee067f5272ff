declare const btoa: (binary: string) => string
declare const atob: (text: string) => string

const CHUNK = 0x8000

interface Base64 {
  encode(bytes: Uint8Array): string
  decode(text: string): Uint8Array
}

const webBase64: Base64 = {
  encode(bytes: Uint8Array & { toBase64?: () => string }) {
    // Older browsers lack it, and a pasted photo holds them up for seconds.
    if (bytes.toBase64) return bytes.toBase64()
    let binary = ''
    for (let start = 0; start < bytes.length; start += CHUNK) {
      binary += String.fromCharCode(...bytes.subarray(start, start + CHUNK))
    }
    return btoa(binary)
  },
  decode: (text) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0)),
}

/** A key that could be taken for a marker, with the marks that keep it from that. */
const MARKER_LIKE = /^\$+(?:date|bytes|number)$/
const MARKED = /^\$\$+(?:date|bytes|number)$/

function withKeys(value: object, changed: (key: string) => string) {
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [changed(key), item]))
}

/**
 * JSON that also carries dates, bytes and the numbers that it has no words for. Bytes arrive as a
 * `Uint8Array`. Each is an object with a marker for its only key, and data that looks like one comes
 * back as it was.
 */
export function createCodec(base64 = webBase64) {
  function replacer(this: Record<string, unknown>, key: string, value: unknown): unknown {
    if (typeof value === 'number') {
      return Number.isFinite(value) ? value : { $number: String(value) }
    }
    // `value` has already been through its own `toJSON`.
    const original = this[key]
    if (typeof original !== 'object' || original === null) return value
    if (original instanceof Date) return { $date: String(original.getTime()) }
    if (original instanceof ArrayBuffer) return { $bytes: base64.encode(new Uint8Array(original)) }
    if (ArrayBuffer.isView(original)) {
      const { buffer, byteOffset, byteLength } = original
      return { $bytes: base64.encode(new Uint8Array(buffer, byteOffset, byteLength)) }
    }
    if (Array.isArray(original) || !Object.keys(original).some((name) => MARKER_LIKE.test(name))) {
      return value
    }
    return withKeys(original, (name) => (MARKER_LIKE.test(name) ? `$${name}` : name))
  }

  /** Earlier releases wrote data that looks like a marker as it was. */
  function bytesOf(text: string): Uint8Array | undefined {
    try {
      return base64.decode(text)
    } catch {
      return undefined
    }
  }

  function reviver(_key: string, value: unknown): unknown {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
    const keys = Object.keys(value)
    const { $date, $bytes, $number } = value as Record<string, unknown>
    if (keys.length === 1) {
      if (typeof $date === 'string') return new Date(Number($date))
      if (typeof $bytes === 'string') return bytesOf($bytes) ?? value
      if (typeof $number === 'string') return Number($number)
    }
    if (!keys.some((name) => MARKED.test(name))) return value
    return withKeys(value, (name) => (MARKED.test(name) ? name.slice(1) : name))
  }

  return {
    encode: (value: unknown): string => JSON.stringify(value, replacer),
    decode: (text: string): unknown => JSON.parse(text, text.includes('"$') ? reviver : undefined),
  }
}
