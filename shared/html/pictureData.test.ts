/*
 * Checks which addresses `isQuicklyDrawn` lets a page show, by their form and by the bytes they
 * hold.
 */
import { expect, test } from 'vitest'
import { isQuicklyDrawn } from './pictureData'

declare const btoa: (binary: string) => string

test('a picture in an address is read by its bytes, whatever type it names', () => {
  // No segment names a size, so the pixels stay 0 and the number of scans decides, with 100 as the
  // most.
  const scans = (count: number) =>
    btoa(`\xff\xd8${'\xff\xda\0\x02'.repeat(count)}${'\0'.repeat(20)}\xff\xd9`)
  expect(isQuicklyDrawn(`data:image/png;base64,${scans(10)}`)).toBe(true)
  expect(isQuicklyDrawn(` data:IMAGE/p\tng;charset=utf-8;base64,${scans(10)}`)).toBe(true)
  expect(isQuicklyDrawn(`data:image/png;base64,${scans(1000)}`)).toBe(false)
  expect(isQuicklyDrawn(`data:image/png;base64,${encodeURIComponent(scans(1000))}`)).toBe(false)
  // `atob` throws here, which leaves no bytes and so no known size.
  expect(isQuicklyDrawn('data:image/png;base64,*')).toBe(false)
  expect(isQuicklyDrawn('data:image/svg+xml,%3Csvg/%3E')).toBe(false)
  expect(isQuicklyDrawn('https://pictures.example/?data:image/svg+xml,')).toBe(true)
})
