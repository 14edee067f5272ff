/**
 * Converts between bytes and the text forms that keys are stored in: UTF-8, base64 and PEM. The
 * PEM functions build on the base64 ones, and `fromPem` reverses `toPem`.
 */
export type Bytes = Uint8Array<ArrayBuffer>

export const randomBytes = (length: number): Bytes => crypto.getRandomValues(new Uint8Array(length))

export const utf8 = (text: string): Bytes => new TextEncoder().encode(text)

/** For keys and single cipher blocks, not for whole files. */
export function toBase64(bytes: Bytes | ArrayBuffer): string {
  return btoa(String.fromCharCode(...new Uint8Array(bytes)))
}

export function fromBase64(text: string): Bytes {
  // `atob` gives one character per byte, with codes from 0 to 255, and throws on text that isn't
  // base64.
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
}

export function concat(parts: readonly Bytes[]): Bytes {
  const whole = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0))
  let offset = 0
  for (const part of parts) {
    whole.set(part, offset)
    offset += part.length
  }
  return whole
}

export function toPem(label: string, der: Bytes | ArrayBuffer): string {
  const lines = toBase64(der).match(/.{1,64}/g) ?? []
  return [`-----BEGIN ${label}-----`, ...lines, `-----END ${label}-----`, ''].join('\n')
}

export function fromPem(pem: string): Bytes {
  // Drops the label lines and line breaks without checking which label it was.
  return fromBase64(pem.replace(/-----[A-Z ]+-----|\s/g, ''))
}
