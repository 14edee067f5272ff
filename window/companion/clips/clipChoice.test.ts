/*
 * Follows the rest cycle over five clips, with a fixed number in place of chance.
 */
import { expect, test } from 'vitest'
import { testMascot } from '../mascot/testing/testMascot'
import { createRestCycle } from './clipChoice'

function clipsAfter(first: string, random: number, sentiment?: number): string {
  const cycle = createRestCycle(testMascot, () => random)
  let clip = first
  return Array.from({ length: 5 }, () => (clip = cycle.after(clip, sentiment))).join(' ')
}

// At 0.5 no idle clip comes, at 0.4 one follows each still. `think` is unknown to the cycle and
// counts as the first still, so `b` comes next.
test.each([
  ['hello', 0.5, undefined, 'a b c a b'],
  ['think', 0.5, undefined, 'b c a b c'],
  ['hug', 0.4, undefined, 'a glad b glad c'],
  ['c', 0.4, 0.9, 'sad a sad b sad'],
])('after %s, by chance %d and sentiment %s: %s', (first, random, sentiment, clips) => {
  expect(clipsAfter(first, random, sentiment)).toBe(clips)
})
