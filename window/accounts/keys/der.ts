// As much of ASN.1's DER as an encrypted PKCS#8 structure needs.
import { concat, type Bytes } from './bytes'

export const Tag = { INTEGER: 0x02, OCTETS: 0x04, NULL: 0x05, OID: 0x06, SEQUENCE: 0x30 } as const

export interface Element {
  tag: number
  content: Bytes
}

function bigEndian(value: number): number[] {
  // Most significant byte first, without leading zeros: 300 gives [1, 44], and 0 gives [0].
  return value < 256 ? [value] : [...bigEndian(Math.floor(value / 256)), value % 256]
}

export const numberOf = (bytes: Bytes) => bytes.reduce((value, byte) => value * 256 + byte, 0)

export const hexOf = (bytes: Bytes) =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

export function encode(tag: number, ...parts: Bytes[]): Bytes {
  const content = concat(parts)
  const length = bigEndian(content.length)
  // Below 128 the length is a single byte. Otherwise the first byte has its top bit set and counts
  // the length bytes: 300 becomes 0x82, 0x01, 0x2C.
  const header = content.length < 0x80 ? [tag, ...length] : [tag, 0x80 | length.length, ...length]
  return concat([Uint8Array.from(header), content])
}

export const sequence = (...parts: Bytes[]) => encode(Tag.SEQUENCE, ...parts)

export function integer(value: number): Bytes {
  const digits = bigEndian(value)
  // DER integers are signed, so 200 needs a zero in front: 0x00, 0xC8.
  const wouldBeNegative = (digits[0] ?? 0) >= 0x80
  return encode(Tag.INTEGER, Uint8Array.from(wouldBeNegative ? [0, ...digits] : digits))
}

export function objectId(hex: string): Bytes {
  const bytes = Uint8Array.from(hex.match(/../g) ?? [], (pair) => parseInt(pair, 16))
  return encode(Tag.OID, bytes)
}

/** The elements that lie one after another in `bytes`. */
export function decode(bytes: Bytes): Element[] {
  const elements: Element[] = []
  for (let offset = 0; offset < bytes.length;) {
    const [tag = 0, first = 0] = bytes.subarray(offset)
    // Skips the tag, the first length byte and any further ones: 0x82 means two more, so the
    // content starts four bytes in.
    const start = offset + 2 + (first < 0x80 ? 0 : first & 0x7f)
    offset = start + (first < 0x80 ? first : numberOf(bytes.subarray(offset + 2, start)))
    // `subarray` would silently return less than was asked for. A lone last byte fails here too,
    // since `start` already lies past the end.
    if (offset > bytes.length) throw new Error('The key is cut short')
    elements.push({ tag, content: bytes.subarray(start, offset) })
  }
  return elements
}

/**
 * Also throws when the element is absent, so callers can pass an array index unchecked.
 */
export function contentOf(element: Element | undefined, tag: number): Bytes {
  if (element?.tag !== tag) throw new Error('The key is damaged')
  return element.content
}

export const membersOf = (element: Element | undefined) => decode(contentOf(element, Tag.SEQUENCE))
