import { expect, test } from 'vitest'
import { isDrawingBomb } from './drawingBomb'

declare const btoa: (binary: string) => string

const drawing = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`

/** Ten levels, each of which shows the one before it ten times. */
const nested = (reference: string) =>
  drawing(
    `<rect id="l0" width="1" height="1"/>${Array.from(
      { length: 10 },
      (_, level) => `<g id="l${level + 1}">${`<use ${reference}="#l${level}"/>`.repeat(10)}</g>`,
    ).join('')}`,
  )

const chart = drawing(
  `<defs><path id="a" d="${'M0 0'.repeat(50)}"/></defs>${'<use xlink:href="#a" x="1"/>'.repeat(5000)}`,
)

const asText = (svg: string) => `data:image/svg+xml,${encodeURIComponent(svg)}`
const asBase64 = (svg: string) => `data:image/svg+xml;charset=utf-8;base64,${btoa(svg)}`
const raw = (svg: string) => `data:image/svg+xml;utf8,${svg}`

test.each([asText, asBase64, raw])(
  '%o: a drawing that multiplies itself is told apart',
  (write) => {
    expect(isDrawingBomb(write(nested('href')))).toBe(true)
    expect(isDrawingBomb(write(nested('xlink:href')))).toBe(true)
    expect(isDrawingBomb(write(nested('fill')))).toBe(true)
    expect(isDrawingBomb(write(nested('href').replaceAll('"#', '"&#x23;')))).toBe(true)
    expect(isDrawingBomb(write(chart))).toBe(false)
    expect(isDrawingBomb(write(drawing('<g id="a"><use href="#a"/></g>')))).toBe(false)
  },
)

test('a long drawing without repetition is none', () => {
  expect(isDrawingBomb(raw(drawing('<path d="M0 0"/>'.repeat(400_000))))).toBe(false)
  expect(isDrawingBomb(`data:image/png;base64,${'A'.repeat(1_000_000)}`)).toBe(false)
})

test('a picture in an address is read by its bytes, whatever type it names', () => {
  const scans = (count: number) => btoa(`\xff\xd8${'\xff\xda\0\x02'.repeat(count)}\xff\xd9`)
  expect(isDrawingBomb(`data:image/png;base64,${scans(10)}`)).toBe(false)
  expect(isDrawingBomb(`data:image/png;base64,${scans(1000)}`)).toBe(true)
})
