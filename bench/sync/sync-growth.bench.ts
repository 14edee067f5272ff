// The built worker's first pull of 10,000 entries into a new installation, against 1,000.
import { compare, defineBenchmark } from '../measure'
import { measureRuns } from './measureRuns'

const firstPull = (count: number) => async () =>
  (await measureRuns(count, 1))[0]?.milliseconds ?? NaN

export default defineBenchmark({
  unit: 'ms',
  limit: 12,
  run: () => compare(3, firstPull(10_000), firstPull(1000)),
})
