import { expect, test } from 'vitest'
import { isDrawing, isEndlessAddress } from './pictureData'

declare const btoa: (binary: string) => string

test.each([
  ['data:image/svg+xml,%3Csvg/%3E', true],
  [' data:IMAGE/s\tvg+xml;charset=utf-8;base64,AAAA', true],
  ['data:image/png;base64,AAAA', false],
  ['https://pictures.example/?data:image/svg+xml,', false],
])('%s is a drawing: %s', (address, expected) => {
  expect(isDrawing(address)).toBe(expected)
})

test('a picture in an address is read by its bytes, whatever type it names', () => {
  const scans = (count: number) => btoa(`\xff\xd8${'\xff\xda\0\x02'.repeat(count)}\xff\xd9`)
  expect(isEndlessAddress(`data:image/png;base64,${scans(10)}`)).toBe(false)
  expect(isEndlessAddress(`data:image/png;base64,${scans(1000)}`)).toBe(true)
  expect(isEndlessAddress(`data:image/png;base64,${encodeURIComponent(scans(1000))}`)).toBe(true)
  expect(isEndlessAddress('data:image/png;base64,*')).toBe(false)
})
