import type { ElementHandle, Page } from '@playwright/test'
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

type Start = (page: Page) => Promise<ElementHandle<Element>>

/** From the element's event to the frame that shows what the selector describes. */
async function timeUntil([element, selector]: readonly [Element, string]): Promise<number> {
  const start = performance.now()
  if (element instanceof HTMLInputElement) {
    element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  } else {
    element.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  }
  while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
  return performance.now() - start
}

/** Enter in the search field. */
export const searchFor =
  (word: string): Start =>
  async (page) => {
    const field = page.getByPlaceholder('Search')
    await field.click()
    await page.getByRole('heading', { name: 'Filters' }).waitFor()
    await field.fill(word)
    return field.elementHandle()
  }

/** A click on a tag of the drawer. */
export const chooseTag =
  (tag: string): Start =>
  (page) =>
    page.getByRole('navigation').getByText(tag).elementHandle()

async function timeOneSearch(page: Page, start: Start, selector: string): Promise<number> {
  const time = await page.evaluate(timeUntil, [await start(page), selector] as const)
  // The search must be over before the baseline is timed.
  await page.locator('[role=listbox][aria-busy=false]').waitFor()
  // The menu of a tag's filter covers the drawer.
  await page.keyboard.press('Escape')
  await page.getByRole('link', { name: 'Calendar' }).click()
  await page.getByRole('button', { name: 'Today' }).waitFor()
  return time
}

export async function compareSearch(start: Start, selector: string): Promise<Figures> {
  const app = await largeJournal()
  try {
    const page = await app.start()
    page.setDefaultTimeout(120_000)
    return await compare(
      7,
      () => timeOneSearch(page, start, selector),
      () => page.evaluate(bareRead, ENTRIES),
    )
  } finally {
    await app.quit()
  }
}
