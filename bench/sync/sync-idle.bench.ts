// The requests of a run that finds nothing to do, at 10,000 entries against 10.
import { defineBenchmark } from '../measure'
import { measureRuns } from './measureRuns'

const idleRequests = async (count: number) => (await measureRuns(count, 2))[1]?.requests ?? NaN

export default defineBenchmark({
  unit: 'requests',
  limit: 1,
  run: async () => ({ ours: await idleRequests(10_000), baseline: await idleRequests(10) }),
})
