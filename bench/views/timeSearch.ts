import type { Page } from '@playwright/test'
import { compare, type Figures } from '../measure'
import { ENTRIES, largeJournal } from './largeJournal'

/** One request for all rows, with nothing of the application in between. */
async function bareRead(expected: number): Promise<number> {
  const answer = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve, reject) => {
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error)
    })
  const database = await answer(indexedDB.open('main'))
  const start = performance.now()
  const rows = await answer(database.transaction('entriesV1').objectStore('entriesV1').getAll())
  const time = performance.now() - start
  database.close()
  if (rows.length !== expected) throw new Error(`Read ${rows.length} entries`)
  return time
}

/** From Enter in the search field to the frame that shows what the selector describes. */
async function pressEnterUntil(selector: string): Promise<number> {
  const start = performance.now()
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })
  document.activeElement?.dispatchEvent(enter)
  while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
  return performance.now() - start
}

async function timeOneSearch(page: Page, word: string, selector: string): Promise<number> {
  const field = page.getByPlaceholder('Search')
  await field.click()
  await page.getByRole('heading', { name: 'Filters' }).waitFor()
  await field.fill(word)
  const time = await page.evaluate(pressEnterUntil, selector)
  // The search must be over before the baseline is timed.
  await page.locator('[role=listbox][aria-busy=false]').waitFor()
  await page.getByRole('link', { name: 'Calendar' }).click()
  await page.getByRole('button', { name: 'Today' }).waitFor()
  return time
}

export async function compareSearch(word: string, selector: string): Promise<Figures> {
  const app = await largeJournal()
  try {
    const page = await app.start()
    page.setDefaultTimeout(120_000)
    return await compare(
      7,
      () => timeOneSearch(page, word, selector),
      () => page.evaluate(bareRead, ENTRIES),
    )
  } finally {
    await app.quit()
  }
}
