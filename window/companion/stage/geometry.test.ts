/*
 * Checks the layout arithmetic for a mascot 400 pixels high and a stage floor of 0.2.
 */
import { expect, test } from 'vitest'
import { computeStageLayout } from './geometry'

/**
 * The stage's top moves down by the applied world top, as it does once the margin holds it, so a
 * second measurement can be imitated.
 */
function layoutWith(appliedWorldTop: number, reservedHeight = 0) {
  const stage = { top: 200 + appliedWorldTop, left: 250, width: 460, height: 460 }
  const page = { bottom: 880, reservedHeight, viewportWidth: 1280, containerTop: 80, gridTop: 80 }
  const canvas = { left: 200, width: 1080 }
  return computeStageLayout({ ...page, stage, canvas, appliedWorldTop, mascotHeight: 400 }, 0.2)
}

test('the room is laid out around the mascot, and measuring again changes nothing', () => {
  // The scene is 400 * 1.37 / 0.8 = 685 high, which puts the world top at (880 - 80 - 685) / 2 -
  // 24 = 33.5.
  const first = layoutWith(0)
  expect(first).toMatchObject({
    totemSceneHeight: 685,
    totemWorldTop: 33.5,
    totemFloorViewportY: 661.5,
    totemAnchorX: 280,
    totemScrollEndInset: 570,
  })
  expect(layoutWith(first.totemWorldTop)).toEqual({ ...first, stageTop: 233.5 })
})

test('the mascot leaves a reserved height free, and the room still reaches the bottom', () => {
  // Centring halves the 40 reserved pixels, so the floor rises by 20, from 661.5 to 641.5.
  expect(layoutWith(0, 40)).toMatchObject({
    availableHeight: 760,
    totemFloorViewportY: 641.5,
    totemCanvasHeight: 800,
  })
})
