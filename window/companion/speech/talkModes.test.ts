/*
 * Checks which clips are chosen for a voice, with each clip's seconds as its mode so that results
 * read as lengths: 11 seconds take 3 + 8, not the longer 3 + 3 + 5.
 */
import { expect, test } from 'vitest'
import { chooseTalkModes } from './talkModes'

const plan = (lengths: number[], duration?: number) =>
  chooseTalkModes(
    lengths.map((seconds) => ({ mode: String(seconds), seconds })),
    duration,
  ).map(Number)

test.each([
  [[3, 5], 7.2, [3, 5]],
  [[4, 2], 5, [4, 2]],
  [[4, 2], 0.4, [2]],
  [[3, 5, 8], 11, [3, 8]],
  [[4, 6], 12.5, [4, 4, 6]],
  [[1, 10], 3, [1, 1, 1]],
  [[0.2, 2.4], 3, [0.2, 2.4]],
  [[300], 1e15, [300, 300]],
  [[2], 0, []],
  [[2], undefined, []],
])('clips of %j seconds cover %s seconds as %j', (lengths, duration, clips) => {
  expect(plan(lengths, duration)).toEqual(clips)
})
