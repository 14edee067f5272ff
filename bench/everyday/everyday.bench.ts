/*
 * Compares each everyday action in a journal of 20,000 entries with the same action in one of 24,
 * and reports the action with the worst ratio. `journalOf` starts an application for each size,
 * and both stay open while `compare` lets them take turns. The actions run one after another on
 * the same two journals, so each must leave its journal fit for the next.
 */
import { launchApp } from '../../e2e/harness/app'
import { loadModule } from '../../e2e/journal/loadModule'
import { seedEntries } from '../../e2e/views/seed'
import { paintLandscape } from '../../e2e/views/seed/landscapes'
import { longJournal } from '../../e2e/views/seed/longJournal'
import { compare, defineBenchmark, type Figures } from '../measure'
import { ACTIONS, openTimeline, type Journal } from './actions'
import type { fillJournal } from './fillJournal'

declare const journal: { fillJournal: typeof fillJournal }

/**
 * With UNNOTICED_MS, an action may take 1.5 times its baseline or 100 ms more, whichever is
 * greater: 20 ms may become 120, and 400 may become 600. The two allowances meet at a baseline of
 * 200 ms.
 */
const LIMIT = 1.5
/** So much longer is never felt as slower, however short the action is. */
const UNNOTICED_MS = 100
const ROUNDS = 9

async function journalOf(entries: number): Promise<Journal> {
  const app = await launchApp()
  try {
    const media = [await paintLandscape(app.files, 'dawn')]
    // `fillJournal` copies this one entry and its photo, and throws if either is absent.
    await seedEntries(app.page, [{ ...longJournal(1, 300)[0]!, media }])
    await loadModule(app.page, 'bench/everyday/fillJournal.ts', 'journal')
    await app.page.evaluate((count) => journal.fillJournal(count), entries)
    // The copies were written straight into the database, so the application starts again on the
    // full journal.
    const page = await app.restart()
    page.setDefaultTimeout(120_000)
    await openTimeline({ app, entries })
    return { app, entries }
  } catch (error) {
    // The caller has no journal to dispose of until this function returns, so a failure must be
    // cleaned up here.
    await app.dispose()
    throw error
  }
}

/** The figures of the action that a long journal slows down most. */
export default defineBenchmark({
  unit: 'ms',
  limit: LIMIT,
  async run() {
    const journals: Journal[] = []
    try {
      const few = await journalOf(24)
      // Listed before the second is made, so that `finally` closes this one even if the second
      // fails to start.
      journals.push(few)
      const many = await journalOf(20_000)
      journals.push(many)
      const figures: Figures[] = []
      for (const [name, act] of Object.entries(ACTIONS)) {
        const timeIn = async (journal: Journal) => {
          // Returning to the timeline is awaited outside the action's own clock.
          await openTimeline(journal)
          return act(journal)
        }
        const { ours, baseline } = await compare(
          ROUNDS,
          () => timeIn(many),
          () => timeIn(few),
        )
        console.log(`  ${name}: ${Math.round(ours)} against ${Math.round(baseline)} ms`)
        // The least that keeps a difference which nobody notices within the limit.
        figures.push({ ours, baseline: Math.max(baseline, (baseline + UNNOTICED_MS) / LIMIT) })
      }
      const ratio = ({ ours, baseline }: Figures) => ours / baseline
      return figures.reduce((worst, next) => (ratio(next) > ratio(worst) ? next : worst))
    } finally {
      for (const { app } of journals) await app.dispose()
    }
  },
})
