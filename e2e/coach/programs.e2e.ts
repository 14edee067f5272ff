import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { tampered, zipOf } from '@host/files/testing/zips'
import type { Page } from '@playwright/test'
import { EntryEditor } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import { ORIGIN, type App } from '../harness'
import { expect, test } from '../standins'

const DAY_MS = 86_400_000

/**
 * Without a name the pattern ends after the number and its space, so the card of any day matches.
 * With 'Lights Out' the label must go on with those words. The name enters the pattern unescaped.
 */
const dayCard = (page: Page, name = '') =>
  page.getByRole('button', { name: new RegExp(`^Day \\d+ ${name}`) })

async function enrol(page: Page, slug: string): Promise<void> {
  await page.goto(`${ORIGIN}/coach/programs/${slug}`)
  await page.getByRole('button', { name: 'Enroll' }).click()
}

/** Brings the stored end nearer: the database does not take a faked clock's dates for dates. */
async function letDaysPass(page: Page, days: number): Promise<void> {
  await page.evaluate(async (milliseconds) => {
    const opening = indexedDB.open('coach')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const programs = opening.result.transaction('programs', 'readwrite').objectStore('programs')
    const reading = programs.getAll()
    // The put has to be issued inside this handler, while the transaction is still active. A
    // transaction left without requests commits by itself and takes no more. Only the first stored
    // program is moved.
    reading.onsuccess = () => {
      const [row] = reading.result
      programs.put({ ...row, endDate: new Date(row.endDate - milliseconds) })
    }
    // Waiting for the commit, not just for the put, keeps the reload from reading the old end.
    await new Promise((resolve) => (programs.transaction.oncomplete = resolve))
  }, days * DAY_MS)
  await page.reload()
}

async function writeDay(app: App, heading: string): Promise<void> {
  await dayCard(app.page).click()
  const story = app.page.getByRole('dialog', { name: 'Quiet Mornings' })
  await expect(story.getByRole('heading')).toHaveText(heading)
  await story.getByRole('button', { name: 'Tap to write' }).click()
  // Without waiting for the editor.
  await app.page.keyboard.type('Done.')
  // Readiness is awaited only after the typing, so keys pressed while the editor opens must still
  // end up in the entry. The count of two "Done." paragraphs checks this later.
  const editor = await new EntryEditor(app).ready()
  await editor.done()
}

test.use({ appOptions: { env: { TZ: 'UTC' } } })

test('a program is followed from its first day to its last, and ended', async ({
  app,
  page,
  standIns,
}) => {
  await page.getByRole('link', { name: 'Coach' }).click()
  await page.getByRole('link', { name: 'View All' }).first().click()
  await page.getByRole('link', { name: /Featured Program.*Maren/ }).click()
  await expect(page.getByText('1 week')).toBeVisible()
  await page.getByRole('button', { name: 'Enroll' }).click()
  await expect(dayCard(page)).toContainText('Day 1')
  await writeDay(app, 'Begin where you are')

  // The program lasts one week: six days after Day 1 comes Day 7, its last.
  await letDaysPass(page, 6)
  await expect(dayCard(page)).toContainText('Day 7')
  await writeDay(app, 'Look back, gently')
  const texts = (await storedRows(page, 'entriesV1')).map(({ text }) => text).join()
  expect(texts).toContain('<strong>first five things</strong>')
  expect(texts).toContain('<strong>surprises you</strong>')
  expect(texts.match(/<p[^>]*>Done\.<\/p>/g)).toHaveLength(2)

  // Its end takes the card away, but not the enrolment.
  await letDaysPass(page, 1)
  // A hidden card also passes while the reloaded page is still empty, so the options are awaited
  // first.
  await expect(page.getByRole('option')).toHaveCount(2)
  await expect(dayCard(page)).toBeHidden()
  await page.goto(`${ORIGIN}/coach/programs/quiet-mornings`)
  await page.getByRole('button', { name: 'End program' }).click()
  await expect(page.getByText('Successfully ended "Quiet Mornings" program')).toBeVisible()
  const enroll = page.getByRole('button', { name: 'Enroll' })
  await expect(enroll).toBeVisible()
  // The end of a double click. Taken for the new button, it would begin the program again.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await enroll.isVisible()).toBe(true)
  expect(await readdir(join(app.userData, 'coachFiles'))).toEqual([])
  expect(standIns.server.received('/quiet-mornings.zip')).toHaveLength(1)
})

test('a failed or hostile download keeps the earlier program', async ({ app, page, standIns }) => {
  // Its author has no portrait.
  await enrol(page, 'lights-out')
  await expect(dayCard(page, 'Lights Out')).toBeVisible()

  standIns.faults.fail('/small-thanks.zip')
  // The xx/ in the name is as long as ../, so the path can be exchanged in the finished bytes
  // while the lengths and offsets recorded in the zip stay right.
  const escaping = await zipOf({ 'walk-and-write': 'a', 'xx/xx/xx/escaped': 'a' })
  standIns.coach.publish('/walk-and-write.zip', 'application/zip', () =>
    tampered(escaping, 'xx/', '../'),
  )
  for (const slug of ['small-thanks', 'walk-and-write']) {
    await enrol(page, slug)
    await expect(page.getByText('Failed to download.')).toBeVisible()
    await expect(page.getByRole('button', { name: 'Enroll' })).toBeVisible()
  }
  await page.goto(ORIGIN)
  await expect(dayCard(page, 'Lights Out')).toBeVisible()
  // Neither failed download may leave a folder behind or take the earlier program's away.
  expect(await readdir(join(app.userData, 'coachFiles'))).toEqual(['lights-out'])
  const written = await readdir(app.userData, { recursive: true })
  expect(written.filter((path) => path.endsWith('escaped'))).toEqual([])

  await enrol(page, 'small-thanks')
  await expect(dayCard(page, 'Small Thanks')).toBeVisible()
})

test('a program whose page is left and opened again during its download shows what comes of it', async ({
  page,
  standIns,
}) => {
  const download = standIns.faults.stall('/small-thanks.zip')
  await page.getByRole('link', { name: 'Coach' }).click()
  await page
    .getByRole('button', { name: /Small Thanks/ })
    .first()
    .click()
  await page.getByRole('button', { name: 'Enroll' }).click()
  // Going back only after the request has arrived makes certain that the download is under way
  // when the page is left.
  await download.reached
  await page.goBack()
  await page.goForward()
  const progress = page.getByRole('progressbar', { name: 'Small Thanks' })
  await expect(progress).toBeVisible()
  download.release()
  await expect(page.getByRole('button', { name: 'End program' })).toBeVisible()
})
