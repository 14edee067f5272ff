import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import type { App } from '../harness'
import { button, openSettings } from '../settings/settingsPage'

/** Clicks an item of the chosen journal's sub-menu, and gives the dialog of the same name. */
export async function openItem(page: Page, name: string) {
  if (!(await page.getByRole('tab', { name: 'Data' }).isVisible())) await openSettings(page, 'Data')
  await button(page, name).click()
  return page.getByRole('dialog', { name })
}

/** Notices last three seconds, which a slow machine can miss: this keeps every text that appears. */
export async function watchNotices(page: Page) {
  const texts = await page.evaluateHandle(() => {
    const seen = new Set<string | null>()
    new MutationObserver((changes) => {
      for (const { addedNodes, target, type } of changes) {
        for (const node of type === 'childList' ? addedNodes : [target]) seen.add(node.textContent)
      }
    }).observe(document.body, { subtree: true, childList: true, characterData: true })
    return seen
  })
  const shown = () => texts.evaluate((seen) => [...seen].join('\n'))
  const expectShown = (text: string) => expect.poll(shown, { timeout: 60_000 }).toContain(text)
  return { shown, expectShown }
}

/** Gives the import dialog, with the file chosen and not yet confirmed. */
export async function chooseImport(app: App, fileName: string, content: string | Buffer) {
  const path = join(app.files, fileName)
  await writeFile(path, content)
  await app.answerDialog(path)
  const dialog = await openItem(app.page, 'Import')
  await dialog.getByText(fileName).waitFor()
  return { dialog, confirm: dialog.getByRole('button', { name: 'Import' }) }
}

/** Every row of a table of the journal's database. */
export function rowsOf<Row>(page: Page, table: string): Promise<Row[]> {
  return page.evaluate(async (table) => {
    const resultOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve) => (request.onsuccess = () => resolve(request.result)))
    const database = await resultOf(indexedDB.open('main'))
    const rows = await resultOf(database.transaction(table).objectStore(table).getAll())
    database.close()
    return rows
  }, table)
}
