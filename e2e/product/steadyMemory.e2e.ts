/*
 * Repeats a round through the addresses in PAGES and two edits of sample entries while
 * expectSteadyMemory watches the page's memory. The pages are turned within one document, because
 * a reload would free what an earlier page had left behind.
 */
import type { Page } from '@playwright/test'
import { editEntry } from '../editor/entryEditor'
import { expect, test } from '../harness'
import { expectSteadyMemory } from '../harness/memory'
import { seedEntries } from '../views/seed'
import { sampleJournal } from '../views/seed/sampleJournal'
import { PAGES } from './tourStops'

/** Leads there as the Back button does, without loading the window anew. */
function turnTo(page: Page, path: string): Promise<void> {
  return page.evaluate((address) => {
    history.pushState(null, '', address)
    // pushState fires no popstate event itself, so the router would not notice the new address.
    dispatchEvent(new PopStateEvent('popstate'))
  }, path)
}

test('pages that were left and entries that were edited leave the memory', async ({
  app,
  page,
}) => {
  test.slow()
  await seedEntries(page, await sampleJournal(app.files))
  await expectSteadyMemory(page, async () => {
    for (const [path, content] of Object.entries(PAGES)) {
      await turnTo(page, path)
      await expect(page.locator(content).first(), path).toBeVisible()
    }
    for (const words of ['First light', 'walnut roll']) {
      const editor = await editEntry(app, words)
      await editor.type('Again. ')
      await editor.done()
    }
  })
})
