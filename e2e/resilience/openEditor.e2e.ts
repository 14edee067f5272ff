import { expect } from '@playwright/test'
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import { openSyncView, syncAll } from '../accounts/accountScreens'
import { editEntry, startEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import { test } from '../standins'
import { localEntries, withoutTags } from './journalContents'
import { JOURNAL_KINDS, signInWith, storedHere, withdraw } from './linkedJournals'

test('nothing is lost when a sync or an unlinking overtakes the open editor', async ({
  app,
  page,
  standIns,
}) => {
  const journal = await signInWith(page, standIns, JOURNAL_KINDS[0])
  const drive = journal.drive!
  const textsHere = async () => (await storedHere(page, journal)).texts.map(withoutTags).sort()
  const entry = drive.add({ text: '<p>First</p>' })
  await syncAll(page)
  await expect.poll(textsHere).toEqual(['First'])

  const pull = standIns.faults.stall(SYNC_PATHS.entryChanges)
  const view = await openSyncView(page)
  await view.getByRole('button', { name: 'Sync All' }).click()
  await pull.reached
  await view.getByRole('button', { name: 'Close' }).click()

  let editor = await editEntry(app, 'First')
  await editor.text.fill('Changed here')
  const text = '<p>Changed elsewhere</p>'
  drive.updateEntry(entry.id, entry.version, { ...entry, tags: [], text, previewText: text })
  pull.release()
  await expect.poll(textsHere).toEqual(['Changed elsewhere'])
  await editor.done()
  expect(await textsHere()).toEqual(['Changed elsewhere', 'Changed here'])

  editor = await startEntry(app)
  await editor.type('Homeless')
  withdraw(journal)
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(() => storedRows(page, 'linkedAccounts')).toEqual([])
  await editor.done()
  expect(await localEntries(page)).toContainEqual({ text: 'Homeless', photos: [] })
})
