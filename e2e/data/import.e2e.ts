/*
 * Imports archives, CSV files and ENEX notes through the dialog, and checks the rows in IndexedDB,
 * the notices and what the viewer shows. chooseImport stops short of confirming, so a test can
 * first read the dialog or make the database fail, and then press confirm. Entries for a sync
 * drive are looked for in entriesV2 under the drive's linkedAccountId, those of the local journal
 * in entriesV1, where that id is empty.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { zipOf, type ZipContents } from '@host/files/testing/zips'
import { drive, encryptBlock } from '@host/media/testing/encryptedDrive'
import { sampleRecording } from '@host/media/testing/samples'
import type { Page } from '@playwright/test'
import { fetchableAddress, mediaAddress } from '@shared/fileAddresses'
import type { EntryV1, EntryV2, MediaFileV1 } from '@shared/journal/records'
import { selectedJournal } from '../accounts/accountScreens'
import { signIn, signInWithDrive } from '../accounts/signedIn'
import { ORIGIN } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'
import { item, viewer } from '../views/viewsPage'
import { chooseImport, rowsOf, watchNotices } from './dataTab'

const IMPORTED = 'File successfully imported.'

function storedText(page: Page, { name }: MediaFileV1): Promise<string> {
  // Fetched from within the page, so the test compares what the window itself would get for this
  // file. The empty account id limits it to files of the local journal.
  const address = mediaAddress({ table: 'mediaFilesV1', linkedAccountId: '', name, incoming: true })
  const url = fetchableAddress(address, new URL(page.url()))
  return page.evaluate(async (url) => (await fetch(url)).text(), url)
}

/**
 * The rows are all alike, and each must still become an entry of its own: moodRows(2) has to give
 * two.
 */
const moodRows = (count: number) => `date,note\n${'2024-05-01,hello\n'.repeat(count)}`

test('an encrypted archive asks for its passphrase, and goes into a sync drive', async ({
  app,
  page,
  standIns,
}) => {
  const notices = await watchNotices(page)
  const { linkedAccountId } = await signInWithDrive(app, standIns)
  // The archive carries its own private key, locked with the passphrase, and only the entry's text
  // is encrypted with it.
  const text = encryptBlock(Buffer.from('Secret'))
  const entry = { schemaVersion: 2, dateOfJournal: '2024-05-01T10:00:00Z', text, favourite: true }
  const archive = await zipOf({
    'encryptedPrivateKey.p8': drive.encryptedPrivateKey,
    'a/a.json': JSON.stringify(entry),
  })
  const { dialog, confirm } = await chooseImport(app, 'backup.zip', archive)
  await confirm.click()
  // A wrong passphrase must leave the dialog open, so that the right one can be given without
  // choosing the file again.
  await dialog.getByLabel('Passphrase').fill('not the one')
  await confirm.click()
  await expect(dialog.getByText('Invalid Passphrase')).toBeVisible()
  expect(await accessibilityFaults(page)).toEqual([])

  await dialog.getByLabel('Passphrase').fill(drive.passphrase)
  await confirm.click()
  await notices.expectShown(IMPORTED)
  // The text is stored decrypted, and under the account of the drive.
  expect(await rowsOf<EntryV2>(page, 'entriesV2')).toMatchObject([
    { linkedAccountId, text: 'Secret', favourite: true },
  ])
})

test('an import names the journal on the screen, and goes into it', async ({ app, standIns }) => {
  const { page } = app
  const user = standIns.users.add()
  standIns.sync.addDrive(user, 'First')
  const { id } = standIns.sync.addDrive(user, 'Second')
  await signIn(page, user)
  await selectedJournal(page, 'First').click()
  await page.getByRole('menuitemradio', { name: 'Second' }).click()

  const { dialog, confirm } = await chooseImport(app, 'moods.csv', moodRows(1))
  await expect(dialog.getByText('Second')).toBeVisible()
  await confirm.click()
  await expect(dialog).toBeHidden()
  // Rows refer to a drive by its id behind "sync-".
  const linkedAccountId = `sync-${id}`
  expect(await rowsOf<EntryV2>(page, 'entriesV2')).toMatchObject([{ linkedAccountId }])

  await page.goto(ORIGIN)
  await selectedJournal(page, 'Second').click()
  await page.getByRole('menuitemradio', { name: 'Local' }).click()
  const local = await chooseImport(app, 'moods.csv', moodRows(2))
  await local.confirm.click()
  await expect(local.dialog).toBeHidden()
  // The empty object matches any row; it is there because the list must have exactly two.
  expect(await rowsOf<EntryV1>(page, 'entriesV1')).toMatchObject([{ linkedAccountId: '' }, {}])
})

test('what the window cannot show is shown as a file, and can be saved', async ({ app, page }) => {
  const attached = { PDF: 'application/pdf', MOV: 'video/quicktime', JPG: 'image/jpeg' }
  // These bytes are no real PDF, film or picture, so even the JPG cannot be drawn and has to be
  // offered as a file.
  const bytes = Buffer.from('in a format of its own')
  const resources = Object.values(attached).map(
    (type) => `<resource><data>${bytes.toString('base64')}</data><mime>${type}</mime></resource>`,
  )
  const notes = `<en-export><note><title>Lease</title>${resources.join('')}</note></en-export>`
  const { dialog, confirm } = await chooseImport(app, 'notes.enex', notes)
  await confirm.click()
  await expect(dialog).toBeHidden()
  await page.goto(ORIGIN)
  await item(page, 'Lease').click()

  for (const [index, kind] of Object.keys(attached).entries()) {
    await viewer(page)
      .getByRole('button', { name: `${index + 1} / 3` })
      .click()
    await expect(viewer(page).getByText(`${kind} Files`)).toBeVisible()
    const target = join(app.files, kind)
    await app.answerDialog(target)
    await viewer(page).getByRole('button', { name: 'Download Original Quality' }).click()
    // Reading fails until the download has been written; null then keeps the poll going. The saved
    // bytes must equal the imported ones.
    await expect.poll(() => readFile(target).catch(() => null)).toEqual(bytes)
  }
})

test('a recording of another program is played', async ({ app, page }) => {
  const sound = sampleRecording('sine=sample_rate=8000:duration=9', '-f', 'wav').toString('base64')
  const resource = `<resource><data>${sound}</data><mime>audio/wav</mime></resource>`
  const notes = `<en-export><note><title>Memo</title>${resource}</note></en-export>`
  const { dialog, confirm } = await chooseImport(app, 'notes.enex', notes)
  await confirm.click()
  await expect(dialog).toBeHidden()
  await page.goto(ORIGIN)
  await item(page, 'Memo').click()
  // The duration is not a number until the sound's metadata has loaded, so this passes only if the
  // window can decode the recording. The assertion retries until then.
  await expect(viewer(page).locator('audio')).toHaveJSProperty('duration', 9)
})

test('entries that cannot be saved are reported, and are no success', async ({ app, page }) => {
  const notices = await watchNotices(page)
  const { dialog, confirm } = await chooseImport(app, 'moods.csv', moodRows(1))
  // Replaced after the file is chosen and before confirming, so that only the import meets the
  // failure. The change lives in this page and would be lost on a reload.
  await page.evaluate(() => {
    IDBObjectStore.prototype.add = () => {
      throw new DOMException('The disk is full', 'QuotaExceededError')
    }
  })
  await confirm.click()
  await notices.expectShown('Import of Daylio entry 1 failed.')
  expect(await notices.shown()).not.toContain(IMPORTED)
  await expect(dialog).toBeHidden()
})

test('an entry that cannot be saved does not take its neighbours along', async ({ app, page }) => {
  const notices = await watchNotices(page)
  const members: ZipContents = {}
  // Forty entries, 10 to 49. The numbers all have two digits, so they sort alike as text and as
  // numbers, and index 30 is the 21st: 30 - 10 + 1. The notice below counts the same way, and 39
  // entries remain.
  for (let index = 10; index < 50; index++) {
    const text = index === 30 ? 'faulty' : `Day ${index}`
    const entry = { schemaVersion: 2, dateOfJournal: '2024-05-01T10:00:00Z', text }
    members[`${index}/${index}.json`] = JSON.stringify(entry)
    members[`${index}/photo.jpg`] = `photo of ${text}`
  }
  const { confirm } = await chooseImport(app, 'journal.zip', await zipOf(members))
  await page.evaluate(() => {
    const { add } = IDBObjectStore.prototype
    // A function and not an arrow, because the real add needs the object store as its "this". Rows
    // without a text, such as those of photos, pass through.
    IDBObjectStore.prototype.add = function (row: { text?: string }) {
      if (row.text?.includes('faulty')) throw new DOMException('Not this one', 'DataError')
      return add.call(this, row)
    }
  })
  await confirm.click()
  await notices.expectShown('Import of Rideva V2 entry 21 failed.')
  await notices.expectShown('Journal Entries · 39')
  expect(await notices.shown()).not.toContain(IMPORTED)
  const photos = await rowsOf<MediaFileV1>(page, 'mediaFilesV1')
  const entries = await rowsOf<EntryV1>(page, 'entriesV1')
  expect(entries).toHaveLength(39)
  // Each photo names the text of its entry. If the failure shifted the pairing by one, an entry
  // would have the wrong photo, none or two.
  for (const { jId, text } of entries) {
    const [photo, ...others] = photos.filter((file) => file.jId === jId)
    expect(others).toEqual([])
    expect(await storedText(page, photo!)).toBe(`photo of ${text}`)
  }
})

test('closing the window during an import asks first', async ({ app, page }) => {
  // Enough rows for the import to be still running when the window is closed.
  const { dialog, confirm } = await chooseImport(app, 'moods.csv', moodRows(100_000))
  await confirm.click()
  // The running count shows that the import is under way; closing earlier might bring no question.
  await expect(dialog.getByText(/Entries · \d/)).toBeVisible()
  const question = page.getByRole('dialog', { name: 'Unsaved Changes' })
  // With runBeforeUnload the call does not wait for the page to close, so the question can be
  // answered afterwards.
  await page.close({ runBeforeUnload: true })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()
  // Cancel kept the window open, so closing it has to ask again.
  await page.close({ runBeforeUnload: true })
  expect(await app.exitsAfter(question.getByRole('button', { name: 'Yes' }).click())).toBe(0)
  await expect((await app.start()).getByRole('option').first()).toBeVisible()
})

test('Cancel stops the import and says so, and another can follow', async ({ app, page }) => {
  const notices = await watchNotices(page)
  const ROWS = 100_000
  const { dialog, confirm } = await chooseImport(app, 'moods.csv', moodRows(ROWS))
  await confirm.click()
  await expect(dialog.getByText(/Entries · \d/)).toBeVisible()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await notices.expectShown('Import cancelled.')
  // Checked before the second import, whose success would add this very text to the notices.
  expect(await notices.shown()).not.toContain(IMPORTED)
  // What was saved before the cancellation stays, so the count may be anything below the full
  // number.
  const kept = (await rowsOf(page, 'entriesV1')).length
  expect(kept).toBeLessThan(ROWS)

  await (await chooseImport(app, 'more.csv', moodRows(2))).confirm.click()
  await notices.expectShown(IMPORTED)
  // Exactly two more rows also show that the cancelled import wrote nothing further after the
  // count was taken.
  expect(await rowsOf(page, 'entriesV1')).toHaveLength(kept + 2)
})
