export const RESTING_LEVELS = [0.16, 0.12, 0.18, 0.12, 0.16]

const HALF_WINDOW = 32
const VOICED_LEVEL = 0.022

/** Each bar listens to its own stretch of the wave. */
function levelOf(wave: Uint8Array, bar: number): number {
  const centre = Math.floor(((bar + 0.5) / RESTING_LEVELS.length) * wave.length)
  const stretch = wave.subarray(Math.max(0, centre - HALF_WINDOW), centre + HALF_WINDOW + 1)
  const swings = Array.from(stretch, (byte) => Math.abs(byte - 128) / 128)
  const power = swings.reduce((sum, swing) => sum + swing ** 2, 0) / swings.length
  return Math.sqrt(power) * 0.72 + Math.max(...swings) * 0.28
}

/** The bars one display frame later. They follow a voice quickly, and sway in silence. */
export function updateLevelBars(shown: number[], wave: Uint8Array, timeMs: number): number[] {
  const levels = RESTING_LEVELS.map((_, bar) => levelOf(wave, bar))
  const voiced = Math.max(...levels) >= VOICED_LEVEL
  return RESTING_LEVELS.map((rest, bar) => {
    const value = shown[bar] ?? rest
    if (!voiced) {
      const wobble = 0.035 + (Math.sin(timeMs / 170 + 1.35 * bar) + 1) * 0.0275
      return value + (rest + wobble - value) * 0.18
    }
    const boost = Math.min(1, Math.max(0, (levels[bar] ?? 0) - 0.012) * 12)
    const target = rest + boost * (1 - rest)
    return value + (target - value) * (target > value ? 0.68 : 0.42)
  })
}
