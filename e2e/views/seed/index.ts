import type { Page } from '@playwright/test'
import { bundleModule } from '../../journal/loadModule'
import type { SeedEntry, SeedFunction } from './seedTypes'

export type { SeedEntry }

const BATCH = 500

let script: Promise<string> | undefined

/** Saves entries into a journal of the running window, whose views follow, and gives their ids. */
export async function seedEntries(page: Page, entries: SeedEntry[], journal = '') {
  script ??= bundleModule('e2e/views/seed/seedInPage.ts', 'seeder')
  // Evaluated, because the page's policy refuses a script element.
  await page.evaluate(`if (!globalThis.seeder) { ${await script}; globalThis.seeder = seeder }; 0`)
  const ids: (string | number)[] = []
  for (let from = 0; from < entries.length; from += BATCH) {
    const saved = await page.evaluate(
      (batch) =>
        (globalThis as unknown as { seeder: { seed: SeedFunction } }).seeder.seed(...batch),
      [journal, entries.slice(from, from + BATCH)] as Parameters<SeedFunction>,
    )
    ids.push(...saved)
  }
  return ids
}
