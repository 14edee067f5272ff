// Saving an entry with three tags into a journal of 10,000 entries, against an empty one.
import { chromium } from '@playwright/test'
import { browserOptions } from '../../e2e/frames/systemBrowser'
import { loadModule } from '../../e2e/journal/loadModule'
import { defineBenchmark, median } from '../measure'
import type { timeSaves } from './timeSaves'

declare const journal: { timeSaves: typeof timeSaves }

/** IndexedDB needs an origin, and nothing else of a server. */
const PAGE = 'http://journal.localhost/'

export default defineBenchmark({
  unit: 'ms',
  limit: 1.5,
  async run() {
    // With an empty path the profile is temporary but on disk, as the application's is.
    const context = await chromium.launchPersistentContext('', browserOptions())
    try {
      const page = await context.newPage()
      await page.route(PAGE, (route) => route.fulfill({ contentType: 'text/html', body: '' }))
      await page.goto(PAGE)
      await loadModule(page, 'bench/journal/timeSaves.ts', 'journal')
      const { full, empty } = await page.evaluate(() => journal.timeSaves())
      return { ours: median(full), baseline: median(empty) }
    } finally {
      await context.close()
    }
  },
})
