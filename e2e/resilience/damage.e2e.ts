import { readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { startEntry, writeEntry } from '../editor/entryEditor'
import { expect, ORIGIN, test, type App } from '../harness'
import { localEntries, photoFiles, type Written } from './journalContents'

const databases = ({ userData }: App) => join(userData, 'browser/Default/IndexedDB')

/** The journal's files of one kind, of which the last is the newest. */
function journalFiles(app: App, kind: RegExp): string[] {
  const files = readdirSync(databases(app), { recursive: true, encoding: 'utf8' })
  return files.filter((name) => kind.test(name)).map((name) => join(databases(app), name))
}

function flipBit(path: string): void {
  const bytes = readFileSync(path)
  const middle = Math.floor(bytes.length / 2)
  bytes[middle]! ^= 1
  writeFileSync(path, bytes)
}

const DAMAGES: Record<string, (app: App) => void> = {
  'a damaged log': (app) => journalFiles(app, /\d\.log$/).forEach(flipBit),
  'an empty pointer': (app) =>
    journalFiles(app, /CURRENT$/).forEach((path) => writeFileSync(path, '')),
  'no database': (app) => {
    // The browser also forgets that there was one.
    for (const folder of [databases(app), join(databases(app), '../WebStorage')]) {
      rmSync(folder, { recursive: true })
    }
  },
}

test('a damaged or missing database comes back from its spare, and the user is told', async ({
  app,
}) => {
  test.slow()
  const entries: Written[] = []
  const notice = () => app.page.getByRole('dialog', { name: 'Journal restored' })
  for (const [damage, inflict] of Object.entries(DAMAGES)) {
    await test.step(damage, async () => {
      const text = `Before ${damage}`
      const photo = damage.replaceAll(' ', '-')
      await writeEntry(app, text, { media: await photoFiles(app, [photo]) })
      entries.push({ text, photos: [photo] })
      await app.quit()
      inflict(app)
      await app.start()
      await expect(notice()).toContainText('damaged-')
      await notice().getByRole('button', { name: 'OK' }).click()
      await expect(notice()).toBeHidden()
      expect(await localEntries(app.page)).toEqual(
        entries.toSorted((one, other) => one.text.localeCompare(other.text)),
      )
    })
  }
  await app.restart()
  await expect(app.page.getByText(entries[0]!.text)).toBeVisible()
  await expect(notice()).toBeHidden()
})

test('a journal that the browser deletes while it is open takes no entry with it', async ({
  app,
}) => {
  await writeEntry(app, 'Earlier')
  // The browser writes a table at the next start.
  await app.restart()
  await writeEntry(app, 'Later')
  await app.quit()
  for (const path of journalFiles(app, /\.ldb$/)) {
    const { atime, mtime } = statSync(path)
    flipBit(path)
    // As when a disk decays, nothing tells of the damage but the table itself.
    utimesSync(path, atime, mtime)
  }

  await app.start()
  const warning = app.page.getByText('The journal is damaged.')
  await expect(warning).toBeVisible()
  await app.page.reload()
  await expect(warning).toBeVisible()
  await app.restart()
  await expect(app.page.getByRole('dialog', { name: 'Journal restored' })).toBeVisible()
  const texts = (await localEntries(app.page)).map(({ text }) => text)
  expect(texts).toEqual(['Earlier', 'Later'])
})

test('an open editor keeps its text when the browser deletes the journal', async ({ app }) => {
  await writeEntry(app, 'Earlier')
  await app.restart()
  const editor = await startEntry(app)
  await editor.type('Later')
  const session = await app.page.context().newCDPSession(app.page)
  await session.send('Storage.clearDataForOrigin', { origin: ORIGIN, storageTypes: 'indexeddb' })

  await editor.button('Done').click()
  await expect(editor.dialog.getByRole('alert')).toContainText('The journal is damaged.')
  await expect(editor.text).toHaveText('Later')
  await app.restart()
  expect(await localEntries(app.page)).toMatchObject([{ text: 'Earlier' }])
})
