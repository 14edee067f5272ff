/*
 * Measures how long the application takes to import an Evernote file of 2,000 notes, relative to
 * writing the resulting rows straight into IndexedDB. Each measurement gets a fresh application,
 * so no earlier rows are in the way. The import comes first in each round and leaves its rows in a
 * variable that the baseline then writes.
 */
import type { EntryV1 } from '@shared/journal/records'
import { chooseImport, rowsOf } from '../e2e/data/dataTab'
import { launchApp, type App } from '../e2e/harness/app'
import { compare, defineBenchmark, timed } from './measure'

const NOTES = 2000
const PARAGRAPH = `<div>${'A few ordinary words about the day. '.repeat(10)}</div>`

function enex(): string {
  const notes = Array.from({ length: NOTES }, (_, count) => {
    // Days beyond the month roll over: `count` 31 asks for 32 January and gives 1 February, so
    // each note has a date of its own.
    const day = new Date(Date.UTC(2020, 0, count + 1))
    // Turns `2020-01-01T00:00:00.000Z` into `20200101T000000Z`.
    const created = day.toISOString().replace(/[-:]|\.\d+/g, '')
    const content = `<content><![CDATA[<en-note>${PARAGRAPH.repeat(4)}</en-note>]]></content>`
    return `<note><title>Note ${count}</title>${content}<created>${created}</created></note>`
  })
  return `<en-export>${notes.join('')}</en-export>`
}

async function inFreshApp(measure: (app: App) => Promise<number>): Promise<number> {
  const app = await launchApp()
  try {
    return await measure(app)
  } finally {
    await app.dispose()
  }
}

/** Runs in the window, where it adds each row in a transaction of its own. */
async function addBare(rows: EntryV1[]): Promise<number> {
  // Opened without a version, the database keeps the one it has; its `entriesV1` store must
  // already exist.
  const opening = indexedDB.open('main')
  await new Promise((resolve) => (opening.onsuccess = resolve))
  const start = performance.now()
  for (const row of rows) {
    const transaction = opening.result.transaction('entriesV1', 'readwrite')
    transaction.objectStore('entriesV1').add(row)
    // Waits for the whole transaction rather than the request, so the time includes each commit.
    await new Promise((resolve) => (transaction.oncomplete = resolve))
  }
  return performance.now() - start
}

/** From confirming an import to its last save, over the timeline, against adding the same rows. */
export default defineBenchmark({
  unit: 'ms',
  limit: 4,
  run() {
    // Filled by `importNotes` and read by `addRows`. This relies on `compare` measuring ours
    // before the baseline in every round.
    let rows: EntryV1[] = []

    async function importNotes(app: App) {
      const { confirm } = await chooseImport(app, 'notes.enex', enex())
      await confirm.hover()
      const imported = () => document.body.textContent.includes('File successfully imported.')
      const duration = await timed(async () => {
        await confirm.click()
        // Looks every 50 ms, so the end may be noticed that much late, which is little beside a
        // long import.
        await app.page.waitForFunction(imported, undefined, { polling: 50, timeout: 600_000 })
      })
      // Read after the clock has stopped, so fetching the rows is not counted as importing.
      rows = await rowsOf(app.page, 'entriesV1')
      if (rows.length !== NOTES) throw new Error('Some notes did not arrive')
      return duration
    }

    async function addRows({ page }: App) {
      return page.evaluate(addBare, rows)
    }

    return compare(
      3,
      () => inFreshApp(importNotes),
      () => inFreshApp(addRows),
    )
  },
})
