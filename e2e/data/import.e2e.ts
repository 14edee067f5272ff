import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { zipOf } from '@host/files/testing/zips'
import { drive, encryptBlock } from '@host/media/testing/encryptedDrive'
import { fetchableAddress, mediaAddress } from '@shared/fileAddresses'
import type { EntryV1, EntryV2, MediaFileV1, TagWordV1 } from '@shared/journal/records'
import type { Page } from '@playwright/test'
import { signInWithDrive } from '../accounts/signedIn'
import { ORIGIN } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'
import { seedEntries } from '../views/seed'
import { paintLandscape } from '../views/seed/landscapes'
import { item, viewer } from '../views/viewsPage'
import { chooseImport, openItem, rowsOf, watchNotices } from './dataTab'

const IMPORTED = 'File successfully imported.'

const digestOf = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')
const moodRows = (count: number) => `date,note\n${'2024-05-01,hello\n'.repeat(count)}`

function storedDigest(page: Page, { name }: MediaFileV1): Promise<string> {
  const address = mediaAddress({ table: 'mediaFilesV1', linkedAccountId: '', name, incoming: true })
  return page.evaluate(
    async (url) => {
      const digest = await crypto.subtle.digest('SHA-256', await (await fetch(url)).arrayBuffer())
      return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('')
    },
    fetchableAddress(address, new URL(page.url())),
  )
}

/** The local journal without what an import gives anew: ids and the time of the last change. */
async function journalOf(page: Page) {
  const entries = await rowsOf<EntryV1>(page, 'entriesV1')
  const tags = await rowsOf<TagWordV1>(page, 'tagWordsV1')
  const files = await rowsOf<MediaFileV1>(page, 'mediaFilesV1')
  return Promise.all(
    entries.map(async ({ jId, tagWordIds, ...fields }) => {
      const own = files.filter((file) => file.jId === jId)
      return {
        ...fields,
        dateModified: undefined,
        tags: tagWordIds.map((id) => tags.find((tag) => tag.id === id)?.titleLower),
        media: await Promise.all(own.map((file) => storedDigest(page, file))),
      }
    }),
  )
}

test('a journal exported to ZIP and imported into an empty one is the same', async ({
  app,
  page,
  launch,
}) => {
  const media = [await paintLandscape(app.files, 'dawn'), await paintLandscape(app.files, 'alps')]
  await seedEntries(page, [
    { date: Date.now() - 60_000, type: 'markdown', text: '# Grüße 🌄\n\n- eins' },
    {
      date: Date.now(),
      text: '<p>First <em>light</em> &amp; frost</p>',
      timezone: 'Asia/Tokyo',
      address: 'Lake Bohinj',
      location: { lat: 46.28, lng: 13.86 },
      weather: { id: 800, icon: '01d', degreeC: -4, description: 'Clear', place: 'Bohinj' },
      music: { artist: 'Mira', title: 'Larches' },
      sentiment: 1.75,
      activity: 3,
      tags: ['hiking', 'weekend'],
      favourite: true,
      media,
    },
  ])
  const archive = join(app.files, 'journal.zip')
  await app.answerDialog(archive)
  const exporting = await openItem(page, 'Export to ZIP')
  await exporting.getByRole('button', { name: 'Next' }).click()
  await expect(exporting).toBeHidden()

  const other = await launch()
  const notices = await watchNotices(other.page)
  const { confirm } = await chooseImport(other, 'journal.zip', await readFile(archive))
  await confirm.click()
  await notices.expectShown(IMPORTED)

  const copy = await journalOf(other.page)
  expect(copy).toEqual(await journalOf(page))
  const originals = await Promise.all(media.map((path) => readFile(path)))
  expect(copy.map((entry) => entry.media)).toEqual([[], originals.map(digestOf)])
})

test('an encrypted archive asks for its passphrase, and goes into a sync drive', async ({
  app,
  page,
  standIns,
}) => {
  const notices = await watchNotices(page)
  const { linkedAccountId } = await signInWithDrive(app, standIns)
  const text = encryptBlock(Buffer.from('Secret'))
  const entry = { schemaVersion: 2, dateOfJournal: '2024-05-01T10:00:00Z', text, favourite: true }
  const archive = await zipOf({
    'encryptedPrivateKey.p8': drive.encryptedPrivateKey,
    'a/a.json': JSON.stringify(entry),
  })
  const { dialog, confirm } = await chooseImport(app, 'backup.zip', archive)
  await confirm.click()
  await dialog.getByLabel('Passphrase').fill('not the one')
  await confirm.click()
  await expect(dialog.getByText('Invalid Passphrase')).toBeVisible()
  expect(await accessibilityFaults(page)).toEqual([])

  await dialog.getByLabel('Passphrase').fill(drive.passphrase)
  await confirm.click()
  await notices.expectShown(IMPORTED)
  expect(await rowsOf<EntryV2>(page, 'entriesV2')).toMatchObject([
    { linkedAccountId, text: 'Secret', favourite: true },
  ])
})

test('what the window cannot show is shown as a file, and can be saved', async ({ app, page }) => {
  const attached = { PDF: 'application/pdf', MOV: 'video/quicktime', JPG: 'image/jpeg' }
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
    await expect.poll(() => readFile(target).catch(() => null)).toEqual(bytes)
  }
})

test('entries that cannot be saved are reported, and are no success', async ({ app, page }) => {
  const notices = await watchNotices(page)
  const { dialog, confirm } = await chooseImport(app, 'moods.csv', moodRows(1))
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
  const rows = `${moodRows(30)}2024-05-01,faulty\n${'2024-05-01,hello\n'.repeat(30)}`
  const { confirm } = await chooseImport(app, 'moods.csv', rows)
  await page.evaluate(() => {
    const { add } = IDBObjectStore.prototype
    IDBObjectStore.prototype.add = function (row: { text?: string }) {
      if (row.text?.includes('faulty')) throw new DOMException('Not this one', 'DataError')
      return add.call(this, row)
    }
  })
  await confirm.click()
  await notices.expectShown('Import of Daylio entry 31 failed.')
  expect(await rowsOf(page, 'entriesV1')).toHaveLength(60)
})

test('Cancel stops the import and says so, and another can follow', async ({ app, page }) => {
  const notices = await watchNotices(page)
  const ROWS = 100_000
  const { dialog, confirm } = await chooseImport(app, 'moods.csv', moodRows(ROWS))
  await confirm.click()
  await expect(dialog.getByText(/Entries · \d/)).toBeVisible()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await notices.expectShown('Import cancelled.')
  expect(await notices.shown()).not.toContain(IMPORTED)
  const kept = (await rowsOf(page, 'entriesV1')).length
  expect(kept).toBeLessThan(ROWS)

  await (await chooseImport(app, 'more.csv', moodRows(2))).confirm.click()
  await notices.expectShown(IMPORTED)
  expect(await rowsOf(page, 'entriesV1')).toHaveLength(kept + 2)
})
