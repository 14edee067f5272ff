/*
 * Works the entry editor as a writer would, by toolbar, keys, pastes, drops and dialogs, and
 * checks the text on screen and the rows that are stored. Where a test reads stored entries, the
 * editor has been closed first, so that the rows hold what was saved. The text lies in a frame of
 * its own: pastes and synthetic drags are built and dispatched inside it, while menus and dialogs
 * are found on the page. Within a test, text and attachments add up from step to step, so later
 * counts depend on earlier ones.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { expect, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { editEntry, type EntryEditor, photoFromParis, startEntry, writeEntry } from './entryEditor'
import { linkPausedDrive, storedRows } from './storedRows'

const menuItem = (page: Page, name: string) => page.getByRole('menuitem', { name, exact: true })

/**
 * The drag goes through the DevTools protocol, so the browser itself finds what lies at 600, 300,
 * and files are given as paths on the disk. The three events have to come in this order, as in a
 * real drag. The mask 1 allows copying; without words, the drag carries files alone.
 */
async function dropOnText(page: Page, files: string[], words = ''): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const items = words ? [{ mimeType: 'text/plain', data: words }] : []
  const data = { items, files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 600, y: 300, data })
  }
}

test('the toolbar, its dialogs and the context menu format the text', async ({ app, page }) => {
  const editor = await startEntry(app)
  const insert = async (what: string) => {
    await editor.button('Insert').click()
    await menuItem(page, `Insert ${what}`).click()
  }
  const enterAddress = async (address: string) => {
    await page.getByRole('textbox', { name: 'URL' }).fill(address)
    await page.keyboard.press('Enter')
  }

  await editor.button('Body').click()
  await menuItem(page, 'Header 2').click()
  await editor.type('Title')
  // The button is named after the current style, so the pattern takes both names. The way leads to
  // Blockquote and back to Header 2, and the stored title still has to be an h2.
  for (const style of ['Blockquote', 'Header 2']) {
    await editor.button(/^(Header 2|Blockquote)$/).click()
    await menuItem(page, style).click()
  }
  await editor.type('\n')
  await editor.button('Color').click()
  await editor.answer('Color', 'Red')
  await editor.type('red')
  await expect(editor.button('Color')).toHaveAttribute('aria-pressed', 'true')
  await editor.button('Color').click()
  await editor.answer('Color', 'Remove color')
  await editor.type('\n')

  await insert('Link')
  // This address is refused with a message, and the dialog stays open for the next one, which
  // lacks a scheme and gets https in front.
  await enterAddress('javascript:alert(1)')
  await expect(page.getByText('URL must begin with')).toBeVisible()
  await enterAddress('example.org')
  await expect(editor.text.locator('a')).toHaveAttribute('href', 'https://example.org')
  await expect(editor.text).toBeFocused()
  // One step back puts the caret into the link, so the same command now edits it: the field starts
  // with the old address, the typed one replaces it, and the words of the link stay as they were.
  await page.keyboard.press('ArrowLeft')
  await insert('Link')
  await expect(page.getByRole('textbox', { name: 'URL' })).toHaveValue('https://example.org')
  await page.keyboard.type('https://example.com/b\n')
  await expect(editor.text).toBeFocused()
  await editor.type(' and on')
  // This selects the word "on", so the link goes around it instead of bringing words of its own.
  // The full stop typed afterwards has to stay outside.
  await page.keyboard.press('ControlOrMeta+Shift+ArrowLeft')
  await insert('Link')
  await enterAddress('example.net')
  await expect(editor.text).toBeFocused()
  await editor.type('.')
  await editor.type('\n')

  await editor.type('``` ')
  // The block's button bears its language, or "pre" while it has none, so the second round looks
  // for the "js" that the first one set.
  for (const [old, language] of [
    ['pre', 'js'],
    ['js', 'python'],
  ]) {
    await page.frameLocator('#editor').getByRole('button', { name: old }).click()
    await expect(page.getByRole('textbox', { name: 'Language' })).toBeFocused()
    await page.keyboard.type(`${language}\n`)
    await expect(editor.text.locator(`code.language-${language}`)).toBeVisible()
  }

  await editor.text.locator('p').last().click({ button: 'right' })
  await menuItem(page, 'Add Table').click()
  const rows = page.getByRole('spinbutton', { name: 'Rows' })
  await expect(rows).toBeFocused()
  // Rows is left empty, and the table still gets three of them, as counted below.
  await rows.clear()
  await page.getByRole('spinbutton', { name: 'Columns' }).fill('2')
  await editor.answer('Insert table', 'Insert')
  await expect(editor.text.locator('th')).toHaveCount(2)
  await editor.text.locator('th').first().click()
  // The tools open under the pointer. Taken for one of them, the second click would change the table.
  await page.frameLocator('#editor').getByRole('button', { name: 'Table options' }).dblclick()
  await expect(editor.text.locator('tr')).toHaveCount(3)
  await expect(editor.text.locator('th')).toHaveCount(2)
  // The five are Title, red, the first link's text, "and" and "on"; the table and the code block
  // are still empty.
  await expect(editor.dialog).toContainText('Words 5')
  expect(await accessibilityFaults(page)).toEqual([])

  // They press "Done" everywhere. The table's tools do not lead them to the cell before.
  await editor.text.locator('th').first().click()
  await page.keyboard.type('cell')
  await editor.text.locator('th').last().click()
  // F6 leaves the text, so that Shift+Tab then walks through the buttons and Enter presses Done.
  for (const key of ['F6', 'Shift+Tab', 'Shift+Tab', 'Enter']) await page.keyboard.press(key)
  await editor.gone()

  const [{ text } = { text: '' }] = await storedRows(page, 'entriesV1')
  // The colour may be stored in either notation: e5, 48 and 4d are 229, 72 and 77.
  expect(text).toMatch(/<h2[^>]*>Title<\/h2>.*color: (#e5484d|rgb\(229, 72, 77\)).*>red<\/span>/s)
  expect(text).toContain(
    '<a href="https://example.com/b">https://example.org</a> and <a href="https://example.net">on</a>.',
  )
  expect(text).toMatch(/<table.*cell/s)
})

test('the menu tells of the line that was pressed', async ({ app, page }) => {
  const editor = await startEntry(app)
  // The caret ends in the second line, a plain paragraph, while the press falls on the heading.
  // The menu has to tick the heading's style.
  await editor.type('# Title\nWords')
  await editor.text.locator('h1').click({ button: 'right' })
  await menuItem(page, 'Paragraph Styles').click()
  await expect(page.getByRole('menuitemcheckbox', { name: 'Header 1' })).toBeChecked()
})

test('a press of another button beside the text leaves the caret in it', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('One')
  const paper = page.frameLocator('#editor').locator('#text2Wrapper')
  const beside = { x: 10, y: 400 }
  await paper.click({ button: 'right', position: beside })
  await expect(menuItem(page, 'Paste')).toBeVisible()
  await page.keyboard.press('Escape')
  // No click comes before the typing, so the words join up only if the text has kept its focus and
  // the caret is still behind "One".
  await editor.type(' right')
  await paper.click({ button: 'middle', position: beside })
  await editor.type(' middle')
  await expect(editor.text).toHaveText('One right middle')
})

test('a picture that is dropped or pasted is attached, and a link is not followed', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  const paper = page.frameLocator('#editor').locator('body')
  const isTaken = await paper.evaluate((body) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.setData('text/uri-list', 'https://example.org/page')
    // The event has to be cancelable: dispatchEvent returns false only when a handler has called
    // preventDefault on such an event.
    const drag = { bubbles: true, cancelable: true, dataTransfer }
    // The browser follows the address unless a page takes the drag.
    return !body.dispatchEvent(new DragEvent('dragover', drag))
  })
  expect(isTaken).toBe(true)

  // Arguments cross into the frame as plain values, so the bytes travel as an array of numbers and
  // become a File over there.
  const picture = [...(await readFile(await photoFromParis(app.files)))]
  const dataTransfer = await paper.evaluateHandle((_, bytes) => {
    // The drag brings a picture's address as markup and its bytes as a file, and a single tile has
    // to come of the two.
    const drag = new DataTransfer()
    drag.setData('text/html', '<img src="https://example.org/a.jpg">')
    drag.items.add(new File([new Uint8Array(bytes)], 'a.jpg', { type: 'image/jpeg' }))
    return drag
  }, picture)
  await paper.dispatchEvent('drop', { dataTransfer })
  await expect(editor.tiles).toHaveCount(1)

  await editor.text.evaluate((text, bytes) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([new Uint8Array(bytes)], 'image.png', { type: 'image/jpeg' }))
    const paste = { bubbles: true, cancelable: true, clipboardData }
    text.dispatchEvent(new ClipboardEvent('paste', paste))
    // A cell that was copied brings a picture of itself.
    clipboardData.setData('text/plain', 'cell')
    // The same picture now comes with text, so the word goes in and the picture is ignored. That
    // leaves two tiles, one dropped and one pasted.
    text.dispatchEvent(new ClipboardEvent('paste', paste))
  }, picture)
  await expect(editor.tiles).toHaveCount(2)
  await expect(editor.text).toHaveText('cell')

  await editor.text.evaluate(async (text, bytes) => {
    const paste = (html: string, files: File[]) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', html)
      for (const file of files) clipboardData.items.add(file)
      const event = { bubbles: true, cancelable: true, clipboardData }
      text.dispatchEvent(new ClipboardEvent('paste', event))
    }
    // Only the page from which a picture was copied can read such an address.
    const copied = new File([new Uint8Array(bytes)], 'image.png', { type: 'image/jpeg' })
    paste('<img src="blob:https://chat.example.org/1">', [copied])
    const noise = crypto.getRandomValues(new Uint8Array(6000))
    const embedded = btoa(String.fromCharCode(...noise))
    const drawn = async (side: number) => {
      const canvas = new OffscreenCanvas(side, side)
      canvas.getContext('2d')
      const blob = await canvas.convertToBlob()
      return btoa(String.fromCharCode(...new Uint8Array(await blob.arrayBuffer())))
    }
    // The tiles go from two to five. The copied file above makes one, so two of these three
    // embedded pictures are attached and one is left out. None of them may stay in the text as an
    // image.
    const pictures = [embedded, await drawn(200), await drawn(16)]
    const tags = pictures.map((content) => `<img src="data:image/png;base64,${content}">`)
    paste(`<b>, then</b> ${tags.join('')} a mail`, [])
  }, picture)
  await expect(editor.tiles).toHaveCount(5)
  await expect(editor.text).toHaveText('cell, then a mail')
  await expect(editor.text.locator('img')).toHaveCount(0)

  // A word processor's pictures lie in its own folder, and their bytes at most in its own format.
  const pasteDocument = (rtf: string) =>
    editor.text.evaluate((text, rtf) => {
      // Both file addresses point to the sender's disk and are of no use here, so the bytes can
      // come from the RTF alone.
      const clipboardData = new DataTransfer()
      const vml = '<!--[if gte vml 1]><v:imagedata src="file:///C:/a.png"/><![endif]-->'
      const html = `<p>, one${vml}<![if !vml]><img src="file:///C:/b.png"><![endif]></p>`
      clipboardData.setData('text/html', html)
      clipboardData.setData('text/rtf', rtf)
      text.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }))
    }, rtf)
  // The digits are broken into lines of 128, so whatever reads the picture has to skip line
  // breaks.
  const hex = Buffer.from(picture)
    .toString('hex')
    .replace(/.{128}/g, '$&\r\n')
  // The JPEG's group holds groups of its own, one with the digits 0a, which are not part of the
  // picture. Beside the JPEG, the metafile raises no alert; alone, in the next paste, it does,
  // though the words still go in.
  await pasteDocument(
    `{\\rtf1 {\\pict{\\*\\picprop}\\jpegblip\\bliptag-12{\\*\\blipuid 0a}${hex}}{\\pict\\wmetafile8 00}}`,
  )
  await expect(editor.tiles).toHaveCount(6)
  await expect(editor.dialog.getByRole('alert')).toHaveCount(0)
  await pasteDocument('{\\rtf1 {\\pict\\wmetafile8 00}}')
  await expect(editor.dialog.getByRole('alert')).toContainText('problem uploading your media')
  await expect(editor.text).toHaveText('cell, then a mail, one, one')
  await expect(editor.text.locator('img')).toHaveCount(0)

  // The save key, or a press on Done, follows before the picture has been stored.
  const pastePicture = ({ text }: EntryEditor) =>
    text.evaluate((text, bytes) => {
      const clipboardData = new DataTransfer()
      const copied = new File([new Uint8Array(bytes)], 'image.png', { type: 'image/jpeg' })
      clipboardData.items.add(copied)
      text.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }))
      // This waits for the next frame, not for the picture to be stored, so the save follows
      // closely on the paste.
      return new Promise(requestAnimationFrame)
    }, picture)
  await pastePicture(editor)
  await page.keyboard.press('ControlOrMeta+s')
  await editor.gone()
  const next = await startEntry(app)
  await pastePicture(next)
  // With force, the click skips the checks that could hold it back until the button is ready.
  await next.button('Done').click({ force: true })
  await next.gone()
  // Six tiles from the steps above, one picture before the save key and one in the second entry
  // make eight.
  expect(await storedRows(page, 'mediaFilesV1')).toHaveLength(8)
})

test('a picture in the text that is cut and pasted stays there, and is no file besides', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  const inText = editor.text.locator('img[src^="data:"]')
  await editor.text.evaluate((text) => {
    const clipboardData = new DataTransfer()
    const picture = `<img src="data:image/png;base64,${'A'.repeat(6000)}">`
    // The markup carries data-own-slice, and its picture stays in the text, whereas embedded
    // pictures pasted without that attribute in the test before became attachments.
    clipboardData.setData('text/html', `<p data-own-slice="html">Lake ${picture}</p>`)
    text.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }))
  })
  await expect(inText).toHaveCount(1)
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.press('ControlOrMeta+x')
  // The picture has to be gone in between, or the one found after pasting could be one that was
  // not cut.
  await expect(inText).toHaveCount(0)
  await page.keyboard.press('ControlOrMeta+v')
  await expect(inText).toHaveCount(1)
  await editor.done()
  expect(await storedRows(page, 'mediaFilesV1')).toEqual([])
})

test('markup that nests some thousand levels is pasted at once', async ({ app }) => {
  const editor = await startEntry(app)
  await editor.text.evaluate((text) => {
    const clipboardData = new DataTransfer()
    // Two unclosed tags per repeat make 2000 nested levels, and the thousand letters have to
    // survive them.
    clipboardData.setData('text/html', '<details><summary>a'.repeat(1000))
    text.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }))
  })
  await expect(editor.text.getByText('a', { exact: true })).toHaveCount(1000)
})

test('words that are dropped below the text join its last line', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('One')
  await dropOnText(page, [], ' and two')
  await expect(editor.text).toHaveText('One and two')

  // The double click selects the word and leaves the pointer on it, so the next press takes hold
  // of the selection.
  await editor.text.getByText('One').dblclick({ position: { x: 5, y: 10 } })
  await page.mouse.down()
  // One move may do no more than start the drag; the further ones tell the text where the pointer
  // is before the release.
  for (const y of [300, 301, 302]) await page.mouse.move(600, y)
  await page.mouse.up()
  await expect(editor.text).toHaveText(/^ ?and two ?One$/)
})

test('files are dropped, refused by type and count, and removed', async ({ app, page }) => {
  const editor = await startEntry(app)
  const photo = await photoFromParis(app.files)
  const notes = join(app.files, 'notes.txt')
  await writeFile(notes, 'no picture')

  await dropOnText(page, [photo, notes])
  await expect(editor.dialog.getByRole('alert')).toContainText('Only these media file types')
  // Two tiles after this drop mean that the mixed one before it attached nothing, not even its
  // photo.
  await dropOnText(page, [photo, photo])
  await expect(editor.tiles).toHaveCount(2)
  await editor.button('No').click()

  // Nineteen more on top of the two present would make 21, one above the limit. None of them is
  // taken, as removing one tile then leaves one.
  await app.answerDialog(...Array<string>(19).fill(photo))
  await editor.addMedia('Select from File')
  await expect(editor.dialog.getByRole('alert')).toContainText('up to 20')
  await editor.tiles.first().click()
  await expect(editor.tiles).toHaveCount(1)
  await editor.type('One is enough')
  // Closing the alert has to give the caret back, so that the typing goes on behind "enough".
  await editor.dialog.getByRole('alert').getByRole('button').click()
  await editor.type(' today')
  await editor.done()

  const [entry] = await storedRows(page, 'entriesV1')
  expect(entry?.yearToken).not.toBe(2021)
  expect(entry?.text).toContain('One is enough today')
  expect(await storedRows(page, 'mediaFilesV1')).toHaveLength(1)
})

test('a template fills the empty entry, and "View All" leads to the others', async ({
  app,
  page,
}) => {
  let editor = await startEntry(app)
  const openChooser = () =>
    page.frameLocator('#editor').getByRole('button', { name: 'Template' }).click()
  await openChooser()
  await editor.answer('Pick a Template', 'View All')
  await editor.gone()
  await expect(page).toHaveURL(/\/coach\/templates$/)

  // The template is written straight into the database. The promise settles once the transaction
  // is complete and the connection closed, and the reload then lets the app find the record.
  await page.evaluate(() => {
    const template = { name: 'Gratitude', content: '## Thanks for', contentType: 'markdown' }
    const request = indexedDB.open('misc')
    return new Promise((resolve) => {
      request.onsuccess = () => {
        const transaction = request.result.transaction('templates', 'readwrite')
        transaction.objectStore('templates').add(template)
        transaction.oncomplete = () => resolve(request.result.close())
      }
    })
  })
  await page.reload()
  editor = await startEntry(app)
  await openChooser()
  await editor.answer('Pick a Template', 'Gratitude')
  await expect(editor.text.locator('h2')).toHaveText('Thanks for')
  await editor.done()
  const [entry] = await storedRows(page, 'entriesV1')
  expect(entry?.text).toMatch(/<h2[^>]*>Thanks for<\/h2>/)
})

test.describe('in a journal of the second generation', () => {
  const journal = 'sync-test'
  test.use({
    appOptions: { settings: { selectedLinkedAccountId: journal }, env: { TZ: 'Asia/Tokyo' } },
  })

  test('an entry is written, changed and deleted', async ({ app, page }) => {
    await linkPausedDrive(page, journal)
    await writeEntry(app, 'On the drive', {
      tags: ['Work'],
      media: [await photoFromParis(app.files)],
    })
    expect(await storedRows(page, 'mediaFilesV2')).toMatchObject([{ jId: 1, uploaded: 0 }])
    await expect(page.getByRole('button', { name: /^Synchronization is Paused/ })).toBeVisible()

    let editor = await editEntry(app, 'On the drive')
    await expect(editor.button('Tags: Work')).toBeVisible()
    // 07:45 in Tokyo, nine hours ahead of UTC, is 22:45Z on the day before, as the stored date has
    // to show.
    await editor.setDate('2023-03-05', '07:45')
    await editor.setPlace('Harbour', '-33.86 151.2')
    // Pressing the entry's single tile takes the picture out, and after saving, its row has to be
    // gone as well.
    await editor.tiles.click()
    await editor.done()
    expect(await storedRows(page, 'mediaFilesV2')).toEqual([])
    expect(await storedRows(page, 'entriesV2')).toMatchObject([
      {
        linkedAccountId: journal,
        text: '<p dir="auto">On the drive</p>',
        dateOfJournal: '2023-03-04T22:45:00.000Z',
        timezone: 'Asia/Tokyo',
        address: 'Harbour',
        lat: -33.86,
        lng: 151.2,
        synced: 0,
      },
    ])

    editor = await editEntry(app, 'On the drive')
    await editor.button('Delete').click()
    await editor.answer('Delete forever?', 'Delete Forever')
    await editor.gone()
    expect(await storedRows(page, 'entriesV2')).toEqual([])
  })
})

test('the day and the time of an entry are chosen in a calendar and on a clock', async ({
  app,
  page,
}) => {
  const { dialog } = await startEntry(app)
  const date = dialog.getByTitle('Change Date & Time')
  await date.click()
  // Filling in a date first turns the calendar to February 2024, so the 29th can be found whatever
  // day the test runs on.
  await page.getByLabel('Date', { exact: true }).fill('2024-02-03')
  await page.getByRole('button', { name: 'Calendar', exact: true }).click()
  await page.getByRole('button', { name: 'Thursday, February 29, 2024' }).click()
  await page.getByRole('button', { name: 'Select Time', exact: true }).click()
  // The clock takes the hour first and then the minutes, so the two presses cannot change places.
  for (const part of ['10', '45'])
    await page.locator('.v-time-picker-clock__item', { hasText: part }).click()
  await expect(date).toContainText(/Thursday, February 29, 2024 *10:45/)
})
