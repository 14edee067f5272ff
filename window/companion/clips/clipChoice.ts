/*
 * Chooses what a resting mascot plays next, from the clip that has just ended. The cycle remembers
 * only the still that is due, so it can go on there after an idle clip.
 */
import type { Mascot } from '../mascot/mascotRecord'

const IDLE_CHANCE = 0.5

/** The clips at rest: the stills in a cycle, now and then with an idle clip between two. */
export function createRestCycle(mascot: Mascot, random = Math.random) {
  const { still, idle, initial, reactions } = mascot.playback
  // Wraps around at the end. Without any stills the index is NaN, and the initial clip serves
  // instead.
  const stillAt = (index: number) => still[index % still.length] ?? initial
  let stillPointer = stillAt(0)

  // The lower bound belongs to the range, the upper one does not; a clip without a rule always
  // suits.
  function suits(clip: string, sentiment: number) {
    const { min = -Infinity, maxExclusive = Infinity } = mascot.idleSentimentRules[clip] ?? {}
    return sentiment >= min && sentiment < maxExclusive
  }

  function after(ended: string, sentiment = 1): string {
    if (ended === initial || Object.values(reactions).includes(ended)) {
      stillPointer = stillAt(1)
      return stillAt(0)
    }
    if (idle.includes(ended)) return stillPointer
    stillPointer = stillAt(Math.max(0, still.indexOf(ended)) + 1)
    const candidates = idle.filter((clip) => suits(clip, sentiment))
    if (random() >= IDLE_CHANCE) return stillPointer
    // With no suitable clip the lookup gives undefined, and the still plays.
    return candidates[Math.floor(random() * candidates.length)] ?? stillPointer
  }

  return { firstStill: stillAt(0), after }
}

export type RestCycle = ReturnType<typeof createRestCycle>
