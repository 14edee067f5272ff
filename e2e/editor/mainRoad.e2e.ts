/*
 * Takes two entries through their whole life in the running app: one is written, looked up in
 * several views, edited, starred and deleted, the other collects a sound, a video and a photo.
 * Both tests write through the editor, call app.restart() and go on with the page that it returns,
 * so their later checks rest on what was stored and not on what the first page remembered. The
 * steps of the first test share that page and the one entry in it, and have to run in this order.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, test } from '../harness'
import { editEntry, photoFromParis, startEntry } from './entryEditor'
import { storedRows } from './storedRows'

// With the app in UTC, a photo taken at 18:30:05+02:00 falls on 16:30 local time. The expected
// 6:30 PM and hourToken 18 therefore come out only if the offset of the photo itself is used.
test.use({ appOptions: { fakeMedia: true, env: { TZ: 'UTC' } } })

const goTo = (page: Page, name: string) =>
  page.getByRole('navigation').getByText(name, { exact: true }).click()
/**
 * The text of an entry is rendered in a frame, which locators of the page do not look into.
 */
const shownText = (page: Page) => page.frameLocator('#preview').locator('body')
/**
 * NaN until the metadata of the media has loaded, so callers have to poll.
 */
const duration = (player: Locator) => player.evaluate((media: HTMLMediaElement) => media.duration)

test('an entry is written, found everywhere after a restart, edited, starred and deleted', async ({
  app,
}) => {
  test.slow()
  let editor = await startEntry(app)
  await editor.type('Dinner under the ')
  await editor.button('Bold').click()
  await editor.type('tower')
  await editor.addTag('Paris')
  await editor.choose('Sentiment', 'Very Satisfied')
  await editor.attach(await photoFromParis(app.files))
  // The dot before PM stands for one character of any kind, as date formatters may put a narrow
  // no-break space there.
  await expect(editor.dialog).toContainText(/July 4, 2021 at 6:30.PM and location to 48.86, 2.3\?/)
  await editor.button('Yes').click()
  await editor.done()

  const page = await app.restart()
  // A locator is looked up anew at each use, so this one serves for the list of every view below.
  const listed = page.getByRole('option').filter({ hasText: 'Dinner under the tower' })
  const viewer = page.getByRole('article')
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    { dateOfJournal: Date.parse('2021-07-04T18:30:05+02:00'), hourToken: 18, sentiment: 1.75 },
  ])

  await test.step('timeline', async () => {
    await listed.click()
    await expect(shownText(page).locator('strong')).toHaveText('tower')
    // The tag was typed as "Paris" and is shown in lower case.
    await expect(viewer).toContainText('paris')
    const photo = viewer.getByRole('button', { name: 'View', exact: true }).locator('img').last()
    // An image that has not loaded has a naturalWidth of 0, so this proves that the stored file is
    // served and decoded.
    await expect(photo).toHaveJSProperty('naturalWidth', 320)
  })

  await test.step('calendar', async () => {
    await goTo(page, 'Calendar')
    await page.getByRole('button', { name: 'Select Date' }).click()
    const picker = page.locator('.v-menu.v-overlay--active')
    // Expects the picker to open at the current year and to go back one year a press: from 2024
    // that makes three presses, for 2024, 2023 and 2022.
    for (let year = new Date().getFullYear(); year > 2021; year--) {
      await picker.getByRole('button', { name: 'Previous' }).click()
    }
    await picker.getByRole('button', { name: 'Jul' }).click()
    await page.getByRole('link', { name: /July 4, 2021/ }).click()
    await expect(listed).toBeVisible()
  })

  await test.step('atlas', async () => {
    await goTo(page, 'Atlas')
    await page.getByRole('link', { name: 'Entries: 1' }).click()
    await expect(listed).toBeVisible()
  })

  await test.step('gallery', async () => {
    await goTo(page, 'Media')
    await expect(listed).toHaveCount(0)
    // The entry that is still open beside the gallery shows its photo, too.
    await page.getByRole('group', { name: 'Media Files' }).getByRole('button').first().click()
    await expect(shownText(page)).toContainText('Dinner under the tower')
  })

  await test.step('search', async () => {
    await page.getByRole('search').getByRole('textbox').fill('THE TOWER')
    await page.keyboard.press('Enter')
    await expect(page).toHaveURL(/search\/results/)
    await expect(listed).toBeVisible()
  })

  await goTo(page, 'Timeline')
  editor = await editEntry(app, 'Dinner under')
  await expect(editor.tiles).toHaveCount(1)
  await editor.type(', twice')
  await page.keyboard.press('ControlOrMeta+s')
  await editor.gone()
  await expect(shownText(page)).toContainText('Dinner under the tower, twice')

  await viewer.getByRole('button', { name: 'Starred' }).click()
  // The click returns before the row is written, hence the poll.
  await expect.poll(() => storedRows(page, 'entriesV1')).toMatchObject([{ favourite: true }])

  await viewer.getByRole('button', { name: 'View more' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete Forever' }).click()
  await expect(listed).toHaveCount(0)
  // Both stores are read once, without a poll: when the list is empty, the entry and its photo
  // must already be gone from the database.
  expect(await storedRows(page, 'entriesV1')).toEqual([])
  expect(await storedRows(page, 'mediaFilesV1')).toEqual([])
  expect(app.errors).toEqual([])
})

test('a sound, a video and a photo are recorded, and the recordings play after a restart', async ({
  app,
}) => {
  test.slow()
  const editor = await startEntry(app)
  await editor.type('Recorded')

  // Stopping a track from a script fires no "ended" event, so the event that a lost camera would
  // cause is sent by hand.
  const unplugCamera = () =>
    app.page.locator('.stage video').evaluate(({ srcObject }: HTMLVideoElement) => {
      const [track] = (srcObject as MediaStream).getTracks()
      track?.stop()
      track?.dispatchEvent(new Event('ended'))
    })

  // The digit behind "Done" tells this button from the one that closes the editor.
  const stop = () => app.page.getByRole('button', { name: /^Done \d/ }).click()
  async function record(dialog: string, start: string, end = stop) {
    await editor.answer(dialog, start)
    // Matches 0:01 but not 0:00, so about a second is recorded before the end. The check of the
    // duration after the restart needs that.
    await expect(app.page.getByRole('dialog', { name: dialog })).toContainText(/0:(?!00)\d\d/)
    await end()
  }

  await editor.addMedia('Record Audio Note')
  await record('Record Audio Note', 'Start audio recording')
  await editor.answer('Record Audio Note', 'Use Audio')
  await editor.addMedia('Take Photo / Video')
  await editor.answer('Take Photo / Video', 'Take photo')
  await editor.answer('Take Photo / Video', 'Retake')
  await record('Take Photo / Video', 'Take Photo / Video')
  await editor.answer('Take Photo / Video', 'Use Video')
  await editor.addMedia('Take Photo / Video')
  // A camera that goes ends the take, and the next one is opened.
  await record('Take Photo / Video', 'Take Photo / Video', unplugCamera)
  await editor.answer('Take Photo / Video', 'Retake')
  await editor.answer('Take Photo / Video', 'Take photo')
  await editor.answer('Take Photo / Video', 'Use Photo')
  // While the recording is still being stored.
  await app.page.keyboard.type(', and written on')
  // The words were typed without a click into the text, so the focus must have returned there from
  // the closed dialog.
  await expect(editor.text).toHaveText('Recorded, and written on')
  await expect(editor.tiles).toHaveCount(3)
  for (const name of ['Audio clip 1', 'Media 2', 'Photo 3'])
    await expect(editor.button(`Remove ${name}`)).toBeVisible()
  // The video shows its first frame even before it is stored.
  await expect(editor.dialog.locator('.mediaTile').nth(1).locator('img')).not.toHaveJSProperty(
    'naturalWidth',
    0,
  )
  await editor.done()

  const page = await app.restart()
  const files = await storedRows(page, 'mediaFilesV1')
  const types = files.map(({ mimeType }) => mimeType)
  // Sorted, so that the order in which the files were stored does not matter.
  expect(types.toSorted()).toEqual(['audio/mpeg', 'image/jpeg', 'video/mp4'])

  await page.getByRole('option').click()
  const viewer = page.getByRole('article')
  // Index 0 and 1 give the buttons "1 / 3" and "2 / 3"; the third file is the photo, which has no
  // duration.
  for (const [index, tag] of ['audio', 'video'].entries()) {
    await viewer.getByRole('button', { name: `${index + 1} / 3` }).click()
    await expect.poll(() => duration(viewer.locator(tag))).toBeGreaterThan(0.5)
  }
})
