/*
 * Checks where a new totem lands beside the mascot, and how alignment and the world's edges bound
 * a dragged one.
 */
import { expect, test } from 'vitest'
import { sampleTotem } from '../totems/testing/sampleTotem'
import { chooseNewTotemX, draggedPosition } from './placement'

// With nothing taken both sides tie and the right wins; 2.4 + 0.56 is cut to 2.5, half of 5
// sections.
test.each([
  [0, [], 0.56],
  [0, [0.5], -0.56],
  [2.4, [], 2.5],
])('a new totem beside %d, with others at %j, stands at %d', (centre, taken, x) => {
  expect(chooseNewTotemX(centre, taken, 5)).toBeCloseTo(x)
})

// At 650 the box's middle is 0.7 of the world, and (0.7 - 0.5) * 4 gives 0.8.
test.each([
  ['any', 650, 0.8, 0.1],
  ['any', 5000, 1.8, 0.1],
  ['top', 650, 0.8, -0.5],
  ['bottom left', 650, -2, 0.5],
])('a totem aligned %j and dragged to %d', (align, left, x, y) => {
  const position = { x: 0, y: 0, rotation: 15 }
  const item = { id: 'a', totemId: 'chair', totem: sampleTotem({ align }), position }
  const world = { left: 0, top: 0, width: 1000, height: 500 }
  expect(draggedPosition(item, { left, top: 250, width: 100, height: 100 }, world, 4)).toEqual({
    x: expect.closeTo(x),
    y: expect.closeTo(y),
    rotation: 15,
  })
})
