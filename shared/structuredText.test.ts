/*
 * Checks that values survive a round trip, even those that resemble the codec's own markers, and
 * that text without escaped look-alikes still decodes.
 */
import { expect, test } from 'vitest'
import { createCodec } from './structuredText'

const { encode, decode } = createCodec()

test.each([
  { at: new Date(5), none: new Date(Number.NaN), bytes: new Uint8Array([0, 255]) },
  { lat: Number.NaN, lng: -Infinity },
  { x: { $bytes: '%' }, y: [{ $date: '5' }, { $number: 'NaN' }] },
  { x: { $$bytes: 'AA==' }, $date: { $date: new Date(5) }, $price: '"$5' },
  JSON.parse('{"__proto__":{"$date":"1"},"$date":"1"}'),
])('%j comes back as it was', (value) => {
  expect(decode(encode(value))).toStrictEqual(value)
})

test('reads what earlier releases wrote', () => {
  // `%` is no base64 and `d` has a second key, so both stay plain objects.
  const text =
    '{"a":{"$date":"5"},"b":{"$bytes":"AP8="},"c":{"$bytes":"%"},"d":{"$date":"5","e":1}}'
  expect(decode(text)).toEqual({
    a: new Date(5),
    b: new Uint8Array([0, 255]),
    c: { $bytes: '%' },
    d: { $date: '5', e: 1 },
  })
})
