/*
 * Works the entry editor almost wholly by key presses and checks where they end up: in the text,
 * in a menu or dialog, or in the stored rows. A test opens the editor through startEntry,
 * editEntry or the EntryEditor object, sends keys through the page's keyboard, and then reads the
 * focus, the text or storedRows. Waits are left out on purpose in many places, because the keys
 * have to arrive rightly while something is still opening, closing or saving. Where a test does
 * wait for the focus, the next keys depend on it. Adding or moving such a wait therefore changes
 * what a test proves.
 */
import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from '@playwright/test'
import { expect, test } from '../harness'
import { enterThrice, walkTo } from '../harness/keys'
import { editEntry, EntryEditor, photoFromParis, startEntry, writeEntry } from './entryEditor'
import { holdEntries, storedRows } from './storedRows'

// With the app's environment in UTC, a time entered for Kyiv differs from the machine's own: 18:30
// at +03:00 is 15:30 UTC, so the stored date shows whether the chosen zone was used.
test.use({ appOptions: { env: { TZ: 'UTC' } } })

/**
 * Runs inside the page, so it may use nothing from outside its own body. It touches only the
 * window it is evaluated in: the editor's frame and the page around it have to be slowed down
 * separately.
 */
function drawSlowly(): void {
  const { requestAnimationFrame } = window
  // Waits for a real frame first and then another 300 ms. The callback gets the time at which it
  // really runs, not that of the frame, which is 300 ms old by then.
  window.requestAnimationFrame = (draw) =>
    requestAnimationFrame(() => setTimeout(() => draw(performance.now()), 300))
}

test('an entry with every detail is written, changed and deleted by keyboard', async ({
  app,
  page,
}) => {
  // Triples the time limit, since this one test goes through the whole life of an entry.
  test.slow()
  // Can be made before an editor is open, because locators look for their elements only when they
  // are used. The same object serves all three openings below.
  const editor = new EntryEditor(app)
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (label: string) => page.getByLabel(label, { exact: true })
  const type = (text: string) => page.keyboard.type(text)
  // Each key is awaited before the next one is sent, unlike the presses that other tests send
  // together with Promise.all.
  async function press(...keys: string[]) {
    for (const key of keys) await page.keyboard.press(key)
  }
  const group = (name: string) => page.getByRole('group', { name })
  /** Opens a menu from its button, and waits until the keys go there. */
  async function openMenu(opener: Locator, first: Locator, key?: string) {
    await walkTo(opener, key)
    await press('Enter')
    // What takes the focus differs by menu: a field for tags, place and date, the whole group for
    // sentiment and activity. Keys sent before that could still go to the opener.
    await expect(first).toBeFocused()
  }

  // On the way lies the search field, which opens the search page.
  await walkTo(page.getByRole('link', { name: 'Timeline' }))
  await press('Enter')
  await walkTo(button('New Entry'))
  await press('Enter')
  await editor.ready()
  await expect(editor.text).toHaveAccessibleName('Editor')
  await type('Written without a mouse')

  await openMenu(button('Tags'), field('Add a tag'))
  await type('travel')
  await press('Enter', 'Escape')
  // The focus is on the group as a whole at first, so the first Enter meets no choice. The four
  // Tabs then lead to the one that is found as 0.75 in the stored row.
  await openMenu(button('Sentiment'), group('Sentiment'))
  // Pressed once too often, Enter chooses nothing.
  await press('Enter', 'Tab', 'Tab', 'Tab', 'Tab', 'Enter')
  await expect(editor.text).toBeFocused()
  await openMenu(button('Activity'), group('Activity'))
  await press('Shift+Tab', 'Enter')
  await expect(editor.text).toBeFocused()
  await openMenu(button('Location'), field('Address'))
  await type('Harbour')
  await press('Tab')
  await type('48.8584, 2.2945')
  // From the coordinates, two Tabs come round to the address again with one stop in between, so
  // Tab stays within the open menu.
  await press('Tab', 'Tab')
  await expect(field('Address')).toBeFocused()
  await press('Enter')
  await expect(editor.text).toBeFocused()

  const shownDate = page.getByTitle('Change Date & Time')
  // Kept as the text shown before any change, since a refused date must leave it as it is.
  const today = await shownDate.innerText()
  await openMenu(shownDate, field('Date'), 'Shift+Tab')
  // The digits are month, day and year. The first try stops after two digits of the year and so
  // falls short of the year 1000; the second is 30 February, which no year has.
  for (const [refused, reason] of [
    ['030421', /must be 01\/01\/1000/],
    ['02302021', /invalid date/],
  ] as const) {
    await type(refused)
    // Leaving the date field comes before the check, so the reason has to show while the user is
    // already in the next field.
    await walkTo(field('Time'))
    await expect(page.getByText(reason)).toBeVisible()
    await expect(shownDate).toHaveText(today, { useInnerText: true })
    // Nothing empties the field between the rounds. Reaching a field by Tab selects what it holds,
    // so the next digits replace the refused ones.
    await walkTo(field('Date'))
  }
  // The time is typed while the refused 30 February still stands in the date field, and has to
  // last until the valid date follows: 0630PM and 07042021 together make 18:30 on 4 July 2021.
  await walkTo(field('Time'))
  await type('0630PM')
  await walkTo(field('Date'))
  await type('07042021')
  await walkTo(field('Time'))
  await walkTo(page.getByRole('combobox'))
  await type('Kyiv')
  await press('Enter')
  await walkTo(field('Date'))
  await press('Enter')
  await expect(editor.text).toBeFocused()
  await press('ControlOrMeta+s')
  await editor.gone()
  await expect(page.getByRole('banner')).toBeFocused()
  // The zone was chosen after date and time, and the clock still has to read 18:30. So the moment
  // moves with the zone, to 15:30 UTC, instead of the clock being converted.
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    {
      dateOfJournal: Date.parse('2021-07-04T18:30:00+03:00'),
      timezone: 'Europe/Kiev',
      address: 'Harbour',
      lat: 48.8584,
      lon: 2.2945,
      sentiment: 0.75,
      mood: 7,
    },
  ])

  await walkTo(page.getByRole('listbox'))
  await press('ArrowDown')
  await expect(button('Editor')).toBeVisible()
  await walkTo(button('Editor'))
  await press('Enter')
  await editor.ready()
  await type(', twice')
  await walkTo(button('Done'))
  await press('Enter')
  await editor.gone()
  await press('Enter')
  await walkTo(button('Editor'))
  await press('Enter')
  await editor.ready()
  await walkTo(button('Delete'))
  await press('Enter')
  await walkTo(button('Delete Forever'))
  await press('Enter')
  await editor.gone()
  // Asked repeatedly, as the editor being gone does not yet prove that the row is.
  await expect.poll(() => storedRows(page, 'entriesV1')).toEqual([])
  // Or on the page, if the reader had it when the entry went.
  await expect(page.locator('main .entryList:focus, main:focus')).toHaveCount(1)
})

test('where pictures come slowly, keys still go to what opens and back to the text', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('See ')
  // The name is looked up in the frame when this runs. Once drawSlowly has been there, it is the
  // slow version, so the promise resolves 300 ms after a frame and behind the callbacks that were
  // asked for earlier.
  const nextPicture = () => editor.text.evaluate(() => new Promise(requestAnimationFrame))

  // Evaluated on the text, this slows the window of the editor's frame; the page around it still
  // draws at full speed.
  await editor.text.evaluate(drawSlowly)
  await editor.button('Insert').click()
  await page.getByRole('menuitem', { name: 'Insert Link' }).click()
  await expect(page.getByRole('textbox', { name: 'URL' })).toBeFocused()
  // Gives a late callback in the frame its turn before anything is typed. If it took the focus
  // back to the text, the address would be written there instead of into the URL field.
  await nextPicture()
  await page.keyboard.type('example.org')
  await page.keyboard.press('Enter')
  // Typed without a wait for the dialog to close, and it still has to land in the text behind the
  // new link.
  await page.keyboard.type('!')
  await expect(editor.text).toHaveText('See https://example.org!')

  // Now the page itself is slowed down too, which is where the settings and the menu of tags are
  // shown.
  await page.evaluate(drawSlowly)
  // The second launch opens the settings over the editor. Closing them has to give the keys back
  // to the text, not to the page below it.
  await app.launchAgain('--jump-settings')
  const settings = page.getByRole('dialog', { name: 'Settings' })
  await settings.getByRole('button', { name: 'Close' }).click()
  await page.keyboard.type('!')
  await expect(editor.text).toHaveText('See https://example.org!!')
  await editor.addTag('travel')
  await editor.type('!')
  await expect(editor.text).toHaveText('See https://example.org!!!')
})

test('what is typed as soon as a field was opened arrives whole', async ({ app, page }) => {
  const editor = await startEntry(app)
  const { keyboard } = page
  await editor.type('See ')
  await editor.button('Tags').press('Enter')
  // No wait for the field comes between opening the menu and typing, so a lost first letter would
  // show in the tag's name. The line break is sent as Enter and ends the tag.
  await keyboard.type('morning\n')
  await keyboard.press('Escape')
  await expect(editor.button('Tags: morning')).toBeVisible()
  const date = page.getByTitle('Change Date & Time')
  await date.press('Enter')
  await keyboard.type('07042021\n')
  await expect(date).toContainText('July 4, 2021')
  await date.press('Enter')
  await page.getByRole('combobox', { name: 'time zone' }).click()
  await keyboard.type('Kyiv\n')
  await expect(date).toContainText('GMT+3')
  await keyboard.press('Enter')
  await expect(editor.text).toBeFocused()

  await editor.button('Insert').press('Enter')
  await expect(page.getByRole('menuitem', { name: 'Insert Link' })).toBeFocused()
  // The line break presses the focused menu item, and the address follows before the dialog is
  // known to be open.
  await keyboard.type('\nexample.org')
  // Pressed to be sure that it was taken.
  await Promise.all(['Enter', 'Enter', 'Enter'].map((key) => keyboard.press(key)))
  // These keys belong to the text. Of the three Enters before them, one takes the address and the
  // others must not begin a line: the only new paragraph comes from the line break between "!" and
  // "?".
  await keyboard.type('!\n?')
  await expect(editor.text.locator('p')).toHaveText(['See https://example.org!', '?'])
  await expect(page.getByRole('dialog', { name: 'Insert link' })).toHaveCount(0)
})

/**
 * Resolves when a recorder started after this call hands over its first piece of sound. It runs in
 * the page and wraps the start method there, so it has to be in place before the recording begins.
 */
function firstSound(): Promise<void> {
  const { start } = MediaRecorder.prototype
  return new Promise((resolve) => {
    MediaRecorder.prototype.start = function (slice) {
      this.addEventListener('dataavailable', () => resolve(), { once: true })
      start.call(this, slice)
    }
  })
}

test('neither a second Enter nor a held one ends the recording that it has begun', async ({
  launch,
}) => {
  const app = await launch({ fakeMedia: true })
  const { keyboard } = app.page
  const button = (name: string | RegExp) => app.page.getByRole('button', { name })
  const editor = await startEntry(app)
  await editor.addMedia('Record Audio Note')
  // The second Enter comes at three moments: straight after the first was released, once sound has
  // arrived, and as the repeat of a key that was never let go.
  for (const second of ['at once', 'with the first sound', 'held']) {
    await expect(button('Start audio recording')).toBeEnabled()
    // Not awaited here, because the promise resolves only after the recording has started, which
    // the Enter below does. Waiting at this point would never end.
    const sound = app.page.evaluate(firstSound)
    await button('Start audio recording').focus()
    await keyboard.down('Enter')
    if (second === 'held') await expect(button(/^Done 0:/)).toBeFocused()
    else await keyboard.up('Enter')
    if (second === 'with the first sound') await sound
    // If the key is still down from before, the browser gets this as a repeated keydown; otherwise
    // it is a press of its own. Either way it meets the button that would end the recording.
    await keyboard.down('Enter')
    await keyboard.up('Enter')
    // Matches from 0:02 up to 0:19 but not 0:00 or 0:01. The clock has to go on well past the
    // second Enter, which shows that the recording was not ended by it.
    await expect(button(/^Done 0:(0[2-9]|1)/)).toBeFocused()
    await keyboard.press('Enter')
    // Goes back to the start button, so that the next round begins in the same state.
    await button('Retake').click()
  }
})

test('an address typed too early leaves the words alone that are to become a link', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  const { keyboard } = page
  await editor.type('See this')
  await keyboard.press('ControlOrMeta+a')
  await walkTo(editor.button('Insert'))
  await keyboard.press('Enter')
  await expect(page.getByRole('menuitem', { name: 'Insert Link' })).toBeFocused()
  await keyboard.press('Enter')
  // Sent without a wait for the dialog. The words are still selected in the text, so letters that
  // went there would replace them.
  await keyboard.type('example')
  const address = page.getByRole('textbox', { name: 'URL' })
  await expect(address).toBeFocused()
  // Replaces whatever part of the early letters has reached the field, since how many arrive is
  // left open. What counts is the link's name below: it is still "See this".
  await address.fill('example.org')
  await keyboard.press('Enter')
  await expect(editor.text.getByRole('link', { name: 'See this' })).toBeVisible()
})

test('keys go to what lies on top, and then back to where the user was', async ({ app, page }) => {
  const editor = await startEntry(app)
  const { keyboard } = page
  // Sixty line breaks push "Top" out of view while the caret is at the end. The scroll position is
  // checked against that further down.
  await editor.type(`Top${'\n'.repeat(60)}End`)

  // A menu that was opened by mouse, with the focus in the text.
  await editor.button('Insert').click()
  await keyboard.press('ArrowDown')
  await expect(page.getByRole('menuitem', { name: 'Insert Image' })).toBeFocused()
  await keyboard.press('Escape')
  await editor.type('!')
  await expect(page.getByRole('menu')).toHaveCount(0)

  // On a busy machine the next key comes in the same breath.
  await editor.button('Insert').evaluate(async (opener: HTMLElement) => {
    // The observer has to watch before the click, or it could miss the menu being added. The
    // Escape is sent from inside the page, as a key sent from the test would need a round trip and
    // come too late to be the very next thing.
    const opened = new Promise((resolve) =>
      new MutationObserver(resolve).observe(document.body, { childList: true, subtree: true }),
    )
    opener.click()
    await opened
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  })
  await expect(page.getByRole('menu')).toHaveCount(0)
  await editor.type('!')

  // Tab closes a menu too, and leads nowhere behind the editor.
  await walkTo(editor.button('Insert'))
  await keyboard.press('Enter')
  await expect(page.getByRole('menuitem', { name: 'Insert Link' })).toBeFocused()
  await keyboard.press('Tab')
  await expect(editor.text).toBeFocused()
  // It closes after the focus has gone, and a click before that is taken for its closing.
  await expect(page.getByRole('menu')).toHaveCount(0)

  await editor.button('Insert').click()
  await page.getByRole('menuitem', { name: 'Insert Table' }).click()
  const rows = page.getByLabel('Rows', { exact: true })
  await expect(rows).toBeFocused()
  await keyboard.type('12')
  await expect(rows).toHaveValue('12')

  // The question on closing the window, over that dialog.
  await page.close({ runBeforeUnload: true })
  // Answering the question must neither close the table dialog below it nor lose the place in it:
  // the focus returns to the field for the rows.
  await editor.answer('Unsaved Changes', 'Cancel')
  await expect(rows).toBeFocused()
  await keyboard.press('Escape')
  await expect(editor.text).toBeFocused()

  const top = editor.text.getByText('Top')
  // Brings the first line into view while the caret stays on the last one. When the focus comes
  // back after the question, it must not scroll down to the caret.
  await top.scrollIntoViewIfNeeded()
  await keyboard.press('Escape')
  await editor.answer('Unsaved Changes', 'Cancel')
  await expect(editor.text).toBeFocused()
  await expect(top).toBeInViewport()
  await editor.type('?')
  // The two exclamation marks come from the menus closed above. The question mark directly behind
  // them shows that the caret never left the end of the text.
  await expect(editor.text).toHaveText(/End!!\?$/)
})

test('the keys that press "Done" throw nothing away where an Escape has asked', async ({ app }) => {
  const editor = await startEntry(app)
  await editor.type('Dear diary')
  await app.page.keyboard.press('Escape')
  const question = app.page.getByRole('dialog', { name: 'Unsaved Changes' })
  // Waits until the question has the focus; before that, the keys below could still go to the
  // editor.
  await expect(question.locator(':focus')).toHaveCount(1)
  for (const key of ['F6', 'Shift+Tab', 'Shift+Tab', 'Enter']) await app.page.keyboard.press(key)
  await expect(question).toBeHidden()
  await editor.type('I rode')
  await expect(editor.text).toHaveText('Dear diaryI rode')
})

test('the keys that follow a save wait for it, and begin the next entry', async ({ app, page }) => {
  await writeEntry(app, 'Zero')
  const editor = await startEntry(app)
  await editor.type('One')
  // Holds back the writing of entries until storeEntries is called in the page, so that all the
  // keys below come while the first save is unfinished.
  await page.evaluate(holdEntries)
  // Saves, goes two stops on to the button for a new entry and presses it. Words spread into the
  // list below become single letters, so that each one is a press like the others.
  const next = ['Control+s', 'Tab', 'Tab', 'Enter']
  for (const key of [...next, ...'Two words', ...next, ...'Three', 'Control+s'])
    await page.keyboard.press(key)
  // Passed as a string because the function exists only in the page. From here on the waiting
  // saves and keys have to take effect in the order in which they were pressed.
  await page.evaluate('storeEntries()')
  const texts = async () => (await storedRows(page, 'entriesV1')).map(({ text }) => text)
  await expect
    .poll(texts)
    .toEqual(['Zero', 'One', 'Two words', 'Three'].map((text) => expect.stringContaining(text)))
  await expect(editor.text).toBeHidden()
})

test('whoever writes on after the key that saves stays in the entry', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('We swam and')
  const texts = async () => (await storedRows(page, 'entriesV1')).map(({ text }) => text)
  // Each round saves and then writes on at once, by a blank, a capital or a move of the caret
  // followed by a full stop. After all three the text reads "We swam and rode home. Wet."
  for (const [first, words] of [
    ['Space', 'rode home. '],
    ['Shift+W', 'et'],
    ['End', '.'],
  ]) {
    await page.keyboard.press('Control+s')
    await page.keyboard.press(first!, { delay: 100 })
    await page.keyboard.type(words!, { delay: 100 })
  }
  await expect(editor.text).toHaveText('We swam and rode home. Wet.')
  // The last save came before the final full stop was typed, so the row lacks it. There is one row
  // after three saves, as they all wrote to the same entry.
  expect(await texts()).toEqual(['<p dir="auto">We swam and rode home. Wet</p>'])
  await page.keyboard.press('Control+s')
  await editor.gone()
  expect(await texts()).toEqual(['<p dir="auto">We swam and rode home. Wet.</p>'])
})

test('a second Enter on "Save" neither keeps the entry open nor begins a line in it', async ({
  app,
  page,
}) => {
  const pressTwice = async (name: string) => {
    const button = page.getByRole('button', { name, exact: true })
    // On the way out of the text, F6 would close a question that has just opened.
    await expect(button).toBeVisible()
    await walkTo(button)
    // Both presses are sent without waiting for the first to take effect, so the second arrives
    // while the question is closing.
    await Promise.all(['Enter', 'Enter'].map((key) => page.keyboard.press(key)))
  }
  const editor = await startEntry(app)
  await editor.type('We swam')
  await page.keyboard.press('Escape')
  await pressTwice('Save')
  await editor.gone()

  await editEntry(app, 'We swam')
  await editor.type(' home')
  // Asks the window to close as a user would and does not wait for that to happen, so the question
  // can still be answered.
  await page.close({ runBeforeUnload: true })
  expect(await app.exitsAfter(pressTwice('Save & Exit'))).toBe(0)
  // Read after a new start, so it is what reached the disk. A second Enter that got into the text
  // would show as another paragraph.
  expect(await storedRows(await app.start(), 'entriesV1')).toMatchObject([
    { text: '<p dir="auto">We swam home</p>' },
  ])
})

test('what is typed right after an Escape is written, however fast the keys come', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('On')
  // Sends the keys without waiting in between, so they may arrive before a menu has opened or
  // closed.
  const hurry = (...keys: string[]) => Promise.all(keys.map((key) => page.keyboard.press(key)))
  for (const name of ['Media', 'Tags', 'Sentiment', 'Location', 'Color', 'Insert']) {
    await editor.button(name).focus()
    await hurry('Enter', 'Escape', 'e', 'n')
    // The one overlay that may remain is the editor's own. The name is passed along so that a
    // failure tells which menu stayed open.
    await expect(page.locator('.v-overlay--active'), name).toHaveCount(1)
    await editor.type('.')
  }
  // With no menu open, the first Escape asks about the unsaved changes and the second takes the
  // question away. This is the seventh "en." after those of the six menus.
  await hurry('Escape', 'Escape', 'e', 'n')
  await editor.type('.')
  await expect(editor.text).toHaveText(`On${'en.'.repeat(7)}`)
})

test('a menu that is opened again while it closes takes the keys', async ({ app, page }) => {
  await startEntry(app)
  const date = page.getByTitle('Change Date & Time')
  await date.press('Enter')
  await expect(page.getByLabel('Date', { exact: true })).toBeFocused()
  await page.keyboard.press('Escape')
  // Pressed without waiting for the menu to be gone, which is just what EntryEditor.fill avoids.
  // The digits follow without a wait for the field, too.
  await date.press('Enter')
  await page.keyboard.type('07042021')
  await expect(date).toContainText('July 4, 2021')
})

test('a menu that was opened by a key marks the line that Enter takes', async ({ app, page }) => {
  await startEntry(app)
  const opener = page.getByRole('button', { name: 'Insert' })
  const line = page.getByRole('menuitem', { name: 'Insert Link' })
  await walkTo(opener)
  await page.keyboard.press('Enter')
  await expect(line).toHaveCSS('outline-style', 'solid')
  await page.keyboard.press('Escape')
  await opener.click()
  await expect(line).toBeFocused()
  // Opened by mouse, the same line has the focus but shows no outline; only the way it was opened
  // differs.
  await expect(line).toHaveCSS('outline-style', 'none')
})

test('the keys that added a photo add the next one, and remove none', async ({ app, page }) => {
  const editor = await startEntry(app)
  const photo = await photoFromParis(app.files)
  const source = page.getByRole('button', { name: 'Select from File' })
  await editor.type('Paris')
  for (const count of [1, 2, 3]) {
    // Each round picks a file of its own name, so that it adds a picture and does not offer the
    // same path again.
    const copy = join(app.files, `${count}.jpg`)
    await copyFile(photo, copy)
    // The answer has to be ready before the keys, as the last Enter opens the file dialog.
    await app.answerDialog(copy)
    for (const key of ['F6', 'Tab', 'Enter']) await page.keyboard.press(key)
    await expect(source).toBeVisible()
    for (const key of ['Tab', 'Enter']) await page.keyboard.press(key)
    await expect(editor.tiles).toHaveCount(count)
    // The next round sends the same keys from the same place. With photos attached they must still
    // reach the media button and not one that removes a photo.
    await expect(editor.text).toBeFocused()
  }
  // Forward, they come after all the tools, and before the first one.
  await page.keyboard.press('F6')
  for (const name of ['Location', 'Remove Photo 1', 'Remove Photo 3', 'Close']) {
    await walkTo(editor.button(name))
  }
})

test('a press on an attached photo leaves the keys to the text', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.attach(await photoFromParis(app.files))
  await editor.type('One')
  await editor.dialog.getByRole('list', { name: 'Media' }).locator('img').click()
  await page.keyboard.type(' and two')
  await expect(editor.text).toHaveText('One and two')
})

test('Tab ends a tag, and what is typed on another one begins the next', async ({ app, page }) => {
  await writeEntry(app, 'Monday', { tags: ['seaside'] })
  const editor = await startEntry(app)
  const { keyboard } = page
  const field = page.getByLabel('Add a tag')
  await editor.button('Tags').click()
  await expect(field).toBeFocused()
  for (const title of ['lake', 'new york']) {
    await keyboard.type(title)
    await keyboard.press('Tab')
  }
  // Words typed on this button have to begin a new tag in the field, and "lake" has to stay, as
  // the list at the end shows.
  await walkTo(page.getByRole('button', { name: 'Remove lake' }))
  await keyboard.type('old town\n')
  // Tab still leads to the suggestions.
  await keyboard.type('sea')
  await keyboard.press('Tab')
  await expect(page.locator('.suggestion')).toBeFocused()
  // Typed while the suggestion "seaside" has the focus: the started "sea" becomes a tag as it
  // stands, and these words become the next one.
  await keyboard.type('my hill\n')
  await expect(editor.button('Tags: lake, new york, old town, sea, my hill')).toBeVisible()
})

test('an arrow leads to a suggested tag, which is added in place of its first letters', async ({
  app,
  page,
}) => {
  await writeEntry(app, 'Monday', { tags: ['seaside', 'seal'] })
  const editor = await startEntry(app)
  const { keyboard } = page
  const field = page.getByLabel('Add a tag')
  const suggestions = page.locator('.suggestion')
  await editor.button('Tags').click()
  await expect(field).toBeFocused()
  await keyboard.type('sea')
  await keyboard.press('ArrowDown')
  await keyboard.press('ArrowDown')
  await expect(suggestions.nth(1)).toBeFocused()
  await keyboard.press('ArrowUp')
  await expect(suggestions.first()).toBeFocused()
  // Read from the page, as the order of the two suggestions is left open. The button is then
  // looked up by its exact name, so a leftover tag "sea" would not go unnoticed.
  const [first] = await suggestions.allInnerTexts()
  await keyboard.press('Enter')
  await expect(field).toBeFocused()
  await expect(editor.button(`Tags: ${first}`)).toBeVisible()

  await keyboard.type('sea')
  await keyboard.press('ArrowDown')
  // Escape on a suggestion neither takes it nor keeps the letters: the button still names the
  // first tag alone.
  await keyboard.press('Escape')
  await expect(editor.button(`Tags: ${first}`)).toBeVisible()
})

test('the next tag can be typed after one was removed', async ({ app, page }) => {
  const editor = await startEntry(app)
  const { keyboard } = page
  const field = page.getByLabel('Add a tag')
  await editor.button('Tags').click()
  await expect(field).toBeFocused()
  await keyboard.type('sea\nlake\n')
  await walkTo(page.getByRole('button', { name: 'Remove sea' }))
  await keyboard.press('Enter')
  await expect(field).toBeFocused()
  await keyboard.type('hill\n')
  await expect(editor.button('Tags: lake, hill')).toBeVisible()
})

test("the next tag can be typed after the journal's only other one", async ({ app, page }) => {
  await writeEntry(app, 'Monday', { tags: ['sea'] })
  const editor = await startEntry(app)
  await editor.button('Tags').click()
  await expect(page.getByLabel('Add a tag')).toBeFocused()
  // Given one string, this also requires that there is just one suggestion. Once "sea" is taken
  // none is left, and the focus still has to be in the field for "lake".
  await expect(page.locator('.suggestion')).toHaveText('sea')
  await page.keyboard.type('sea\nlake\n')
  await expect(editor.button('Tags: sea, lake')).toBeVisible()
})

test('a word that an input method takes back leaves the menu open', async ({ app, page }) => {
  const editor = await startEntry(app)
  // The keyboard of Playwright cannot compose text, so this speaks to Chromium directly.
  const inputMethod = await page.context().newCDPSession(page)
  const compose = (text: string, end: number) =>
    inputMethod.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end })
  await editor.button('Tags').click()
  await expect(page.getByLabel('Add a tag')).toBeFocused()
  await compose('うみ', 2)
  // On macOS, the keys that an input method takes keep their names.
  const escape = { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 229 }
  // The name says Escape, but key code 229 marks a key that the input method handles. A menu that
  // went by the name alone would close here.
  await inputMethod.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...escape })
  await compose('', 0)
  await page.keyboard.type('sea\n')
  await expect(editor.button('Tags: sea')).toBeVisible()
})

test('an accented letter replaces all that is selected, a list too', async ({ app, page }) => {
  const editor = await startEntry(app)
  const inputMethod = await page.context().newCDPSession(page)
  // The dash and the blank at the start of a line turn it into a list, so the selection below runs
  // across a paragraph and a list item.
  await editor.type('Hello\n- world')
  await expect(editor.text.getByRole('listitem')).toHaveText('world')
  await page.keyboard.press('ControlOrMeta+a')
  const accent = { text: '´', selectionStart: 1, selectionEnd: 1 }
  // Begins a composition over the selection, as a dead key does. The finished letter then takes
  // the place of the accent, and nothing of the old text may be left around "été".
  await inputMethod.send('Input.imeSetComposition', accent)
  await page.keyboard.insertText('é')
  await page.keyboard.type('té')
  await expect(editor.text).toHaveText('été')
})

test('the next words are written after the place was removed', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.button('Location').click()
  await expect(page.getByLabel('Address', { exact: true })).toBeFocused()
  await page.keyboard.type('Harbour')
  await walkTo(page.getByRole('button', { name: 'Remove location' }))
  await page.keyboard.press('Enter')
  await page.keyboard.type('At home.')
  await expect(editor.text).toHaveText('At home.')
  await expect(editor.button('Location')).toHaveText('Location')
})

test('undoing in the editor never leads to a field behind it', async ({ app, page }) => {
  const { keyboard } = page
  // Gives the search field behind the editor something to undo, while the address field has
  // nothing of its own. An undo that reached back there could take the focus along.
  await page.getByRole('textbox', { name: 'Search' }).pressSequentially('sea')
  const editor = await startEntry(app)
  const address = page.getByLabel('Address', { exact: true })
  await editor.button('Location').click()
  await expect(address).toBeFocused()
  await keyboard.press('Tab')
  await keyboard.press('Shift+Tab')
  await expect(address).toBeFocused()
  await keyboard.press('ControlOrMeta+z')
  await keyboard.type('Harbour\n')
  await expect(editor.button('Location: Harbour')).toBeVisible()
  await expect(editor.text).toBeFocused()
})

test('a new entry has no empty line from an Enter too many on its button', async ({
  app,
  page,
}) => {
  await page.getByRole('button', { name: 'New Entry' }).first().focus()
  // The first press opens the editor, and the other two may arrive while it is loading. Neither
  // may end up as a line break in the text.
  for (let press = 0; press < 3; press++) await page.keyboard.press('Enter')
  await page.keyboard.type('First')
  const editor = await new EntryEditor(app).ready()
  await expect(editor.text).toHaveText('First')
  await expect(editor.text.locator('p')).toHaveCount(1)
})

test('the text has the keys after a first letter that came at once', async ({ app, page }) => {
  // The first time, the editor's frame takes longer than the hands rest.
  await writeEntry(app, 'Monday')
  await page.getByRole('button', { name: 'New Entry' }).first().focus()
  // The letter is sent together with the Enter that opens the editor, so it may come before there
  // is a text to take it. It still has to be the first one written.
  await Promise.all(['Enter', 'I'].map((key) => page.keyboard.press(key)))
  const editor = await new EntryEditor(app).ready()
  // The kit looks for the focus a picture later.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  await editor.type(' wrote')
  await expect(editor.text).toHaveText('I wrote')
})

test('Enter on a button never goes on to do what another one does', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('Kept')
  const undo = editor.button('Undo')
  await walkTo(undo, 'Shift+Tab')
  await enterThrice(undo)
  await enterThrice(undo, () => expect(editor.text).toHaveText(''))
  await expect(undo).toBeFocused()
  await walkTo(editor.button('Redo'))
  await enterThrice(editor.button('Redo'))
  await expect(editor.text).toHaveText('Kept')

  const photo = await photoFromParis(app.files)
  const copies = ['b.jpg', 'c.jpg', 'd.jpg', 'e.jpg'].map((name) => join(app.files, name))
  for (const copy of copies) await copyFile(photo, copy)
  await editor.attach(photo, ...copies)
  await walkTo(editor.tiles.last(), 'Shift+Tab')
  // Three presses of Enter in a row take away one photo of the five, not one each.
  await enterThrice(editor.tiles.first())
  await expect(editor.tiles).toHaveCount(4)
  await walkTo(editor.tiles.last())
  await enterThrice(editor.tiles.first(), () => expect(editor.tiles).toHaveCount(3))
  await expect(editor.dialog.getByRole('list', { name: 'Media' })).toBeFocused()
  await walkTo(editor.tiles.first(), 'Shift+Tab')
  // The first press goes from three photos to two; the next two must leave that number alone.
  for (let press = 0; press < 3; press++) {
    await page.keyboard.press('Space')
    await expect(editor.tiles).toHaveCount(2)
  }
  await page.keyboard.type('.')

  // Typing goes on directly from where each removal left the focus, and the words still have to
  // reach the text, even after the last photo has gone.
  for (const left of [1, 0]) {
    await walkTo(editor.tiles.first(), 'Shift+Tab')
    await page.keyboard.press('Enter')
    await expect(editor.tiles).toHaveCount(left)
    await page.keyboard.type(` ${left} left`)
  }
  await expect(editor.text).toHaveText('Kept. 1 left 0 left')
})

test('words typed on a tool that keeps the focus are written, and press nothing', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  const { keyboard } = page
  await editor.type('One')
  await walkTo(editor.button('Undo'))
  // Whoever is not sure that it was taken presses it again.
  for (const key of ['Enter', 'Space', 'Space']) await keyboard.press(key)
  await expect(editor.text).toHaveText('')
  await walkTo(editor.button('Redo'))
  for (const key of ['Space', 'Enter', 'Space']) await keyboard.press(key)
  await expect(editor.text).toHaveText('One')
  await keyboard.type(', and two')
  await expect(editor.text).toHaveText('One, and two')
  await walkTo(editor.button('Indent'))
  await keyboard.press('Enter')
  await keyboard.type(', or three')
  await expect(editor.text).toHaveText('One, and two, or three')
  await walkTo(editor.button('Undo'))
  await keyboard.press('Enter')
  await keyboard.type('Four of four')
  // How much a single undo takes back is left open here, so only the end of the text is compared.
  await expect(editor.text).toHaveText(/Four of four$/)
  await walkTo(editor.button('Media'))
  await editor.button('Undo').click()
  await keyboard.type('Five')
  await expect(editor.text).toHaveText(/Five$/)
  for (const name of ['Sentiment', 'Activity']) {
    await editor.button(name).click()
    const choices = page.getByRole('group', { name })
    await expect(choices).toBeFocused()
    // The words begin with a blank, which would press a focused button. Here it has to be written
    // and the choices have to close, with nothing of the words lost.
    await keyboard.type(` ${name} of five`)
    await expect(editor.text).toHaveText(new RegExp(` ${name} of five$`))
    await expect(choices).toHaveCount(0)
  }
})

test('the arrows lead to a sentiment', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.button('Sentiment').click()
  await expect(page.getByRole('group', { name: 'Sentiment' })).toBeFocused()
  // Down goes from the group into its choices; two steps right and one left then make a single
  // step right, to "Satisfied".
  for (const key of ['Down', 'Right', 'Right', 'Left']) await page.keyboard.press(`Arrow${key}`)
  await expect(page.getByRole('button', { name: 'Satisfied', exact: true })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(editor.button('Sentiment: Satisfied')).toBeVisible()
  await expect(editor.text).toBeFocused()
})

test('words typed on any button around the text are written, and their blanks press nothing', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await page.keyboard.press('F6')
  await page.keyboard.press('Tab')
  const template = page.frameLocator('#editor').getByRole('button', { name: 'Template' })
  await expect(template).toBeFocused()
  let text = 'from the template'
  await page.keyboard.type(text)
  for (const name of ['Media', 'Tags', 'Sentiment', 'Activity', 'Location', 'Done', 'Close']) {
    await editor.button(name).focus()
    // The first letter has to move the focus to the text. If it stayed on the button, one of the
    // blanks that follow would press it, which on "Done" or "Close" would end the editing.
    await page.keyboard.type(`, on ${name} too`)
    text += `, on ${name} too`
    await expect(editor.text).toHaveText(text)
    await expect(editor.text).toBeFocused()
  }
  for (const title of ['Paragraph Style', 'Change Date & Time']) {
    await editor.dialog.getByTitle(title).focus()
    await page.keyboard.type('. And on')
    text += '. And on'
    await expect(editor.text).toHaveText(text)
  }
})

test('words typed over a menu of commands are written, replace nothing and choose nothing', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  let text = 'Kept'
  await editor.type(text)
  for (const menu of [editor.dialog.getByTitle('Paragraph Style'), editor.button('Insert')]) {
    // With everything selected, words put in place of the selection would wipe out the text. They
    // have to be added behind it instead.
    await page.keyboard.press('Control+a')
    await menu.click()
    await expect(page.getByRole('menuitem').first()).toBeFocused()
    await page.keyboard.type(', here too')
    text += ', here too'
    await expect(editor.text.locator('p')).toHaveText(text)
    await expect(page.getByRole('menu')).toHaveCount(0)
    await expect(editor.text).toBeFocused()
  }
})

test('the text has the keys again after a click past an open menu', async ({ app, page }) => {
  const editor = await startEntry(app)
  const frame = await page.locator('#editor').boundingBox()
  if (!frame) throw new Error('The editor is not shown')
  const names = ['Tags', 'Location', 'Sentiment', 'Activity']
  // Goes through the menus twice: in the first four rounds it waits until the menu has closed, in
  // the last four it types right after the click.
  for (const [index, name] of [...names, ...names].entries()) {
    await editor.button(name).click()
    await expect(page.locator('.v-menu.v-overlay--active :focus')).toBeVisible()
    const isSlow = index < names.length
    // Index 4 is the second round for the tags, so this tag is typed while that menu is open and
    // must not be lost by the click past it.
    if (index === names.length) await page.keyboard.type('travel\n')
    await page.mouse.click(frame.x + frame.width / 2, frame.y + 40)
    if (isSlow) await expect(page.locator('.v-menu')).toHaveCount(0)
    await page.keyboard.type(`${name}.`)
  }
  await expect(editor.text).toHaveText('Tags.Location.Sentiment.Activity.'.repeat(2))
  await expect(editor.button('Tags: travel')).toBeVisible()
})

test('a click on the next tool works while the menu of the last one is open', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  const field = page.locator('.v-menu.v-overlay--active input:focus')
  // Neither word is ended with Enter. The click on the next tool alone has to close the menu and
  // keep what was typed in it.
  for (const [name, words] of Object.entries({ Tags: 'travel', Location: 'Vienna' })) {
    await editor.button(name).click()
    await expect(field).toBeVisible()
    await page.keyboard.type(words)
  }
  await editor.button('Bold').click()
  await page.keyboard.type('Written on')
  await expect(editor.text.locator('strong')).toHaveText('Written on')
  await expect(editor.button('Tags: travel')).toBeVisible()
  await expect(editor.button('Location: Vienna')).toBeVisible()
})

test('a menu takes the click of someone who knows it before it has quite shown', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  const style = page.getByTitle('Paragraph style')
  const heading = page.locator('.v-menu.v-overlay--active').getByText('Header 1')
  await style.click()
  // It waits until the menu stands still.
  await heading.click()
  await editor.type('First')
  await page.keyboard.press('Enter')

  await style.click()
  // Takes the place of the line as it is at that moment, even if the menu is still moving. Unlike
  // a click on the locator, the mouse click below does not wait for it to stand still.
  const { x, y, width, height } = (await heading.boundingBox())!
  await page.mouse.click(x + width / 2, y + height / 2)
  await editor.type('12 eggs')
  await expect(editor.text.locator('h1')).toHaveText(['First', '12 eggs'])
})

test('each menu has its own keys where tasks wait while they come', async ({ app, page }) => {
  const editor = await startEntry(app)
  const { keyboard } = page
  const date = page.getByTitle('Change Date & Time')
  await editor.type('One')
  // Makes every timer set in the page from now on take at least 250 ms: one of 0 becomes 250, one
  // of 400 stays. Work left over from a closed menu then comes while the next one is already open.
  await page.evaluate(() => {
    const { setTimeout } = window
    window.setTimeout = ((run: () => void, ms = 0) =>
      setTimeout(run, Math.max(ms, 250))) as typeof setTimeout
  })
  // Each round closes one menu, writes a word and opens the tags at once. A late task of the first
  // menu must not take the keys that are meant for the tag.
  for (const [opener, word, tag] of [
    [date, ' two', 'sea'],
    [editor.button('Media'), ' three', 'lake'],
  ] as const) {
    await opener.press('Enter')
    await keyboard.press('Escape')
    await keyboard.type(word)
    for (const key of ['F6', 'Tab', 'Tab', 'Enter']) await keyboard.press(key)
    await expect(page.getByLabel('Add a tag')).toBeFocused()
    await keyboard.type(`${tag}\n`)
    await keyboard.press('Escape')
  }
  await keyboard.type('.')
  await expect(editor.text).toHaveText('One two three.')
  await expect(editor.button('Tags: sea, lake')).toBeVisible()
  for (const choice of ['Very Satisfied', 'Satisfied', 'Neutral']) {
    // Found by the start of its name, as the button also names the current choice after the first
    // round.
    await page.getByRole('button', { name: /^Sentiment/ }).press('Enter')
    await expect(page.getByRole('group', { name: 'Sentiment' })).toBeFocused()
    await page.getByRole('button', { name: choice, exact: true }).press('Enter')
  }
  await expect(editor.button('Sentiment: Neutral')).toBeVisible()
  await expect(page.locator('.v-overlay--active')).toHaveCount(1)

  await date.press('Enter')
  const zone = page.getByRole('combobox', { name: 'time zone' })
  await zone.click()
  await expect(page.getByRole('listbox')).toBeVisible()
  // Closes only the list of zones. The menu around it stays open, and the focus goes back to the
  // field that the list belongs to.
  await keyboard.press('Escape')
  await expect(page.getByRole('listbox')).toBeHidden()
  await expect(zone).toBeFocused()
})
