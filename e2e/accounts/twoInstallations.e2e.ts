import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { photoFromParis, startEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import type { App } from '../harness'
import { expect, test } from '../standins'
import { button, createDrive, openSyncView, selectedJournal, syncAll } from './accountScreens'
import { signIn } from './signedIn'

test.slow()

const TEXT = 'Marmalade at sunrise'

/**
 * Returns the bytes of the photo file for comparison with what the service received. The sync
 * comes last among the steps on the page, as the upload is what the tests go on to examine.
 */
async function writeWithPhoto(app: App): Promise<Buffer> {
  const photo = await photoFromParis(app.files)
  const editor = await startEntry(app)
  await editor.type(TEXT)
  await editor.setPlace('Quayside Bakery', '51.503364, -0.127625')
  await editor.attach(photo)
  await editor.done()
  await syncAll(app.page)
  return readFile(photo)
}

async function expectEntryWithPhoto(page: Page) {
  const entry = page.getByRole('option').filter({ hasText: TEXT })
  // The natural width is known once the picture has been decoded, so 320 shows that the photo
  // itself arrived and not just its element.
  await expect(entry.locator('img[src^="rideva-files:"]')).toHaveJSProperty('naturalWidth', 320)
  await entry.click()
  await expect(page.frameLocator('#preview').getByText(TEXT)).toBeVisible()
  await expect(page.getByRole('article')).toContainText('Quayside Bakery')
}

test('an entry and its photo reach a second installation', async ({ app, launch, standIns }) => {
  const user = standIns.users.add()
  await signIn(app.page, user)
  await createDrive(app.page, 'Travels')
  await expect(selectedJournal(app.page, 'Travels')).toBeVisible()
  const photo = await writeWithPhoto(app)
  // On a plain drive the photo is stored byte for byte, and it is the one file there.
  expect(standIns.sync.drivesOf(user)[0]?.files.all()).toMatchObject([{ bytes: photo }])

  const second = await launch()
  await signIn(second.page, user)
  await expectEntryWithPhoto(second.page)
  // Now the other way round: a drive created on the second installation has to appear on the
  // first.
  await createDrive(second.page, 'Linked later')
  await expect(await openSyncView(app.page)).toContainText('Linked later')
  // A tile may still ask for the photo here when the service has just taken it over.
  const errors = [...app.errors, ...second.errors].filter((error) => !error.includes('404'))
  expect(errors).toEqual([])
})

test('on an encrypted drive no plain word leaves the computer', async ({
  app,
  launch,
  standIns,
}) => {
  const user = standIns.users.add()
  await signIn(app.page, user)
  await createDrive(app.page, 'Private', 'open sesame ')
  const photo = await writeWithPhoto(app)

  const { page } = await launch()
  await signIn(page, user)
  await page.getByLabel('Passphrase').fill('open barley')
  await button(page, 'Unlock').click()
  await expect(page.getByText('Invalid Passphrase')).toBeVisible()
  // Typed without a click, so the refused passphrase must be selected and ready to be replaced.
  // The space at the end belongs to the passphrase.
  await page.keyboard.type('open sesame ')
  await button(page, 'Unlock').click()
  await expectEntryWithPhoto(page)

  const traffic = standIns.server.requests.flatMap(({ url, headers, body }) => [
    Buffer.from(url.href + JSON.stringify(headers)),
    body,
  ])
  const received = Buffer.concat(traffic)
  // Single words and shortened coordinates are searched, so that a part sent alone is found too:
  // `0.1276` would match `-0.127625`.
  for (const secret of ['Marmalade', 'sunrise', 'Quayside', '51.5033', '0.1276', 'sesame']) {
    expect(received.includes(secret), secret).toBe(false)
  }
  // The first 32 bytes are enough to recognise the photo even if it were sent in pieces.
  expect(received.includes(photo.subarray(0, 32))).toBe(false)

  const [account] = await storedRows(page, 'linkedAccounts')
  // Checked first, because the next expectation would also hold if no passphrase had been stored.
  expect(account?.passphrase).toBeTruthy()
  expect(JSON.stringify(account)).not.toContain('sesame')
})
