// The requests of a run that finds nothing to do, at 10,000 entries against 10.
import { startStandIns } from '../../e2e/standins/standIns'
import { Device, syncInTurn } from '../../e2e/sync/device'
import { defineBenchmark } from '../measure'
import { filledJournal } from './filledJournal'

async function idleRequests(count: number): Promise<number> {
  const standIns = await startStandIns()
  try {
    const device = await Device.link(filledJournal(standIns, count))
    await syncInTurn(device)
    if ((await device.db.entriesV2.count()) !== count) throw new Error('Entries are missing')
    const before = standIns.server.requests.length
    await syncInTurn(device)
    return standIns.server.requests.length - before
  } finally {
    await standIns.server.close()
  }
}

export default defineBenchmark({
  unit: 'requests',
  limit: 1,
  run: async () => ({ ours: await idleRequests(10_000), baseline: await idleRequests(10) }),
})
