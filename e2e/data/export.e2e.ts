/*
 * Runs the exports to Word, PDF and ZIP, from the Data tab and from the viewer, and checks what
 * comes out. A typical test seeds entries, lays down the answer to the save dialog, opens the
 * export with openItem and presses Next, then reads the written file from disk or the notices that
 * appeared. The answer has to be given before the step that asks for a path, and watchNotices has
 * to start before the step whose notice matters, since it sees only later changes. The PDF has no
 * file to read, so those tests replace window.print instead.
 */
import { existsSync } from 'node:fs'
import { readdir, rm, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { contentsOf } from '@host/files/testing/zips'
import { readMemberText, withZipMembers } from '@host/files/zipArchive'
import { sampleRecording } from '@host/media/testing/samples'
import type { Locator, Page } from '@playwright/test'
import { expect, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { walkTo } from '../harness/keys'
import { ENDLESS_DRAWING } from '../product/hostileEntry'
import { seedEntries } from '../views/seed'
import { paintLandscape } from '../views/seed/landscapes'
import { chooseAction, item } from '../views/viewsPage'
import { openItem, watchNotices } from './dataTab'

const FAILED = "There's an error."
const DONE = 'The task was completed successfully.'

const next = (dialog: Locator) => dialog.getByRole('button', { name: 'Next' })

/**
 * Gives the raw XML of the document's body, the text of each run and the sorted extensions of its
 * pictures. The texts stay XML-escaped, so a "<" that was typed comes back as "&lt;".
 */
function readDocx(path: string) {
  return withZipMembers(path, async (members) => {
    const body = await readMemberText(members.find(({ name }) => name === 'word/document.xml')!)
    // The space or ">" after "w:t" keeps out longer tag names such as "w:tbl". The replacement
    // then drops the tag itself: '<w:t xml:space="preserve">Day 1' becomes "Day 1".
    const texts = [...body.matchAll(/<w:t[ >][^<]*/g)].map(([run]) => run.replace(/.*>/, ''))
    const pictures = members.filter(({ folder }) => folder === 'word/media')
    return { body, texts, pictures: pictures.map(({ extension }) => extension).sort() }
  })
}

test('a Word file holds the chosen entries, however they are written', async ({ app, page }) => {
  const now = Date.now()
  const icon = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><circle r="9"/></svg>'
  // The first text ends in a comment that is never closed and carries a script, and the address
  // looks like markup. The last entry has one picture at a local address, one endless and one
  // embedded.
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
      text: `[Kept](https://example.org) ![](http://localhost:1/a)![](${ENDLESS_DRAWING})
        ![](data:image/svg+xml;base64,${btoa(icon)})`,
      tags: ['b'],
    },
  ])
  const target = join(app.files, 'journal.docx')
  await app.answerDialog(target)
  const dialog = await openItem(page, 'Export to DOCX')
  // Choosing both tags leaves out the entry without one, so "Untagged" must be absent below.
  for (const name of ['a', 'b']) await dialog.getByRole('checkbox', { name }).click()
  expect(await accessibilityFaults(page)).toEqual([])
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })

  const { body, texts, pictures } = await readDocx(target)
  // The date lines change with the day of the run, so they are dropped before the comparison.
  const withoutDates = texts.filter((text) => !/^\w+ \d+, \d{4} at/.test(text)).join('')
  // The address appears as literal text with its tags escaped, and nothing of the script is left.
  expect(withoutDates).toBe(' Neutral · &lt;b&gt;Home&lt;/b&gt;aBare linkbKept ')
  expect(body.match(/<w:hyperlink /g)).toHaveLength(1)
  expect(body.match(/<w:sectPr/g)).toHaveLength(2)
  // The photo, the face, the icon, and the placeholder for the pictures that are out of reach or without end.
  expect(pictures).toEqual(['.jpg', '.png', '.png', '.png'])
})

/** A camera's: large, and lying on its side, which it says far behind the first bytes. */
async function photographUpright(path: string): Promise<string> {
  const { default: sharp } = await import('sharp')
  const scene = { width: 4000, height: 3000, channels: 3, background: 'teal' } as const
  // Orientation 6 asks the reader for a quarter turn, so the 4000 by 3000 pixels are meant to be
  // seen as 3000 by 4000.
  const photo = await sharp({ create: scene }).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  // A JPEG comment segment: its marker, then the length 0x1002, which counts its own two bytes and
  // the 0x1000 bytes of filling.
  const comment = Buffer.concat([Buffer.from([0xff, 0xfe, 0x10, 0x02]), Buffer.alloc(0x1000, 'a')])
  // The segment goes right behind the two bytes that open a JPEG. This pushes the orientation more
  // than 4096 bytes into the file, where reading only the beginning would miss it.
  await writeFile(path, Buffer.concat([photo.subarray(0, 2), comment, photo.subarray(2)]))
  return path
}

test('photos stand upright in a Word file, no larger than a page can print, and documents are named', async ({
  app,
  page,
}) => {
  const { default: sharp } = await import('sharp')
  const [png, pdf] = [join(app.files, 'upright.png'), join(app.files, 'bill.pdf')]
  const scene = { width: 300, height: 200, channels: 3, background: 'teal' } as const
  await sharp({ create: scene }).withMetadata({ orientation: 6 }).png().toFile(png)
  await writeFile(pdf, '%PDF-1.4')
  const media = [await photographUpright(join(app.files, 'upright.jpg')), png, pdf]
  await seedEntries(page, [{ date: Date.now(), text: '<p>Words</p>', media }])
  const target = join(app.files, 'journal.docx')
  await app.answerDialog(target)
  const dialog = await openItem(page, 'Export to DOCX')
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })

  const { body, texts } = await readDocx(target)
  const sides = [...body.matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g)]
  // Width as a percentage of height: 3000 by 4000 gives 75, and 200 by 300 gives 67. A picture
  // left on its side would give 133 or 150.
  const shapes = sides.map(([, width, height]) =>
    Math.round((100 * Number(width)) / Number(height)),
  )
  // Exactly two pictures have a size, because the PDF appears as a line of text instead.
  expect(shapes.sort()).toEqual([67, 75])
  expect(texts).toContain('PDF Files')
  // Looked up by extension in a fixed order, so that the sizes below can be compared by position.
  const pictures = await withZipMembers(target, (members) => {
    const found = ['.jpg', '.png'].map((kind) =>
      members.find(({ extension }) => extension === kind),
    )
    return Promise.all(found.map((member) => buffer(member!.bytes())))
  })
  const sizes = await Promise.all(pictures.map((picture) => sharp(picture).metadata()))
  // The metadata gives the stored pixels without applying an orientation, so these numbers show
  // that the pixels themselves were turned. The photo shrinks from 3000 by 4000 to 1410 by 1880
  // and keeps its shape; the small picture is turned but not scaled.
  expect(sizes).toMatchObject([
    { width: 1410, height: 1880 },
    { width: 200, height: 300 },
  ])
})

test('the viewer exports the one entry that it shows', async ({ app, page }) => {
  await seedEntries(page, [
    { date: Date.UTC(2020, 5, 15), text: '<p>Long ago</p>' },
    { date: Date.now(), text: '<p>Lately</p>' },
  ])
  const notices = await watchNotices(page)
  const target = join(app.files, 'entry.docx')
  await app.answerDialog(target)
  await item(page, 'Long ago').click()
  await chooseAction(page, 'Export to DOCX')
  // The path is answered in advance, so the appearance of the file is the first sign that the
  // export got this far.
  await expect.poll(() => existsSync(target), { timeout: 60_000 }).toBe(true)
  await expect(page.getByRole('dialog', { name: 'Export to DOCX' })).toBeHidden()
  await notices.expectShown(DONE)
  // Months count from zero in Date.UTC, so 5 is June. The exact list also proves that "Lately" was
  // left out.
  expect((await readDocx(target)).texts).toEqual([
    expect.stringContaining('June 15, 2020'),
    'Long ago',
  ])
})

test('a Word file that cannot be written is reported, and a cancelled one is not', async ({
  app,
  page,
}) => {
  const notices = await watchNotices(page)
  await seedEntries(page, [{ date: Date.now(), text: '<p>Words</p>' }])
  // Without a path, the answer is that of a user who cancels the save dialog.
  await app.answerDialog()
  const dialog = await openItem(page, 'Export to DOCX')
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
  for (const notice of [FAILED, DONE]) expect(await notices.shown()).not.toContain(notice)

  // A plain file stands where the path needs a folder, so nothing can be written beneath it.
  const notAFolder = join(app.files, 'taken')
  await writeFile(notAFolder, '')
  await app.answerDialog(join(notAFolder, 'journal.docx'))
  await next(await openItem(page, 'Export to DOCX')).click()
  await notices.expectShown(FAILED)
  // The locator is looked up anew at each use, so it finds the dialog opened a second time. After
  // a failure that dialog stays open and can be tried again.
  await expect(next(dialog)).toBeEnabled()
})

test('printing waits for pictures, colours only what is highlighted, and neither cuts nor hides anything', async ({
  app,
  page,
}) => {
  const diagram = '```text renderAs=mermaid\ngraph TD; Dawn-->Dusk\n```'
  const folded = '<details><summary>More</summary>\n\nHidden *words*\n\n</details>'
  // Together with nowrap and pre this makes lines that cannot break, and the boxes of 3000 pixels
  // are wider than a page, so content would be cut off unless the print styles step in.
  const words = 'many words '.repeat(50)
  const wide = [
    `<p style="white-space: nowrap;">${words}</p><div style="width: 3000px;">${words}</div>`,
    `<table style="width: 3000px;"><tr><td style="white-space: pre;">${words}</td></tr></table>`,
  ]
  // The thousand paragraphs of filler push the formula, the diagram and the folded part far down,
  // where anything drawn only when it comes near the view would be missing from the print.
  await seedEntries(page, [
    {
      date: Date.now() - 1000,
      text: `<p><span style="background-color: yellow;">One</span></p>${wide.join('')}`,
      media: [await paintLandscape(app.files, 'dawn')],
    },
    {
      date: Date.now(),
      type: 'markdown',
      text: `${'Filler\n\n'.repeat(1000)}$ x^2 $\n\n${diagram}\n\n${folded}`,
    },
  ])
  // Init scripts also run in frames that are added later, so this must be in place before the
  // export starts. The replacement measures the document at the very moment print is called, which
  // shows whether the export waited, and leaves the result on the parent window, where the test
  // can read it.
  await page.addInitScript(() => {
    window.print = () =>
      Object.assign(window.parent, {
        printed: {
          pageBreaks: document.querySelectorAll('.pageBreak').length,
          formulas: document.querySelectorAll('.katex').length,
          pictures: [...document.images].map((picture) => picture.naturalWidth > 0),
          diagram: document.querySelector('iframe')?.contentDocument?.body.innerText,
          isUnfolded: document.querySelector('details em')!.checkVisibility(),
          highlight: getComputedStyle(document.querySelector('[style^=background-color]')!)
            .printColorAdjust,
          behindPhoto: getComputedStyle(document.images[0]!).backgroundColor,
          cut: [...document.querySelectorAll('html, .tableWrapper')].filter(
            (box) => box.scrollWidth > box.clientWidth,
          ).length,
        },
      })
  })
  // Computed styles and widths follow the print rules only while this is set.
  await page.emulateMedia({ media: 'print' })
  const dialog = await openItem(page, 'Export to PDF')
  await next(dialog).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
  // Two entries need one break between them. A picture counts as loaded once it has a natural
  // width, "exact" keeps the highlight's background in print, and the photo's own background must
  // be transparent.
  expect(await page.evaluate(() => Reflect.get(window, 'printed'))).toEqual({
    pageBreaks: 1,
    formulas: 1,
    pictures: [true],
    diagram: expect.stringContaining('Dusk'),
    isUnfolded: true,
    highlight: 'exact',
    behindPhoto: 'rgba(0, 0, 0, 0)',
    cut: 0,
  })
})

/** Has the sync still to fetch a photo of the entry. */
function queuePhoto(page: Page, jId: string) {
  return page.evaluate(async (name) => {
    const opening = indexedDB.open('main')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const writing = opening.result.transaction('filesToDownloadV1', 'readwrite')
    writing.objectStore('filesToDownloadV1').add({ linkedAccountId: '', googleFId: 'a', name })
    // Waits for the transaction and not just the request, so that the row is committed before an
    // export looks for it.
    await new Promise((resolve) => (writing.oncomplete = resolve))
    opening.result.close()
  }, `${jId}-abcdefghijklmnop.jpg`)
}

test('every export says which entries lack photos or other files, and holds the rest', async ({
  app,
  page,
}) => {
  const [photo, sound] = [await paintLandscape(app.files, 'dawn'), join(app.files, 'note.mp3')]
  await writeFile(sound, sampleRecording('sine=duration=1', '-f', 'mp3'))
  // Four days at noon UTC, March 1 to 4, with both files, the photo, the recording and nothing.
  // The first stays whole as the control.
  const ids = await seedEntries(
    page,
    [[photo, sound], [photo], [sound], []].map((media, index) => ({
      date: Date.UTC(2024, 2, 1 + index, 12),
      text: `Day ${index + 1}`,
      media,
    })),
  )
  // One kind of loss for each of the other three: a file cut short, a file deleted, and a photo
  // that is still to be fetched.
  const [, damaged, deleted, awaited] = ids.map(String)
  const store = join(app.userData, 'incomingFiles/mediaFilesV1/default')
  const files = await readdir(store)
  // The names of stored files begin with the id of their entry, which is how a file is found here.
  const fileOf = (id?: string) =>
    join(
      store,
      files.find((name) => name.startsWith(id!))!,
    )
  await truncate(fileOf(damaged), 1000)
  await rm(fileOf(deleted))
  await queuePhoto(page, awaited!)

  // Keeps the PDF export from opening a real print dialog.
  await page.addInitScript(() => (window.print = () => {}))
  const notices = await watchNotices(page)
  // The notices pile up over the three exports, so the name in the text is what tells this
  // export's notice from the earlier ones.
  const exportAs = async (item: string, name: string) => {
    const dialog = await openItem(page, item)
    const dates = dialog.getByRole('textbox', { name: 'Journal Entry Dates' })
    await dates.fill('03/01/2024 - 03/04/2024')
    await next(dialog).click()
    const days = 'Mar 2, 2024 · Mar 3, 2024 · Mar 4, 2024'
    await notices.expectShown(
      `${name} is not complete. Photos or other files are missing from these entries: ${days}`,
    )
    await expect(dialog).toBeHidden()
  }
  await exportAs('Export to PDF', 'PDF')
  const [docx, zip] = [join(app.files, 'journal.docx'), join(app.files, 'journal.zip')]
  await app.answerDialog(docx)
  await exportAs('Export to DOCX', 'DOCX')
  await app.answerDialog(zip)
  await exportAs('Export to ZIP', 'journal.zip')
  // An incomplete export must not claim success as well.
  expect(await notices.shown()).not.toContain(DONE)
  const { texts, pictures } = await readDocx(docx)
  // Losing a file costs no entry: all four days are in the document.
  expect(texts.filter((text) => text.startsWith('Day'))).toHaveLength(4)
  expect(pictures).toContain('.jpg')
  // Four entries and the two intact files of March 1 make six.
  expect(Object.keys(await contentsOf(zip))).toHaveLength(6)
})

test('a range of more than a leap year is refused, and so is one without entries', async ({
  page,
}) => {
  const notices = await watchNotices(page)
  const dialog = await openItem(page, 'Export to ZIP')
  const exportRange = async (range: string) => {
    await dialog.getByRole('textbox', { name: 'Journal Entry Dates' }).fill(range)
    await next(dialog).click()
  }
  // 2024 is a leap year, so these dates lie 366 days apart. The range after it, up to December 31,
  // spans 365 and passes this check, only to fail because the journal is empty.
  await exportRange('01/01/2024 - 01/01/2025')
  await notices.expectShown('maximum allowed duration of 365 days')
  await exportRange('01/01/2024 - 12/31/2024')
  await notices.expectShown('There are no journal entries found')

  const dates = dialog.getByRole('textbox', { name: 'Journal Entry Dates' })
  // Half a range is judged when the field loses focus, and it blocks Next.
  await dates.fill('01/01/2024 - ')
  await dates.blur()
  await expect(dialog.getByText('Write the dates like this: 01/01/')).toBeVisible()
  await expect(next(dialog)).toBeDisabled()
  // First without a range, and then in place of one.
  for (const [first, last] of [
    ['10', '12'],
    ['14', '17'],
  ]) {
    await dialog.getByRole('button', { name: 'Calendar' }).click()
    for (const day of [first, last]) {
      // The word boundaries keep a day from matching inside a longer number, such as 10 in 2010.
      await page.getByRole('button', { name: new RegExp(`\\b${day}\\b`) }).click()
    }
    // Month and year are left open, since they depend on the day of the run.
    await expect(dates).toHaveValue(new RegExp(`^../${first}/.... - ../${last}/....$`))
    await expect(page.getByRole('grid')).toBeHidden()
  }
  await expect(next(dialog)).toBeEnabled()
})

test('Tab goes round in the calendar of the dates, and not to what lies behind the dialog', async ({
  page,
}) => {
  const dialog = await openItem(page, 'Export to ZIP')
  const opener = dialog.getByRole('button', { name: 'Calendar' })
  await opener.press('Enter')
  const month = page.getByRole('button', { name: /, Select month$/ })
  // The first round tests the grid of days. Enter on the month button then swaps in the list of
  // months for the second round. In both, Tab from the chooser must lead back to the controls of
  // the calendar.
  for (const chooser of ['.v-date-picker-month', '.v-date-picker-months']) {
    await walkTo(page.locator(`${chooser} button:focus`))
    await page.keyboard.press('Tab')
    await expect(page.locator('.v-date-picker-controls button:focus')).toBeVisible()
    await month.press('Enter')
  }
  // Escape must hand the focus back to the button that opened the calendar, or keyboard users
  // would lose their place.
  await page.keyboard.press('Escape')
  await expect(opener).toBeFocused()
})
