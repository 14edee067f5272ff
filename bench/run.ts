// Runs the named benchmarks, or every `NAME.bench.ts` under this folder, and updates results.json.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Benchmark } from './measure'

const SUFFIX = '.bench.ts'
const folder = import.meta.dirname
const resultsFile = join(folder, 'results.json')

/**
 * Keyed by file name without folder or suffix, so `media/media.bench.ts` is asked for as `media`.
 * Names must be unique across folders, or the later file replaces the earlier.
 */
const files = new Map(
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith(SUFFIX))
    .map((path) => [basename(path, SUFFIX), join(folder, path)]),
)

/**
 * Keeps four significant digits: 1234.56 becomes 1235, and 0.123456 becomes 0.1235.
 */
const rounded = (value: number) => Number(value.toPrecision(4))

async function measure(name: string) {
  const file = files.get(name)
  if (!file) throw new Error(`No such benchmark. There are: ${[...files.keys()].join(', ')}`)
  const { unit, limit, run }: Benchmark = (await import(pathToFileURL(file).href)).default
  const { ours, baseline } = await run()
  const row = {
    ours: rounded(ours),
    baseline: rounded(baseline),
    ratio: rounded(ours / baseline),
    unit,
  }
  // Compares the rounded ratio, so 1.5004 counts as within 1.5.
  const verdict = limit ? ` (${row.ratio <= limit ? 'within' : 'OVER'} its limit of ${limit})` : ''
  console.log(`${name}: ${row.ours} against ${row.baseline} ${unit}, ratio ${row.ratio}${verdict}`)
  return row
}

const requested = process.argv.slice(2)
/**
 * A run of named benchmarks keeps the other rows. A full run starts from nothing, which also drops
 * the rows of benchmarks that are gone.
 */
const keepsRows = requested.length > 0 && existsSync(resultsFile)
const results = keepsRows ? JSON.parse(readFileSync(resultsFile, 'utf8')) : {}

for (const name of requested.length > 0 ? requested : files.keys()) {
  // Removed first, so that a failure leaves no old figures behind.
  delete results[name]
  try {
    results[name] = await measure(name)
  } catch (error) {
    console.error(`${name} failed:`, error)
    process.exitCode = 1
  }
  // Written after every benchmark, so an interrupted run keeps what it has finished.
  writeFileSync(resultsFile, `${JSON.stringify(results, null, 2)}\n`)
}
