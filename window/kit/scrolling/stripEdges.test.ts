/*
 * Pins the tolerance at both ends of a strip 100 wide: at 500 it scrolls to 400, so 386 leaves an
 * ignored 14, while 380 leaves 20. Right to left, positions run from 0 to -400.
 */
import { expect, test } from 'vitest'
import { stripEdges } from './stripEdges'

test.each([
  [0, 100, false, { left: false, right: false }],
  [8, 500, false, { left: false, right: true }],
  [9, 500, false, { left: true, right: true }],
  [380, 500, false, { left: true, right: true }],
  [386, 500, false, { left: true, right: false }],
  [0, 500, true, { left: true, right: false }],
  [-400, 500, true, { left: false, right: true }],
])('at %i of %i (right to left: %s) more lies %j', (scrollLeft, scrollWidth, isRtl, edges) => {
  expect(stripEdges({ scrollLeft, scrollWidth, clientWidth: 100 }, isRtl)).toEqual(edges)
})
