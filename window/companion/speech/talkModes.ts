import type { Mascot } from '../mascot/mascotRecord'

/** The service names the duration, and it sizes a table. A longer voice repeats its last clip. */
const MAX_PLANNED_SECONDS = 600

/** The talk clips that cover a voice: the smallest total that suffices, in the fewest clips. */
export function chooseTalkModes(talk: Mascot['playback']['talk'], duration = 0): string[] {
  if (!Number.isFinite(duration) || duration <= 0) return []
  const needed = Math.min(Math.ceil(duration), MAX_PLANNED_SECONDS)
  const lengths = talk.map(({ seconds }) => Math.max(1, Math.round(seconds)))

  // For each total, the positions in `talk` of the clips that add up to it.
  const table: (number[] | undefined)[] = [[]]
  for (let total = 0; total < needed; total++) {
    const sequence = table[total]
    if (!sequence) continue
    for (const [position, length] of lengths.entries()) {
      const known = table[total + length]?.length ?? Infinity
      if (sequence.length + 1 < known) table[total + length] = [...sequence, position]
    }
  }
  const best = table.slice(needed).find(Boolean) ?? []
  return best.toSorted((a, b) => a - b).flatMap((position) => talk[position]?.mode ?? [])
}
