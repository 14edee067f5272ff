import { launchApp } from '../../e2e/harness/app'
import { startStandIns, type StandIns } from '../../e2e/standins/standIns'
import { runBuiltWorker } from '../../e2e/sync/builtWorker'
import { addJournal, type Journal } from '../../e2e/sync/journal'

const DAY = 86_400_000

/** A sync drive with one tagged entry of 300 words for each of `count` days. */
function filledJournal(standIns: StandIns, count: number): Journal {
  const journal = addJournal(standIns, 'sync')
  for (let day = 0; day < count; day++) {
    // Each day starts 31 words further on in a circle of 997, so day 0 begins at `word0` and day 1
    // at `word31`. Neighbouring days share most words, but their texts differ.
    const words = Array.from({ length: 300 }, (_, index) => `word${(day * 31 + index) % 997}`)
    journal.drive?.add({
      text: `<p>${day} ${words.join(' ')}</p>`,
      dateOfJournal: new Date(day * DAY).toISOString(),
      tags: [`mood ${day % 5}`, `place ${day % 50}`],
    })
  }
  return journal
}

/** The costs of a new installation's first runs on a drive of `count` entries. */
export async function measureRuns(count: number, runs: number) {
  const standIns = await startStandIns()
  const app = await launchApp({ env: standIns.env })
  try {
    const journal = filledJournal(standIns, count)
    const costs = []
    for (let run = 0; run < runs; run++) {
      // The server's list of requests grows over all runs, so a run's share is the difference in
      // length.
      const before = standIns.server.requests.length
      const { milliseconds, entries, log } = await runBuiltWorker(app, journal)
      // `entries` is compared with the full count after every run, including those that have
      // nothing new to fetch.
      if (entries !== count || !log.at(-1)?.endsWith('without errors')) {
        throw new Error(`${entries} entries arrived:\n${log.join('\n')}`)
      }
      costs.push({ milliseconds, requests: standIns.server.requests.length - before })
    }
    return costs
  } finally {
    await app.dispose()
    await standIns.server.close()
  }
}
