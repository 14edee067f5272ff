/*
 * Feeds `isDrawingBomb` whole picture addresses and checks its verdict. Small builders repeat
 * markup, `drawing` wraps it in an svg element, and a writer turns that into an address. A drawing
 * is judged by the estimated characters beyond its own length, with the limit at five million, and
 * the cases lie on both sides of it.
 */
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
    // The attribute's name does not matter: a `#` with a name after it counts as a reference.
    expect(isDrawingBomb(write(nested('fill')))).toBe(true)
    expect(isDrawingBomb(write(nested('href').replaceAll('"#', '"&#x23;')))).toBe(true)
    // 5000 copies of a path of about 220 characters make 1.1 million, below the limit.
    expect(isDrawingBomb(write(chart))).toBe(false)
    // A part counts as zero while it is being measured, which ends the loop.
    expect(isDrawingBomb(write(drawing('<g id="a"><use href="#a"/></g>')))).toBe(false)
  },
)

test('a long drawing without repetition is none', () => {
  // These are 6.4 million characters, but only what goes beyond the markup itself counts.
  expect(isDrawingBomb(raw(drawing('<path d="M0 0"/>'.repeat(400_000))))).toBe(false)
  expect(isDrawingBomb(`data:image/png;base64,${'A'.repeat(1_000_000)}`)).toBe(false)
})

/**
 * The outline is 2π × 400, about 2513. Dashes of .01 make 251,000 of it at a cost of 2 each, so 20
 * circles come to about 10 million.
 */
const circles = (count: number, attributes: string) =>
  `<circle cx="500" cy="500" r="400" stroke="red" ${attributes}/>`.repeat(count)
const zigzag = `<path d="M0 0${'L500 300L501 0'.repeat(500)}" style="stroke:#1e9000;stroke-dasharray:3.7,1.6"/>`

/**
 * These 2000 characters count as 500 points. One marker along them costs about a million, a marker
 * whose own line is marked about 500 million.
 */
const points = '1 1 '.repeat(500)
const markers = (second: string, line: string) =>
  `<marker id="m1"><path d="M${points}"/></marker><marker id="m2"><path d="M${points}" ${second}/></marker>
  <path d="M${points}" ${line}/>`

// Dashes are capped at a million for a line, so the far steps cost 2 million each and nine pass
// the limit. Dots on a `use` count for the whole drawing.
test.each([
  ['a circle in dots', circles(20, 'stroke-dasharray=".01"'), true],
  ['dots for a group', `<g stroke-dasharray="1e-2 .01">${circles(20, '')}</g>`, true],
  ['dots for all', `<style>*{stroke-dasharray:.01px}</style>${circles(20, '')}`, true],
  [
    'dots for a copy',
    `<g id="a">${circles(20, '')}</g><use href="#a" stroke-dasharray=".01"/>`,
    true,
  ],
  ['far steps', `<path stroke-dasharray="1" d="M0 0${'h9e4h-9e4'.repeat(9)}"/>`.repeat(9), true],
  ['spread', '<filter id="a"><feMorphology radius="300"/></filter>'.repeat(20), true],
  ['marked markers', markers('marker-mid="url(#m1)"', 'marker-mid="url(#m2)"'), true],
  ['marked groups', markers('style="marker:url(#m1)"', 'style="marker: url( #m2 )"'), true],
  ['markers for all', `<style>*{marker-mid:url(#m1)}</style>${markers('', '').repeat(2)}`, true],
  ['a marked line', markers('', 'marker-mid="url(#m1)"'), false],
  ['arrows', markers('', '') + '<path d="M0 0H9" marker-end="url(#m1)"/>'.repeat(200), false],
  ['a dashed chart', zigzag.repeat(10) + circles(500, 'stroke-dasharray="4"'), false],
  ['a dashed grid', `<g stroke-dasharray="2">${'<path d="M0 9H800"/>'.repeat(3000)}</g>`, false],
  ['dots beside', `${circles(20, '')}<g stroke-dasharray=".01"/>${circles(20, '')}`, false],
  ['a plain drawing', circles(5000, 'stroke-dasharray="none"'), false],
  ['an outlined word', '<filter id="a"><feMorphology radius="4"/></filter>'.repeat(20), false],
])('%s', (_, content, isBomb) => {
  expect(isDrawingBomb(asBase64(drawing(content)))).toBe(isBomb)
})

test('a picture in an address is read by its bytes, whatever type it names', () => {
  const scans = (count: number) => btoa(`\xff\xd8${'\xff\xda\0\x02'.repeat(count)}\xff\xd9`)
  expect(isDrawingBomb(`data:image/png;base64,${scans(10)}`)).toBe(false)
  expect(isDrawingBomb(`data:image/png;base64,${scans(1000)}`)).toBe(true)
})
