/*
 * Checks what validateMascot tidies and refuses, and which file addresses a clip yields. The
 * refusals start from the valid raw record and change one part, so the error names the rule under
 * test.
 */
import { expect, test } from 'vitest'
import { clipSourcesToTry, mascotClipPoster } from './clipFiles'
import { validateMascot } from './mascotRecord'
import { rawMascot, rawMessages, testMascot } from './testing/testMascot'

/**
 * Changes one playback field and keeps the rest, since a bare playback object would replace the
 * whole block.
 */
const playing = (change: object) => ({ playback: { ...rawMascot.playback, ...change } })

test('a record is tidied', () => {
  // The blank name gives way to the id, and the second 'a' in still is dropped.
  expect(testMascot).toMatchObject({ name: 'bear', playback: { still: ['a', 'b', 'c'] } })
})

// Several cases sit right on a limit: floor must stay below 1, 301 seconds is one over the
// maximum, and min 1 with maxExclusive 1 leaves an empty range. The name 'constructor' exists on
// every plain object, yet is no clip.
test.each([
  [{ id: 'sheep' }, 'id'],
  [{ assetBase: 'file:///clips' }, 'asset_base'],
  [{ floor: 1 }, 'floor'],
  [{ animations: { a: '../a' } }, 'animations'],
  [playing({ think: 'constructor' }), 'playback'],
  [playing({ still: [] }), 'playback'],
  [playing({ talk: [{ mode: 'talk', seconds: 301 }] }), 'playback'],
  [{ idleSentimentRules: { glad: {} } }, 'idle_sentiment'],
  [{ idleSentimentRules: { glad: {}, sad: { min: 1, maxExclusive: 1 } } }, 'idle_sentiment'],
])('refuses %j', (change, reason) => {
  expect(() => validateMascot({ ...rawMascot, ...change }, 'bear', rawMessages)).toThrow(
    `invalid_mascot_${reason}`,
  )
})

test('a clip falls back from the reduced file to the full WebM', () => {
  const address = (ending: string) => `https://clips.invalid/bear/a_1.${ending}`
  // Clip 'a' maps to file a_1, and the base has lost its trailing slash, hence bear/a_1 with one
  // slash.
  expect(clipSourcesToTry(testMascot, 'a', true, true)).toEqual(
    ['min.alpha.mov', 'alpha.mov', 'alpha.webm'].map(address),
  )
  expect(clipSourcesToTry(testMascot, 'a', false, false)).toEqual([address('alpha.webm')])
  expect(mascotClipPoster(testMascot, 'talk')).toBe(address('png'))
})
