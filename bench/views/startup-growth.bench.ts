import { launchApp } from '../../e2e/harness/app'
import { compare, defineBenchmark } from '../measure'
import { largeJournal } from './largeJournal'
import { timeLaunch } from './timeLaunch'

/** Launch to the painted timeline of a large journal, against that of an empty one. */
export default defineBenchmark({
  unit: 'ms',
  limit: 1.15,
  async run() {
    const large = await largeJournal()
    const empty = await launchApp()
    try {
      await empty.page.locator('[elementtiming]').waitFor()
      await empty.quit()
      return await compare(
        7,
        () => timeLaunch(large),
        () => timeLaunch(empty),
      )
    } finally {
      await empty.dispose()
    }
  },
})
