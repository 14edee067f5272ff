/*
 * Supplies a raw mascot record, its messages and the validated result for tests to share.
 */
import { validateMascot } from '../mascotRecord'

const CLIPS = ['hello', 'a', 'b', 'c', 'glad', 'sad', 'think', 'hug', 'dance', 'talk']

export const rawMessages = { hug: 'h', pat: 'p', like: 'l', food: 'f', unknown: 'u' }

/**
 * The blank name and the repeated 'a' in still give validation something to tidy. Tests that need
 * a broken record spread this one and override a field.
 */
export const rawMascot = {
  id: 'bear',
  name: ' ',
  assetBase: 'https://clips.invalid/bear/',
  floor: 0.1,
  animations: Object.fromEntries(CLIPS.map((clip) => [clip, `${clip}_1`])),
  playback: {
    initial: 'hello',
    poster: 'a',
    think: 'think',
    still: ['a', 'b', 'a', 'c'],
    idle: ['glad', 'sad'],
    reactions: { hug: 'hug', pat: 'hug', like: 'hug', food: 'hug' },
    action: [{ id: 'dance', name: 'Dance', description: 'Dances' }],
    talk: [{ mode: 'talk', seconds: 2 }],
  },
  idleSentimentRules: { glad: { min: 1 }, sad: { maxExclusive: 1 } },
}

/**
 * Validated on import, so a raw record that breaks a rule fails the tests that import it before
 * they run.
 */
export const testMascot = validateMascot(rawMascot, 'bear', rawMessages)
