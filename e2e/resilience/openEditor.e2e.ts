/*
 * Tests what becomes of an entry that is open in the editor while its journal changes underneath,
 * through a sync, an unlinking, a crash or a restored backup. Where a sync has to overlap with the
 * editor, `stall` holds one of its requests, the editor opens meanwhile, the server's copy
 * changes, and `release` lets the sync go on. Saving the editor then shows whether both the typed
 * text and the files survive, here and on the server.
 */
import { cp, readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from '@playwright/test'
import { FUNCTIONS_PATHS, SYNC_PATHS } from '@window/accounts/clients/paths'
import { openSyncView, syncAll } from '../accounts/accountScreens'
import { editEntry, EntryEditor, startEntry, writeEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import { test } from '../standins'
import { localEntries, photoFiles, withoutTags } from './journalContents'
import { JOURNAL_KINDS, onServer, signInWith, storedHere, withdraw } from './linkedJournals'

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

  // Set up only after the first sync has brought the entry, so that it holds the next one.
  const pull = standIns.faults.stall(SYNC_PATHS.entryChanges)
  const view = await openSyncView(page)
  await view.getByRole('button', { name: 'Sync All' }).click()
  // From here on the sync is under way and waiting, so its view can be closed and the editor
  // opened without a race.
  await pull.reached
  await view.getByRole('button', { name: 'Close' }).click()

  let editor = await editEntry(app, 'First')
  await editor.text.fill('Changed here')
  const text = '<p>Changed elsewhere</p>'
  drive.updateEntry(entry.id, entry.version, { ...entry, tags: [], text, previewText: text })
  pull.release()
  // The pulled text must be stored before the editor saves, or the two versions would not meet.
  await expect.poll(textsHere).toEqual(['Changed elsewhere'])
  await editor.done()
  // Neither text replaces the other: the edit is kept as a second entry.
  expect(await textsHere()).toEqual(['Changed elsewhere', 'Changed here'])

  editor = await startEntry(app)
  await editor.type('Homeless')
  // The new entry has not been saved yet, and the journal it was started in goes away before it
  // is.
  withdraw(journal)
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await editor.done()
  await expect(page.getByText('are now in "Local"')).toBeVisible()
  expect(await storedRows(page, 'linkedAccounts')).toEqual([])
  expect(await localEntries(page)).toContainEqual({ text: 'Homeless', photos: [] })
})

// One kind with a drive and one with a folder, which keep their files in different tables.
for (const kind of [JOURNAL_KINDS[0], JOURNAL_KINDS[2]]) {
  test(`an entry of ${kind.name} that is open when it goes keeps its files, even after a crash`, async ({
    app,
    standIns,
  }) => {
    const journal = await signInWith(app.page, standIns, kind)
    const [photo, other] = await photoFiles(app, ['photo', 'recording'])
    const recording = join(app.files, 'recording.mp3')
    // `photoFiles` names all its files .jpg. The renamed one still ends with its mark, so
    // `localEntries` can name it like a photo.
    await rename(other!, recording)
    await writeEntry(app, 'Old', { media: [photo!, recording] })
    await syncAll(app.page)
    // By then, only the server has the files of a drive.
    const files = await storedRows(app.page, 'mediaFilesV2')
    // An `externalId` on each row shows that the upload is done. For Google Drive this list is
    // empty, as its files are in the V1 table.
    expect(files.filter(({ externalId }) => !externalId)).toEqual([])
    const editor = await editEntry(app, 'Old')
    await editor.text.fill('New')
    const draft = () => app.invoke('renderer->main:retrieveDraft', 'entry')
    // The kill below would take with it whatever had not reached the host, so the draft has to be
    // there first.
    await expect.poll(draft).toContain('New')

    withdraw(journal)
    // Listening starts before the event, or a quick reply could pass unnoticed.
    const listed = app.page.waitForResponse((reply) =>
      reply.url().endsWith(FUNCTIONS_PATHS.listClouds),
    )
    await app.page.evaluate(() => dispatchEvent(new Event('online')))
    await listed
    await app.quit('SIGKILL')
    await app.start()
    // The editor comes back with the draft after the crash, and the unlinking is awaited only once
    // it has been saved.
    await (await new EntryEditor(app).ready()).done()
    await expect.poll(() => storedRows(app.page, 'linkedAccounts')).toEqual([])
    // There must be one entry with the new text and both files, although the journal they were
    // uploaded to has been withdrawn.
    expect(await localEntries(app.page)).toEqual([{ text: 'New', photos: ['photo', 'recording'] }])
  })
}

test('an open edit of a synced entry that a backup lacks goes on with what the sync brings back', async ({
  app,
  standIns,
}) => {
  const journal = await signInWith(app.page, standIns, JOURNAL_KINDS[0])
  await syncAll(app.page)
  // Quits first, so that no file changes while it is copied.
  await app.quit()
  const backup = join(app.files, 'backup')
  // Sockets are left out because `cp` fails on them.
  const filter = (path: string) => !path.endsWith('.sock')
  await cp(app.userData, backup, { recursive: true, filter })
  await app.start()
  await writeEntry(app, 'Old', { media: await photoFiles(app, ['photo']) })
  await syncAll(app.page)
  const editor = await editEntry(app, 'Old')
  await editor.type(', and more')
  await expect.poll(() => app.invoke('renderer->main:retrieveDraft', 'entry')).toContain('more')
  await app.quit('SIGTERM')

  // Copying replaces the files that the backup has and deletes none that came later. The stored
  // journal goes back to before the entry, while the editor still opens with its draft.
  await cp(backup, app.userData, { recursive: true })
  await app.start()
  const reopened = await new EntryEditor(app).ready()
  const textsHere = async () => (await storedHere(app.page, journal)).texts.map(withoutTags)
  // Saving waits until the sync has brought the entry back, so that the edit meets an entry the
  // backup did not have.
  await expect.poll(textsHere).toEqual(['Old'])
  await reopened.done()
  await app.page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await syncAll(app.page)
  // The edit went into the returned entry instead of making a second one, and the photo is still
  // attached.
  expect(onServer(journal)).toEqual([{ text: 'Old, and more', photos: ['photo'] }])
  expect(await textsHere()).toEqual(['Old, and more'])
})

for (const kind of JOURNAL_KINDS) {
  test(`an entry of ${kind.name} that is open when another device deletes it comes back whole`, async ({
    app,
    page,
    standIns,
  }) => {
    const journal = await signInWith(page, standIns, kind)
    const { drive, folder } = journal
    await writeEntry(app, 'Old', { media: await photoFiles(app, ['one', 'two']) })
    await syncAll(page)

    // The two kinds of server report deletions under different paths, so the stall has to fit the
    // kind.
    const pull = standIns.faults.stall(folder ? '/changes' : 'trashes/changes')
    const view = await openSyncView(page)
    await view.getByRole('button', { name: 'Sync All' }).click()
    await pull.reached
    await view.getByRole('button', { name: 'Close' }).click()
    const editor = await editEntry(app, 'Old')
    // The entry is deleted on the server after the editor has opened it but before the held
    // request is answered, so the sync learns of it while the editor is open.
    for (const { id } of drive?.entries.all() ?? []) drive?.deleteEntry(id)
    for (const { id } of folder?.files() ?? []) folder?.replace(id, null)
    pull.release()
    await expect
      .poll(() => readFile(join(app.userData, 'logFiles/sync.txt'), 'utf8'))
      .toMatch(/Cancelled|Finished/)

    await editor.text.fill('New')
    await editor.done()
    await syncAll(page)
    // Saving must bring back one entry with the new text and both photos, not just the text that
    // was typed.
    expect(onServer(journal)).toEqual([{ text: 'New', photos: ['one', 'two'] }])
  })
}
