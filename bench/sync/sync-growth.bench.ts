// The built worker's first pull of 10,000 entries into a new installation, against 1,000.
import { launchApp } from '../../e2e/harness/app'
import { startStandIns } from '../../e2e/standins/standIns'
import { runBuiltWorker } from '../../e2e/sync/builtWorker'
import { compare, defineBenchmark } from '../measure'
import { filledJournal } from './filledJournal'

async function firstPull(count: number): Promise<number> {
  const standIns = await startStandIns()
  const app = await launchApp({ env: standIns.env })
  try {
    const { milliseconds, entries, log } = await runBuiltWorker(app, filledJournal(standIns, count))
    if (entries !== count) throw new Error(`${entries} entries arrived:\n${log.join('\n')}`)
    return milliseconds
  } finally {
    await app.dispose()
    await standIns.server.close()
  }
}

export default defineBenchmark({
  unit: 'ms',
  limit: 12,
  run: () =>
    compare(
      3,
      () => firstPull(10_000),
      () => firstPull(1000),
    ),
})
