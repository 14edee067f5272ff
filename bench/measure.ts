export interface Figures {
  ours: number
  baseline: number
}

export interface Benchmark {
  unit: string
  /** The largest acceptable ratio of ours to the baseline. */
  limit?: number
  run(): Promise<Figures>
}

/** The default export of every `NAME.bench.ts`. */
export const defineBenchmark = (benchmark: Benchmark): Benchmark => benchmark

export function median(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b)
  const middle = (sorted.length - 1) / 2
  return ((sorted[Math.floor(middle)] ?? NaN) + (sorted[Math.ceil(middle)] ?? NaN)) / 2
}

/** How many milliseconds the work takes. */
export async function timed(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** The medians of two measurements taken in turns, so that a busy spell burdens both alike. */
export async function compare(
  rounds: number,
  measureOurs: () => Promise<number>,
  measureBaseline: () => Promise<number>,
): Promise<Figures> {
  const ours: number[] = []
  const baseline: number[] = []
  for (let round = 0; round < rounds; round++) {
    ours.push(await measureOurs())
    baseline.push(await measureBaseline())
  }
  return { ours: median(ours), baseline: median(baseline) }
}
