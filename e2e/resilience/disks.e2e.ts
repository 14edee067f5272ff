/*
 * Runs the application on storage that refuses writes, and checks that the refusal is shown and
 * that entries are still there afterwards. Three tests move the data to a small mounted disk and
 * fill or empty it between steps, one makes deletion throw inside the page, and one takes write
 * permission away from the data folder. Cleaning up has an order: the application quits before its
 * disk is released, and permissions come back before the last start.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { openItem } from '../data/dataTab'
import { editEntry, EntryEditor, startEntry, writeEntry } from '../editor/entryEditor'
import { expect, test } from '../harness'
import { seedEntries } from '../views/seed'
import { longJournal } from '../views/seed/longJournal'
import { canMountSmallDisk, moveToSmallDisk, obeyPermissions, setWritable } from './disks'
import { localEntries, photoFiles } from './journalContents'

const CANNOT_WRITE = 'It may be full or read-only.'

const earlier = { text: 'Earlier', photos: ['harbour'] }

test.slow()

test('a full disk is reported, in the editor and at the start, and nothing is lost', async ({
  app,
}) => {
  test.skip(!canMountSmallDisk(), 'This system gives its users no mount namespace')
  const disk = await moveToSmallDisk(app)
  try {
    await writeEntry(app, earlier.text, { media: await photoFiles(app, earlier.photos) })
    const editor = await startEntry(app)
    const alert = editor.dialog.getByRole('alert')
    const text = 'Later'
    await app.page.keyboard.insertText(text)
    await editor.attach(...(await photoFiles(app, ['meadow'])))

    // The browser would still report this as saved, and could lose it once nothing is free.
    await disk.fill(8)
    await editor.button('Done').click()
    await expect(alert).toContainText(CANNOT_WRITE)
    // The photo stays attached after the failed save, so the same editor can save it once there is
    // room.
    await expect(editor.tiles).toHaveCount(1)

    await disk.makeRoom()
    await editor.done()
    // The next fill must meet a stopped application, as this part is about starting on a disk that
    // is already full.
    await app.quit()

    await disk.fill()
    await expect(app.start()).rejects.toThrow(CANNOT_WRITE)
    await disk.makeRoom()
    await app.start()
    expect(await localEntries(app.page)).toEqual([earlier, { text, photos: ['meadow'] }])

    // Unlike the fill before the start, this leaves 32 megabytes free, and the import of the photo
    // must still be refused with the same message.
    await disk.fill(32)
    await app.answerDialog(...(await photoFiles(app, ['river'])))
    await openItem(app.page, 'Import')
    await expect(app.page.getByText(CANNOT_WRITE)).toBeVisible()
  } finally {
    // The data folder is a link that leads through the holder's process, so the application has to
    // stop using it before the holder ends.
    await app.quit()
    disk.release()
  }
})

test('the journal is back as soon as a full disk has room again', async ({ app }) => {
  test.skip(!canMountSmallDisk(), 'This system gives its users no mount namespace')
  // Without room, the browser opens a small journal more often than a large one.
  await seedEntries(app.page, longJournal(2000, 200))
  const disk = await moveToSmallDisk(app)
  try {
    const { page } = app
    const entries = page.getByRole('option')
    // Opening an entry first brings up the article whose button makes the write that fails on the
    // full disk.
    await entries.first().click()
    await disk.fill()
    await page.getByRole('article').getByRole('button', { name: 'Starred' }).click()
    await expect(page.getByText(CANNOT_WRITE).first()).toBeVisible()
    // Moving to another view and back makes the list appear anew while the disk is still full.
    for (const place of ['Calendar', 'Timeline']) {
      await page.getByRole('navigation').getByText(place, { exact: true }).click()
    }
    await disk.makeRoom()
    // No reload or restart comes before this: the entries have to return in the running window.
    await expect(entries).not.toHaveCount(0)
  } finally {
    await app.quit()
    disk.release()
  }
})

test('an entry that a full disk keeps from being deleted stays, and the user is told why', async ({
  app,
}) => {
  await writeEntry(app, earlier.text)
  // A real disk that is full may still take a few bytes.
  await app.page.evaluate(() => {
    // The replacement throws at the call itself, before any request exists, and lives in this page
    // until it is loaded again.
    IDBObjectStore.prototype.delete = () => {
      throw new DOMException('No room', 'QuotaExceededError')
    }
  })
  const entry = await editEntry(app, earlier.text)
  await entry.button('Delete').click()
  await entry.answer('Delete forever?', 'Delete Forever')
  await expect(app.page.getByText(CANNOT_WRITE)).toBeVisible()
  // The entry was written without media, so its list of photos is empty, unlike that of the shared
  // constant.
  expect(await localEntries(app.page)).toEqual([{ ...earlier, photos: [] }])
})

test('what is written and recorded on a full disk is open again at the next start', async ({
  launch,
}) => {
  test.skip(!canMountSmallDisk(), 'This system gives its users no mount namespace')
  const app = await launch({ fakeMedia: true })
  const disk = await moveToSmallDisk(app)
  try {
    const editor = await startEntry(app)
    await editor.type('Earlier')
    await disk.fill()
    await editor.type(' and later')
    await editor.addMedia('Record Audio Note')
    const button = (name: string | RegExp) => app.page.getByRole('button', { name })
    await button('Start audio recording').click()
    // The pattern matches 0:03 to 0:09, so the click waits until at least three seconds have been
    // recorded on the full disk.
    await button(/^Done 0:0[3-9]$/).click()
    await button('Use Audio').click()
    await expect(editor.tiles).toHaveCount(1)
    // Quitting comes before room is made, so whatever outlasts it was kept while the disk was
    // full.
    await app.quit()

    await disk.makeRoom()
    await app.start()
    const reopened = await new EntryEditor(app).ready()
    await expect(reopened.text).toHaveText('Earlier and later')
    await expect(reopened.tiles).toHaveCount(1)
  } finally {
    await app.quit()
    disk.release()
  }
})

test('a folder that turns read-only is reported, in the editor and at the start', async ({
  app,
}) => {
  obeyPermissions(app)
  // The launcher that gives up root's right to write anywhere takes effect at a start, so the
  // running application has to be replaced.
  await app.restart()
  await writeEntry(app, earlier.text, { media: await photoFiles(app, earlier.photos) })
  const [meadow = '', river = ''] = await photoFiles(app, ['meadow', 'river'])
  const editor = await startEntry(app)
  const alert = editor.dialog.getByRole('alert')
  await editor.type('Later')
  await editor.attach(meadow)
  try {
    setWritable(app, false)
    // The answer is set up before the click that opens the file dialog.
    await app.answerDialog(river)
    await editor.addMedia('Select from File')
    await expect(alert).toContainText(CANNOT_WRITE)
    await editor.button('Done').click()
    await expect(alert).toContainText(/your media files|Unsaved Changes/)
    await expect(alert).toContainText(CANNOT_WRITE)
    await expect(editor.text).toHaveText('Later')

    // Saving needs a writable folder, while quitting is tried in a read-only one. Write permission
    // then returns just for removing the port file, and is gone again when the start is expected
    // to fail.
    setWritable(app, true)
    await editor.done()
    setWritable(app, false)
    await app.quit()
    setWritable(app, true)
    // The harness removes this before a start, which it could not do in a read-only folder.
    await rm(join(app.userData, 'browser', 'DevToolsActivePort'), { force: true })
    setWritable(app, false)
    await expect(app.start()).rejects.toThrow(CANNOT_WRITE)

    // As after the journal has been put back from a read-only medium.
    for (const part of ['browser/Default/IndexedDB', 'journal/rows.mdb']) {
      // Making everything writable first undoes the lock of the round before, so each round tests
      // one read-only part by itself.
      setWritable(app, true)
      setWritable(app, false, part)
      await expect(app.start()).rejects.toThrow(CANNOT_WRITE)
    }
  } finally {
    // This also runs after a failed expectation. Without it the start below would fail, and the
    // folder would stay locked.
    setWritable(app, true)
  }
  await app.start()
  expect(await localEntries(app.page)).toEqual([earlier, { text: 'Later', photos: ['meadow'] }])
})
