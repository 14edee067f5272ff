import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { contentsOf } from '@host/files/testing/zips'
import { readMemberText, withZipMembers } from '@host/files/zipArchive'
import type { Locator } from '@playwright/test'
import { expect, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { seedEntries } from '../views/seed'
import { paintLandscape } from '../views/seed/landscapes'
import { chooseAction, item } from '../views/viewsPage'
import { openItem, watchNotices } from './dataTab'

const FAILED = "There's an error."

const next = (dialog: Locator) => dialog.getByRole('button', { name: 'Next' })

function readDocx(path: string) {
  return withZipMembers(path, async (members) => {
    const body = await readMemberText(members.find(({ name }) => name === 'word/document.xml')!)
    const texts = [...body.matchAll(/<w:t[ >][^<]*/g)].map(([run]) => run.replace(/.*>/, ''))
    const pictures = members.filter(({ folder }) => folder === 'word/media')
    return { body, texts, pictures: pictures.map(({ extension }) => extension).sort() }
  })
}

test('a Word file holds the chosen entries, however they are written', async ({ app, page }) => {
  const now = Date.now()
  await seedEntries(page, [
    {
      date: now - 2000,
      address: '<b>Home</b>',
      sentiment: 1,
      text: '<div>Bare <a href="https://example.org">link</a></div><script>evil()</script><!--',
      tags: ['a'],
      media: [await paintLandscape(app.files, 'dawn')],
    },
    { date: now - 1000, text: '<p>Untagged</p>' },
    {
      date: now,
      type: 'markdown',
      text: '[Kept](https://example.org) ![](http://localhost:1/a)',
      tags: ['b'],
    },
  ])
  const target = join(app.files, 'journal.docx')
  await app.answerDialog(target)
  const dialog = await openItem(page, 'Export to DOCX')
  for (const name of ['a', 'b']) await dialog.getByRole('checkbox', { name }).click()
  expect(await accessibilityFaults(page)).toEqual([])
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })

  const { body, texts, pictures } = await readDocx(target)
  const withoutDates = texts.filter((text) => !/^\d\d \w+ \d{4} \d\d:\d\d/.test(text)).join('')
  expect(withoutDates).toBe('&lt;b&gt;Home&lt;/b&gt;Bare linkKept ')
  expect(body.match(/<w:hyperlink /g)).toHaveLength(1)
  expect(body.match(/<w:sectPr/g)).toHaveLength(2)
  // The photo, the face, and the placeholder for the picture that is out of reach.
  expect(pictures).toEqual(['.jpg', '.png', '.png'])
})

/** A camera's: large, and lying on its side, which it says far behind the first bytes. */
async function photographUpright(path: string): Promise<string> {
  const { default: sharp } = await import('sharp')
  const scene = { width: 4000, height: 3000, channels: 3, background: 'teal' } as const
  const photo = await sharp({ create: scene }).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const comment = Buffer.concat([Buffer.from([0xff, 0xfe, 0x10, 0x02]), Buffer.alloc(0x1000, 'a')])
  await writeFile(path, Buffer.concat([photo.subarray(0, 2), comment, photo.subarray(2)]))
  return path
}

test('a photo stands upright in a Word file, and is no larger than a page can print', async ({
  app,
  page,
}) => {
  const media = [await photographUpright(join(app.files, 'upright.jpg'))]
  await seedEntries(page, [{ date: Date.now(), text: '<p>Words</p>', media }])
  const target = join(app.files, 'journal.docx')
  await app.answerDialog(target)
  const dialog = await openItem(page, 'Export to DOCX')
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })

  const [, width, height] = /<wp:extent cx="(\d+)" cy="(\d+)"/.exec((await readDocx(target)).body)!
  expect(Number(width) / Number(height)).toBeCloseTo(3 / 4, 2)
  const { default: sharp } = await import('sharp')
  const picture = await withZipMembers(target, (members) =>
    buffer(members.find(({ extension }) => extension === '.jpg')!.bytes()),
  )
  expect(await sharp(picture).metadata()).toMatchObject({ width: 1410, height: 1880 })
})

test('the viewer exports the one entry that it shows', async ({ app, page }) => {
  await seedEntries(page, [
    { date: Date.UTC(2020, 5, 15), text: '<p>Long ago</p>' },
    { date: Date.now(), text: '<p>Lately</p>' },
  ])
  const target = join(app.files, 'entry.docx')
  await app.answerDialog(target)
  await item(page, 'Long ago').click()
  await chooseAction(page, 'Export to DOCX')
  await expect.poll(() => existsSync(target), { timeout: 60_000 }).toBe(true)
  await expect(page.getByRole('dialog', { name: 'Export to DOCX' })).toBeHidden()
  expect((await readDocx(target)).texts).toEqual([expect.stringContaining('June 2020'), 'Long ago'])
})

test('a Word file that cannot be written is reported, and a cancelled one is not', async ({
  app,
  page,
}) => {
  const notices = await watchNotices(page)
  await seedEntries(page, [{ date: Date.now(), text: '<p>Words</p>' }])
  await app.answerDialog()
  const dialog = await openItem(page, 'Export to DOCX')
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
  expect(await notices.shown()).not.toContain(FAILED)

  const notAFolder = join(app.files, 'taken')
  await writeFile(notAFolder, '')
  await app.answerDialog(join(notAFolder, 'journal.docx'))
  await next(await openItem(page, 'Export to DOCX')).click()
  await notices.expectShown(FAILED)
  await expect(next(dialog)).toBeEnabled()
})

test('printing waits for pictures and diagrams', async ({ app, page }) => {
  const diagram = '<pre meta="renderAs=mermaid"><code>graph TD; Dawn-->Dusk</code></pre>'
  await seedEntries(page, [
    { date: Date.now() - 1000, text: 'One', media: [await paintLandscape(app.files, 'dawn')] },
    { date: Date.now(), text: '<p>Filler</p>'.repeat(1000) + diagram },
  ])
  await page.addInitScript(() => {
    window.print = () =>
      Object.assign(window.parent, {
        printed: {
          pageBreaks: document.querySelectorAll('.pageBreak').length,
          pictures: [...document.images].map((picture) => picture.naturalWidth > 0),
          diagram: document.querySelector('iframe')?.contentDocument?.body.innerText,
        },
      })
  })
  const dialog = await openItem(page, 'Export to PDF')
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
  expect(await page.evaluate(() => Reflect.get(window, 'printed'))).toEqual({
    pageBreaks: 1,
    pictures: [true],
    diagram: expect.stringContaining('Dusk'),
  })
})

test('an archive without all photos says which entries lack them', async ({ app, page }) => {
  const notices = await watchNotices(page)
  const media = [await paintLandscape(app.files, 'dawn')]
  await seedEntries(page, [
    { date: Date.now() - 1000, text: 'Whole' },
    { date: Date.now(), text: 'Lake', media },
  ])
  await rm(join(app.userData, 'incomingFiles'), { recursive: true })
  const target = join(app.files, 'journal.zip')
  await app.answerDialog(target)
  const dialog = await openItem(page, 'Export to ZIP')
  await next(dialog).click()
  const today = new Date().toLocaleDateString('en-US', { dateStyle: 'medium' })
  await notices.expectShown(`journal.zip is not complete.`)
  expect(await notices.shown()).toMatch(new RegExp(`these entries: ${today}$`, 'm'))
  await expect(dialog).toBeHidden()
  expect(Object.keys(await contentsOf(target))).toHaveLength(2)
})

test('a range of more than a leap year is refused, and so is one without entries', async ({
  page,
}) => {
  const notices = await watchNotices(page)
  const dialog = await openItem(page, 'Export to ZIP')
  const exportRange = async (range: string) => {
    await dialog.getByLabel('Journal Entry Dates', { exact: true }).fill(range)
    await page.keyboard.press('Enter')
    await dialog.getByRole('heading').click()
    await next(dialog).click()
  }
  await exportRange('01/01/2024 - 01/01/2025')
  await notices.expectShown('maximum allowed duration of 365 days')
  await exportRange('01/01/2024 - 12/31/2024')
  await notices.expectShown('There are no journal entries found')
})
