/*
 * Makes one big installation for the benchmarks that need a full journal and shares it among them.
 * Generated entries are given a rare tag and a rare word at even distances, then seeded through
 * the running app, which is quit before it is handed out. Callers start and quit it themselves.
 */
import { launchApp, type App } from '../../e2e/harness/app'
import { seedEntries } from '../../e2e/views/seed'
import { longJournal } from '../../e2e/views/seed/longJournal'

export const RARE_WORD = 'zeppelin'
export const RARE_MATCHES = 5
export const COMMON_WORD = 'morning'
export const RARE_TAG = 'lighthouse'
export const TAGGED = 100
export const ENTRIES = 10_000

async function install(): Promise<App> {
  const app = await launchApp()
  // `beforeExit` still allows asynchronous work, which `exit` would not. That work makes the event
  // fire again, hence `once`.
  process.once('beforeExit', () => void app.dispose())
  const entries = longJournal(ENTRIES, 300)
  for (const [index, entry] of entries.entries()) {
    // 10,000 / 100 = 100, so the entries 0, 100, up to 9,900 get the tag: one hundred.
    if (index % (ENTRIES / TAGGED) === 0) entry.tags = [RARE_TAG]
    // 10,000 / 5 = 2000, so the word ends the entries 1999, 3999, 5999, 7999 and 9999.
    // `RARE_MATCHES` must divide `ENTRIES` for the count to hold.
    if ((index + 1) % (ENTRIES / RARE_MATCHES) === 0) entry.text += `<p>${RARE_WORD}</p>`
  }
  try {
    await seedEntries(app.page, entries)
  } finally {
    await app.quit()
  }
  return app
}

let installed: Promise<App> | undefined

/** An installation, not running, with 10,000 entries of 300 words. It is made once per run. */
export function largeJournal(): Promise<App> {
  // The promise is kept, not its result, so a second caller during the seeding waits for the same
  // installation.
  return (installed ??= install())
}
