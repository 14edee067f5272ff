/*
 * Checks that words, tags and files survive when the editor is opened, closed, saved or
 * interrupted at an awkward moment. Many tests stretch a moment that is usually too short to hit:
 * they hold back a request, a timer, a database write or a picture, act meanwhile, let go, and
 * then compare the text in the editor or the rows in the database. A hold has to be in place
 * before the action that runs into it, and it has to be released before the test waits for what
 * depends on it. Keys are often sent to the page without a click first, so that they also show
 * where the focus is.
 */
import { existsSync } from 'node:fs'
import { readdir, rename } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { expect, test } from '../harness'
import { recordMessages } from '../host/messages'
import { seedEntries } from '../views/seed'
import {
  editEntry,
  EntryEditor,
  holdPictures,
  pastePicture,
  photoFromParis,
  startEntry,
  writeEntry,
} from './entryEditor'
import { holdEntries, storedRows } from './storedRows'

test('closing the editor asks first, but only when something would be lost', async ({
  app,
  page,
}) => {
  let editor = await startEntry(app)
  // Nothing has been entered, so Escape closes the editor without a question.
  await page.keyboard.press('Escape')
  await editor.gone()
  await expect(page.getByRole('banner')).toBeFocused()
  await (await startEntry(app)).done()

  await page.getByRole('navigation').getByText('Calendar').click()
  editor = await startEntry(app)
  // As code does that restores the focus: the caret must stay in the text.
  await page.locator('#editor').focus()
  await editor.type('Second')
  await page.keyboard.press('Escape')
  await editor.answer('Unsaved Changes', 'Cancel')
  await editor.type(' thoughts')
  await expect(editor.text).toHaveText('Second thoughts')
  // Leaving through the history has to ask just as Escape does.
  await page.evaluate(() => history.back())
  await editor.answer('Unsaved Changes', 'Yes')
  await editor.gone()
  // Going back has closed the editor alone: the view behind it is still the calendar.
  await expect(page).toHaveURL(/calendar/)
  // Three editors have been closed by now: an empty one by Escape, an empty one by Done, and one
  // whose words were given up. None of them may leave a row.
  expect(await storedRows(page, 'entriesV1')).toEqual([])

  editor = await startEntry(app)
  await editor.choose('Activity', 'Cycling')
  await editor.button('Close').click()
  await editor.answer('Unsaved Changes', 'Save')
  await editor.gone()
  // A choice without a word of text is enough to be asked about and to be stored.
  expect(await storedRows(page, 'entriesV1')).toMatchObject([{ mood: 5 }])

  // Without runBeforeUnload the page would be closed without its unload handlers being run.
  // Nothing is unsaved here, so the app has to exit with no question in between.
  await page.close({ runBeforeUnload: true })
  expect(await app.host.exited).toBe(0)
})

/** Keeps the editor, or only its code, from loading until the function that it answers is called. */
async function holdEditor(page: Page, path = '**/ziduruve3/word/*'): Promise<() => void> {
  // A Promise runs its function at once, so this placeholder is replaced by the real resolver
  // before the function goes on.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // All matching requests wait for the same promise. Once it is resolved, later ones pass without
  // delay, although the route is still in place.
  await page.route(path, (route) => released.then(() => route.continue()))
  return release
}

test('what is typed before the editor has loaded is kept', async ({ app, page }) => {
  const release = await holdEditor(page)
  const editor = new EntryEditor(app)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await expect(editor.dialog.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  // The break and the hyphen are meant to form a list once the editor takes over, as if they had
  // been typed into it.
  await page.keyboard.type('Early\n- words')
  // The click must not move the caret: the keys that follow belong right behind "words".
  await editor.dialog.click({ position: { x: 600, y: 400 } })
  await page.keyboard.type('\n\twith')
  await page.keyboard.press('Escape')
  await editor.answer('Unsaved Changes', 'Cancel')
  await editor.button('Location').click()
  await expect(page.getByLabel('Address')).toBeFocused()
  await page.keyboard.type('Bled\n')
  release()

  await editor.ready()
  // The focus was last in the address field. This click has to bring the caret back to the end of
  // the text, behind "with".
  await editor.dialog.click({ position: { x: 1150, y: 100 } })
  await editor.type(' later ones')
  await editor.done()
  // The early keys "Early", "- words" and a Tab before "with" become a paragraph, a list item and
  // a nested item, and " later ones", typed after loading, continues the nested one.
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    {
      text: '<p dir="auto">Early</p><ul><li>words<ul><li>with later ones</li></ul></li></ul>',
      address: 'Bled',
    },
  ])
})

// Both ways to save are pressed while the frame of the editor is still held back.
for (const [name, press] of [
  ['key', (editor: EntryEditor) => editor.page.keyboard.press('ControlOrMeta+s')],
  ['button', (editor: EntryEditor) => editor.button('Done').click()],
] as const) {
  test(`a line is saved by the ${name} that is pressed before the editor has loaded`, async ({
    app,
    page,
  }) => {
    const release = await holdEditor(page)
    const editor = new EntryEditor(app)
    await page.getByRole('button', { name: 'New Entry' }).first().click()
    await expect(editor.dialog.getByRole('textbox', { name: 'Editor' })).toBeFocused()
    await page.keyboard.type('Milk')
    // The press has to be remembered: nothing else is done after the release, and the editor must
    // save and close by itself.
    await press(editor)
    release()
    await editor.gone()
    expect(await storedRows(page, 'entriesV1')).toMatchObject([{ text: '<p dir="auto">Milk</p>' }])
  })
}

test('an entry is saved by the key that is pressed before the code of the first editor has loaded', async ({
  app,
  page,
}) => {
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Milk</p>' }])
  const release = await holdEditor(page, '**/EditorDialog*.js')
  // Code that a page has loaded is not requested again, so the hold takes effect only on a fresh
  // page.
  await page.reload()
  await page.getByRole('option').click()
  await page.getByRole('article').getByRole('button', { name: 'Editor' }).click()
  await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  await page.keyboard.type(' and tea')
  await page.keyboard.press('ControlOrMeta+s')
  release()
  // The row is awaited before the editor is expected to be gone, as the dialog might not even have
  // opened yet right after the release.
  await expect
    .poll(() => storedRows(page, 'entriesV1'))
    .toMatchObject([{ text: '<p dir="auto">Milk and tea</p>' }])
  await new EntryEditor(app).gone()
})

test('a second Enter on the button that opens an entry adds no line to it', async ({
  app,
  page,
}) => {
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Milk</p>' }])
  const release = await holdEditor(page)
  const editor = new EntryEditor(app)
  await page.getByRole('option').click()
  // On the slowest computer, too, the second press comes at once.
  await page.evaluate(() => {
    // With the clock of the page standing still, the time between two presses comes out as 0 ms
    // for code that measures it with performance.now().
    const now = performance.now()
    performance.now = () => now
  })
  await page.getByRole('article').getByRole('button', { name: 'Editor' }).press('Enter')
  await expect(editor.dialog.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  await page.keyboard.press('Enter')
  await page.keyboard.type(' and\ntea')
  release()
  await editor.ready()
  // Had the second Enter reached the text, " and" would stand in a paragraph of its own behind
  // "Milk".
  await expect(editor.text.locator('p')).toHaveText(['Milk and', 'tea'])
})

test('what is chosen and written before the editor has loaded is saved with it', async ({
  page,
}) => {
  // F6 leads from the text to the tools, where the first Tab reaches Media and the second one
  // Tags. Enter opens the menu, the letters and the next Enter add the tag, and Escape returns to
  // the text.
  const lake = ['F6', 'Tab', 'Tab', 'Enter', ...'lake', 'Enter', 'Escape']
  // One Tab further than the tags, where the arrow and Enter pick something from a menu.
  const content = ['F6', 'Tab', 'Tab', 'Tab', 'Enter', 'ArrowDown', 'Enter']
  const texts = async () => (await storedRows(page, 'entriesV1')).map(({ text }) => text)
  const saved: string[] = []
  // The first item of a row is the path to hold and the rest are its keys, with words spread into
  // single letters. The keys for the tools lie between "one" and " two", so a key that strayed
  // into the text would show there.
  for (const [path, ...keys] of [
    ['**/ziduruve3/word/*', ...'one', ...content, ...' two'],
    ['**/EditorDialog*.js', ...'one', ...lake, ...' two'],
  ] as const) {
    const release = await holdEditor(page, path)
    await page.reload()
    await page.getByRole('button', { name: 'New Entry' }).first().click()
    await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
    for (const key of [...keys, 'ControlOrMeta+s']) await page.keyboard.press(key)
    release()
    // The entries of earlier rounds stay in the database, so the expected list grows by one text a
    // round.
    saved.push('<p dir="auto">one two</p>')
    await expect.poll(texts).toEqual(saved)
    await page.unroute(path)
  }
  const rows = await storedRows(page, 'entriesV1')
  // Only the second round typed a tag. That its id is stored shows that the early choice was saved
  // along with the words.
  expect(rows.map(({ tagWordIds }) => tagWordIds.length)).toEqual([0, 1])
})

test('what is pasted before the editor has loaded keeps its form', async ({ app, page }) => {
  const release = await holdEditor(page)
  const editor = new EntryEditor(app)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  const field = editor.dialog.getByRole('textbox', { name: 'Editor' })
  await expect(field).toBeFocused()
  // The event is built inside the page, as a DataTransfer cannot be handed over from the test. A
  // paste event sent by a script inserts nothing by itself, so the content arrives only if the
  // page handles the event.
  const paste = (data: Record<string, string>) =>
    field.evaluate((target, data) => {
      const clipboardData = new DataTransfer()
      for (const [type, value] of Object.entries(data)) clipboardData.setData(type, value)
      const event = { clipboardData, bubbles: true, cancelable: true }
      target.dispatchEvent(new ClipboardEvent('paste', event))
    }, data)
  await page.keyboard.type('See ')
  await paste({ 'text/html': '<a href="https://example.com/">this</a>' })
  await page.keyboard.type(' and\n')
  // The Windows line end must count as one break, not two.
  await paste({ 'text/plain': '1. one\r\n2. two' })
  await page.keyboard.type(' more')
  release()

  await editor.ready()
  await editor.done()
  const link = '<a href="https://example.com/">this</a>'
  // The link keeps its address, while the pasted "1." and "2." stay plain words in paragraphs
  // instead of turning into a numbered list.
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    {
      text: `<p dir="auto">See ${link} and</p><p dir="auto">1. one</p><p dir="auto">2. two more</p>`,
    },
  ])
})

test('what is typed before there is an editor, or after a Tab, is kept', async ({ app, page }) => {
  const release = await holdEditor(page, '**/EditorDialog*.js')
  await page.reload()
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  // Typed without waiting for a field, so the first letters may come before there is anything that
  // looks like an editor.
  await page.keyboard.type('From the first key\non')
  release()

  const editor = await new EntryEditor(app).ready()
  await page.keyboard.press('Tab')
  await editor.type('after a Tab')
  // The texts of two paragraphs are joined without a gap, hence "keyon". toHaveText takes a run of
  // white space as one space, so the width of the Tab is not checked.
  await expect(editor.text).toHaveText('From the first keyon    after a Tab')
  await editor.done()
  await expect(page.getByRole('banner')).toBeFocused()
})

test('an entry that is begun while a chat still loads gets all words', async ({ app, page }) => {
  // The editor and the chat are held apart, so that the chat can appear while the entry is still
  // waiting for its code.
  const releaseEditor = await holdEditor(page, '**/EditorDialog*.js')
  const releaseChat = await holdEditor(page, '**/ZedazevChatPage*.js')
  await page.reload()
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await page.keyboard.type('One')
  releaseChat()
  await expect(page.getByPlaceholder('Ask me a question')).toBeVisible()
  // No click comes before these keys. They reach the entry only if the chat has not taken the
  // focus with its own question field.
  await page.keyboard.type(' two')
  releaseEditor()
  const editor = await new EntryEditor(app).ready()
  await expect(editor.text).toHaveText('One two')
})

/** As on a busy computer, where keys and clicks are taken before the next task of the page. */
async function holdTasks(page: Page): Promise<() => Promise<void>> {
  // The change lives in the window of the current page: it has to be made before the action whose
  // tasks are to wait, and a reload would undo it.
  await page.evaluate(() => {
    const start = window.setTimeout.bind(window)
    const held: (() => void)[] = []
    // Only a delay of exactly 0 is held back; timers with another delay, or with none given, start
    // as usual. The length that push returns takes the place of the timer's id.
    const startLate = (task: () => void, ms?: number) =>
      ms === 0 ? held.push(task) : start(task, ms)
    // The real setTimeout is put back first, and then the held tasks are started in the order in
    // which they came.
    const release = () => {
      Object.assign(window, { setTimeout: start })
      held.forEach((task) => start(task))
    }
    Object.assign(window, { setTimeout: startLate, releaseTasks: release })
  })
  // Called by its text, since the function exists in the page and not in the test.
  return () => page.evaluate('releaseTasks()')
}

test('neither Tab nor a closed menu takes the keys from an editor that is opening', async ({
  app,
  page,
}) => {
  const release = await holdTasks(page)
  const editor = new EntryEditor(app)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await expect(editor.button('Tags')).toBeVisible()
  await page.keyboard.type('One')
  // All three presses have to stay in the text. If one of them moved the focus to a tool, "two "
  // would be typed there.
  for (const keys of ['Tab', 'Tab', 'Shift+Tab']) await page.keyboard.press(keys)
  await page.keyboard.type('two ')
  await editor.button('Tags').click()
  await expect(page.getByLabel('Add a tag')).toBeFocused()
  await page.keyboard.press('Escape')
  // Escape has closed the menu, and these keys must find the text again although the held tasks
  // have not run yet.
  await page.keyboard.type('three')
  await release()

  await editor.ready()
  await expect(editor.text).toHaveText('One    two three')
})

test('an editor that is opening takes no keys from its menus', async ({ app, page }) => {
  const release = await holdTasks(page)
  const editor = new EntryEditor(app)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await editor.button('Tags').click()
  await expect(page.getByLabel('Add a tag')).toBeFocused()
  await release()
  await expect(editor.button('Done')).toBeEnabled()
  // The held tasks have just run. The letters become tags only if none of those tasks drew the
  // focus from the menu into the text.
  await page.keyboard.type('lake\nwalk\n')
  await expect(editor.button('Tags: lake, walk')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(editor.text).toBeFocused()
})

test('F6 and Tab lead to a tool before a stored text has loaded, and early words stand behind it', async ({
  app,
  page,
}) => {
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Stored</p>' }])
  await page.getByRole('option', { name: 'Stored' }).click()
  // Held after the entry is shown in the viewer, so that its text is still on the way when the
  // editor opens.
  const release = await holdEditor(page)
  await page.getByRole('article').getByRole('button', { name: 'Editor' }).click()
  const editor = new EntryEditor(app)
  await expect(editor.dialog.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  await page.keyboard.type(' and early')
  for (const key of ['F6', 'Tab']) await page.keyboard.press(key)
  await expect(editor.button('Media')).toBeFocused()
  release()

  await expect(editor.text).toHaveText('Stored and early')
  // Asked a second time, as the arrival of the text must not pull the focus away from the tool.
  await expect(editor.button('Media')).toBeFocused()
})

test('Tab leads to a tool also where the text has come since F6', async ({ app, page }) => {
  const release = await holdEditor(page)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  const editor = new EntryEditor(app)
  await expect(editor.dialog.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  await page.keyboard.type('Early')
  await page.keyboard.press('F6')
  release()
  await expect(editor.text).toBeFocused()
  // F6 was pressed in the early field, which has since given way to the text. It still has to
  // count, as a Tab in the text would otherwise indent.
  await page.keyboard.press('Tab')
  await expect(editor.button('Media')).toBeFocused()
  await expect(editor.text).toHaveText('Early')
})

test('F6 and Tab lead to a tool also when all keys come before the editor is shown', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  // The first editor is opened just to load its code. The next one then competes with the keys
  // alone and not with a download.
  await page.keyboard.press('Escape')
  await editor.gone()
  await page.getByRole('button', { name: 'New Entry' }).first().focus()
  const keys = ['Enter', ...'one', 'F6', 'Tab']
  // The presses are sent in order, but without waiting for one to be handled before the next, so
  // they arrive as closely as possible.
  await Promise.all(keys.map((key) => page.keyboard.press(key)))
  await expect(editor.button('Media')).toBeFocused()
  await expect(editor.text).toHaveText('one')
})

test('F6 and Tab lead to the tools also before the code of the first editor has loaded', async ({
  app,
  page,
}) => {
  const release = await holdEditor(page, '**/EditorDialog*.js')
  await page.reload()
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  // Starts from Media, where F6 and Tab have led: one more Tab reaches the tags. The menu stays
  // open after "lake", so "sea" can follow at once.
  const tag = ['Tab', 'Enter', ...'lake', 'Enter', ...'sea', 'Enter']
  // After the first F6 and Tab the focus is on a tool, yet " two" has to go on with the text.
  for (const key of [...'one', 'F6', 'Tab', ...' two', 'F6', 'Tab', ...tag])
    await page.keyboard.press(key)
  release()
  const editor = new EntryEditor(app)
  await expect(editor.button('Tags: lake, sea')).toBeVisible()
  await expect(editor.text).toHaveText('one two')
})

test('keys that delete and move reach a stored text before it has loaded', async ({
  app,
  page,
}) => {
  // The thumb with its skin tone consists of two code points but is one sign to the reader, so a
  // single Backspace has to remove it whole.
  const text = '<p>A letter</p><p>Dear dairy👍🏽</p><p></p><p>Seee you</p>'
  await seedEntries(page, [{ date: '2024-03-01', text }])
  await page.getByRole('option').click()
  const release = await holdEditor(page)
  await page.getByRole('article').getByRole('button', { name: 'Editor' }).click()
  await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  // From the end of "Seee you": Home, one step right and Delete leave "See you". ArrowUp goes to
  // the empty paragraph, Backspace removes it and lands behind the thumb, and the last Backspace
  // takes the thumb.
  const keys = ['Home', 'ArrowRight', 'Delete', 'ArrowUp', 'Backspace', 'End', 'Backspace']
  // Two steps left in "Dear dairy" lead behind "dai". Two Backspaces leave "d" before "ry", "i"
  // and "e" make "diery", and the final Backspace and "a" turn that into "diary".
  const corrections = ['ArrowLeft', 'ArrowLeft', 'Backspace', 'Backspace', 'i', 'e']
  for (const key of [...keys, ...corrections, 'Backspace', 'a']) await page.keyboard.press(key)
  release()
  const editor = await new EntryEditor(app).ready()
  await expect(editor.text.locator('p')).toHaveText(['A letter', 'Dear diary', 'See you'])
})

test('the next entry can be begun while the last one still fades out', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('One')
  // Not awaited here: the function has to be watching in the page before Done is clicked, so that
  // it can react in the first frame in which the old editor is no longer active.
  const beginNext = page.evaluate(async () => {
    const screen = document.querySelector('.v-overlay:has(#editor)')!
    while (screen.matches('.v-overlay--active')) await new Promise(requestAnimationFrame)
    const button = document.querySelector<HTMLElement>('header [title="New Entry"]')!
    // A click by a script does not move the focus as a press of the mouse does, so that is done
    // separately.
    button.focus()
    button.click()
  })
  await editor.button('Done').click()
  await beginNext
  await page.keyboard.type('Two')
  await editor.ready()
  await expect(editor.text).toHaveText('Two')
  await editor.done()
  await expect(page.getByRole('option')).toHaveText([/Two/, /One/])
})

test('a word that an input method has begun before the editor has loaded stays one', async ({
  app,
  page,
}) => {
  const release = await holdEditor(page)
  const inputMethod = await page.context().newCDPSession(page)
  // Sets the unfinished word of an input method; a further call replaces that word instead of
  // adding to it.
  const compose = (text: string) =>
    inputMethod.send('Input.imeSetComposition', { text, selectionStart: 2, selectionEnd: 2 })
  const editor = new EntryEditor(app)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  const field = editor.dialog.getByRole('textbox', { name: 'Editor' })
  await expect(field).toBeFocused()
  await compose('にほ')
  release()
  // Gives the page time to become idle after the release. If it were going to swap the field for
  // the loaded editor in the middle of the word, it could have done so by now.
  await editor.text.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)))
  await expect(field).toHaveValue('にほ')
  await compose('日本')
  // Finishes the word: the inserted text takes the place of the composition.
  await inputMethod.send('Input.insertText', { text: '日本' })

  await editor.ready()
  await editor.type('語')
  await expect(editor.text).toHaveText('日本語')
})

test('a letter whose dead key the browser has forgotten gets its accent, and its place', async ({
  app,
  page,
}) => {
  const release = await holdEditor(page)
  const keyboard = await page.context().newCDPSession(page)
  /** The page is told of the dead key alone, as it happens when the focus has just moved. */
  async function typeDejaVu(): Promise<void> {
    // A composition that holds just the accent is all that the page learns of the dead key; the
    // letter follows as an ordinary key.
    const deadKey = { text: '´', selectionStart: 1, selectionEnd: 1 }
    await page.keyboard.type('d')
    await keyboard.send('Input.imeSetComposition', deadKey)
    await page.keyboard.type('ej')
    await keyboard.send('Input.imeSetComposition', { ...deadKey, text: '`' })
    await page.keyboard.type('a vu ')
  }
  const editor = new EntryEditor(app)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  const field = editor.dialog.getByRole('textbox', { name: 'Editor' })
  await expect(field).toBeFocused()
  await typeDejaVu()
  await expect(field).toHaveValue('déjà vu ')
  release()
  await editor.ready()
  // The same keys once more, this time into the loaded text, where the accents have to be joined
  // to their letters as well.
  await typeDejaVu()
  await expect(editor.text).toHaveText('déjà vu déjà vu')
})

test('reloading opens the entry again, with what is typed meanwhile', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('Dear')
  await editor.button('Location').click()
  await page.getByLabel('Lat, Long').pressSequentially('48.85840 2.2945')
  const keptDraft = () => app.invoke('renderer->main:retrieveDraft', 'entry')
  // The draft has to contain the last digit before the page is reloaded, otherwise the location
  // could come back cut short.
  await expect.poll(keptDraft).toContain('"lng":2.2945')
  const release = await holdEditor(page, '**/EditorDialog*.js')
  // "New Entry" is not pressed after this: the kept draft alone has to open the editor again.
  await page.reload()
  await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  await page.keyboard.type(' diary')
  release()

  await editor.ready()
  await expect(editor.text).toHaveText('Dear diary')
  // The typed 48.85840 is shown without its last zero, so it was read as a number.
  await expect(editor.button('Location: 48.8584, 2.2945')).toBeVisible()
  // The early keys and the draft must end up in one and the same editor.
  await expect(page.getByRole('dialog')).toHaveCount(1)
})

test('an arrow leads back among words that are typed before the editor has loaded', async ({
  app,
  page,
}) => {
  // Two holds make two handovers: first to the field of the dialog, then to the text in the frame.
  // The words and the place of the caret have to survive both.
  const releaseCode = await holdEditor(page, '**/EditorDialog*.js')
  const releaseFrame = await holdEditor(page)
  await page.reload()
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  await page.keyboard.type('a\ne')
  // The caret now stands before "e". "bd" goes in there, the next arrow steps back over "d", and
  // the final "c" falls between "b" and "d", which gives "abcde".
  await page.keyboard.press('ArrowLeft')
  releaseCode()
  const editor = new EntryEditor(app)
  await expect(editor.dialog.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  await page.keyboard.type('bd')
  await page.keyboard.press('ArrowLeft')
  releaseFrame()
  await editor.ready()
  await editor.type('c')
  await expect(editor.text).toHaveText('abcde')
})

test('what is typed after a double click on "New Entry" is kept', async ({ app, page }) => {
  const release = await holdEditor(page, '**/EditorDialog*.js')
  await page.reload()
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
  // The mouse still is where the button was pressed. This second half of the double click must not
  // take the focus from the field that has opened meanwhile.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await page.keyboard.type('Early words')
  release()

  const editor = await new EntryEditor(app).ready()
  await expect(editor.text).toHaveText('Early words')
})

test('a press on "+" right after one on "Done", which lay there, begins the next entry', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('One')
  // Measured while the editor is open, since "Done" is to be pressed at exactly this place.
  const add = (await page
    .locator('.appBar')
    .getByRole('button', { name: 'New Entry' })
    .boundingBox())!
  await page.mouse.click(add.x + 16, add.y + 16)
  const pressed = await page.evaluate(() => performance.now())
  await expect(editor.dialog).toHaveCount(0)
  // The time is taken by the clock of the page, from just after the press on "Done", so that the
  // second press comes late enough to be meant for the next entry.
  await page.waitForFunction((pressed) => performance.now() - pressed > 300, pressed)
  // The browser still counts this as the second click of a double click, and it has to begin an
  // entry all the same.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await page.keyboard.type('Two')
  await editor.ready()
  await expect(editor.text).toHaveText('Two')
})

for (const place of ['field', 'text']) {
  test(`the scroll bars of the window behind cut short no word in the ${place}`, async ({
    app,
    page,
  }) => {
    await (await startEntry(app)).type('Dear ')
    // The reload below brings back what the draft holds, so its file must exist first.
    await expect.poll(() => existsSync(join(app.userData, 'draftFiles', 'entry.bin'))).toBe(true)
    // They come once the browser is idle.
    await page.addInitScript(() => {
      // Idle callbacks wait for an event that the test sends, so the scroll bars come exactly
      // while a word is being composed. An init script runs before the scripts of a page, and
      // therefore has to be added before the reload.
      const idle = new EventTarget()
      window.requestIdleCallback = (callback) => {
        const deadline = { didTimeout: true, timeRemaining: () => 0 }
        idle.addEventListener('idle', () => callback(deadline), { once: true })
        return 0
      }
      Object.assign(window, { idle })
    })
    // Holding the frame keeps the early field in place; for the text there is nothing to hold or
    // to release.
    const release = place === 'field' ? await holdEditor(page) : () => {}
    await page.reload()
    const editor = new EntryEditor(app)
    if (place === 'text') await editor.ready()
    else await expect(editor.dialog.getByRole('textbox', { name: 'Editor' })).toBeFocused()

    const inputMethod = await page.context().newCDPSession(page)
    const begun = { text: 'ni', selectionStart: 2, selectionEnd: 2 }
    await inputMethod.send('Input.imeSetComposition', begun)
    await page.evaluate("idle.dispatchEvent(new Event('idle'))")
    // The composition has to be finished after the scroll bars are there, or the test would not
    // cover the moment it is about.
    await expect(page.locator('.os-scrollbar').first()).toBeAttached()
    await inputMethod.send('Input.insertText', { text: '你' })
    release()
    await editor.ready()
    // If the composition had been broken off, "ni" would be left in the text beside the finished
    // sign.
    await expect(editor.text).toHaveText('Dear 你')
  })
}

test('a tag that is being typed while the editor loads stays whole, and an Escape adds none', async ({
  app,
  page,
}) => {
  const release = await holdEditor(page)
  const editor = new EntryEditor(app)
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  await editor.button('Tags').click()
  await expect(page.getByLabel('Add a tag')).toBeFocused()
  await page.keyboard.type('tra')
  release()
  await expect(editor.button('Done')).toBeEnabled()
  // One more frame lets the page draw what the release has brought, in case that disturbs the tag
  // field.
  await editor.text.evaluate(() => new Promise(requestAnimationFrame))
  await page.keyboard.type('vel\nhalf')
  // Enter has completed "travel" from letters typed before and after the release, while "half" was
  // not confirmed and has to be dropped.
  await page.keyboard.press('Escape')
  await expect(editor.button('Tags: travel')).toBeVisible()
  await expect(editor.text).toBeFocused()
})

test('a tag stays whole while the user looks something up in another window', async ({ app }) => {
  const editor = await startEntry(app)
  await editor.button('Tags').click()
  const field = app.page.getByLabel('Add a tag')
  await field.pressSequentially('New ')
  // As a window does that loses the focus: the field stays the active one.
  await field.dispatchEvent('blur')
  // Losing the focus already turns the unfinished words into a tag, without the trailing space and
  // in lower case.
  await expect(editor.button('Tags: new')).toBeVisible()
  await field.dispatchEvent('focus')
  await field.pressSequentially('York')
  await field.press('Enter')
  // The longer tag has replaced the one that the blur made; otherwise the button would name both.
  await expect(editor.button('Tags: new york')).toBeVisible()
})

test('closing the window with unsaved text asks, and Save & Exit keeps the text', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('Last words')
  await editor.attach(await photoFromParis(app.files))

  await page.close({ runBeforeUnload: true })
  await editor.answer('Unsaved Changes', 'Cancel')
  await expect(page.getByRole('dialog', { name: 'Unsaved Changes' })).toBeHidden()
  // The first close was refused by Cancel, and a later one has to ask again.
  await page.close({ runBeforeUnload: true })
  expect(await app.exitsAfter(editor.answer('Unsaved Changes', 'Save & Exit'))).toBe(0)

  const restarted = await app.restart()
  await expect(restarted.getByRole('option')).toContainText('Last words')
  expect(await storedRows(restarted, 'mediaFilesV1')).toHaveLength(1)
})

test('a window that is closed while an entry is being saved closes after that', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('Last words')
  await page.evaluate(holdEntries)
  await editor.button('Done').click()
  // From the text, the save would wait for the next word.
  await expect(editor.button('Saving…')).toBeFocused()
  // The recording starts before the window is closed, so that the refusal cannot be missed.
  const refusals = await recordMessages(page, 'main->renderer:closeRefused')
  await page.close({ runBeforeUnload: true })
  await expect.poll(refusals).toHaveLength(1)
  // Lets the held save finish. The window is not closed a second time: the refused request has to
  // be carried out by itself.
  await page.evaluate('storeEntries()')
  expect(await app.host.exited).toBe(0)
  // The app has exited by now, so it is started and not restarted.
  await expect((await app.start()).getByRole('option')).toContainText('Last words')
})

test('a window that is closed while a save waits for a picture closes once that is saved too', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('Last words')
  // Has to precede the paste. The handle that it returns ends the wait for the picture later on.
  const arrival = await holdPictures(page)
  await pastePicture(editor)
  await expect(editor.dialog.getByRole('progressbar')).toBeVisible()
  await editor.button('Done').click()
  await page.close({ runBeforeUnload: true })
  await expect(page.getByRole('dialog', { name: 'Unsaved Changes' })).toBeVisible()
  // Nobody answers the question on the screen: the arrival of the picture completes the save, and
  // the app has to exit on its own.
  expect(await app.exitsAfter(arrival.evaluate(({ end }) => end()))).toBe(0)

  const restarted = await app.start()
  await expect(restarted.getByRole('option')).toContainText('Last words')
  expect(await storedRows(restarted, 'mediaFilesV1')).toHaveLength(1)
})

test('what is typed for the next entry while one is being saved is asked about when the window closes', async ({
  app,
  page,
}) => {
  await writeEntry(app, 'Zero')
  const editor = await startEntry(app)
  await editor.type('One')
  await page.evaluate(holdEntries)
  // The save of "One" is held, and the next entry is begun from the keyboard meanwhile. "Two" is
  // therefore unsaved while the row of "One" is still missing.
  for (const key of ['Control+s', 'Tab', 'Tab', 'Enter', ...'Two']) await page.keyboard.press(key)
  const refusals = await recordMessages(page, 'main->renderer:closeRefused')
  await page.close({ runBeforeUnload: true })
  await expect.poll(refusals).toHaveLength(1)
  await page.evaluate('storeEntries()')
  // "One" is stored by now, so the question that comes is about "Two".
  expect(await app.exitsAfter(editor.answer('Unsaved Changes', 'Save & Exit'))).toBe(0)
  await expect((await app.start()).getByRole('option')).toContainText(['Two', 'One', 'Zero'])
})

test('a window that is closed before it has received the last key asks about it', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  // Set up before the page is kept busy, as the message might otherwise be gone before anybody
  // listens.
  const busy = page.waitForEvent('console', (message) => message.text() === 'busy')
  await page.evaluate(() => {
    // The loop runs in a task of its own, so evaluate can return first. It then blocks the page
    // for a second, during which the key and the request to close pile up.
    setTimeout(() => {
      console.log('busy')
      for (const end = Date.now() + 1000; Date.now() < end;);
    })
  })
  await busy
  await Promise.all([page.keyboard.down('a'), page.close({ runBeforeUnload: true })])
  // At the time of the request the page had not handled the key, so an editor that looked empty
  // must not be closed without asking.
  await editor.answer('Unsaved Changes', 'Cancel')
  await expect(editor.text).toHaveText('a')
})

test('a failed save keeps the editor and its text, and can be repeated', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('Precious')
  await page.evaluate(() => {
    const { add } = IDBObjectStore.prototype
    // Fails once: the replacement puts the real method back before it throws, so a second save can
    // succeed.
    IDBObjectStore.prototype.add = () => {
      IDBObjectStore.prototype.add = add
      throw new DOMException('The disk is full', 'QuotaExceededError')
    }
  })
  // Its writer goes on before the answer is there.
  for (const key of ['ControlOrMeta+s', ...' words']) await page.keyboard.press(key)
  await expect(editor.dialog.getByRole('alert')).toContainText('Unsaved Changes')
  await expect(editor.text).toHaveText('Precious words')
  // The words that were typed after the failed save are still in the editor, and no half-saved row
  // is left behind.
  expect(await storedRows(page, 'entriesV1')).toEqual([])

  await editor.done()
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    { text: '<p dir="auto">Precious words</p>' },
  ])
})

test('a file that cannot be stored is reported, and a second try adds it to the same entry', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  const photo = await photoFromParis(app.files)
  await editor.type('Two photos')
  await editor.attach(photo, photo)
  const folder = join(app.userData, 'draftFiles', 'editor')
  // The same photo is attached twice and copied for each; one of the copies is moved away so that
  // it cannot be read when the entry is saved.
  const [copy = ''] = await readdir(folder)
  await rename(join(folder, copy), join(app.files, copy))

  await editor.button('Done').click()
  await expect(editor.dialog.getByRole('alert')).toContainText('your media files')
  await expect(editor.tiles).toHaveCount(2)
  // One missing file does not keep the other from being stored.
  expect(await storedRows(page, 'mediaFilesV1')).toHaveLength(1)

  await rename(join(app.files, copy), join(folder, copy))
  await editor.done()
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    { text: '<p dir="auto">Two photos</p>' },
  ])
  // Two and not three: the second try adds the missing file without storing the first one again.
  expect(await storedRows(page, 'mediaFilesV1')).toHaveLength(2)
})

test('a text is saved while a pasted picture is still on its way, and the picture follows', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('Words')
  const arrival = await holdPictures(page)
  await pastePicture(editor)
  await expect(editor.dialog.getByRole('progressbar')).toBeVisible()
  await editor.button('Close').click()
  await editor.answer('Unsaved Changes', 'Save')
  const alert = editor.dialog.getByRole('alert')
  // The words are saved at once, but the editor stays open and names what is still missing.
  await expect(alert).toContainText('Media: Loading')
  expect(await storedRows(page, 'entriesV1')).toMatchObject([{ text: '<p dir="auto">Words</p>' }])

  await editor.type(' follow')
  await arrival.evaluate(({ end }) => end())
  await expect(editor.tiles).toHaveCount(1)
  await expect(alert).toHaveCount(0)
  await editor.done()
  // Still a single row: the second save has updated the entry that the first one created.
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    { text: '<p dir="auto">Words follow</p>' },
  ])
  expect(await storedRows(page, 'mediaFilesV1')).toHaveLength(1)
})

test('an entry whose text never reaches the frame cannot be saved over', async ({ app, page }) => {
  await seedEntries(page, [{ date: '2024-05-01T10:00Z', text: 'Still here', type: 'markdown' }])
  await page.getByRole('option').click()
  await expect(page.frameLocator('#preview').locator('body')).toContainText('Still here')
  // Blocked after the viewer has shown the entry, so only the conversion for the editor fails.
  await page.route('**/markdownToEditorHtml*', (route) => route.abort())
  await page.getByRole('article').getByRole('button', { name: 'Editor' }).click()

  const editor = new EntryEditor(app)
  await expect(editor.dialog.getByRole('alert')).toContainText("There's an error.")
  // Changes something besides the text, so that there is a reason to save and the key below is put
  // to the test.
  await editor.choose('Sentiment', 'Neutral')
  await page.keyboard.press('ControlOrMeta+s')
  await expect(editor.button('Done')).toBeDisabled()
  await editor.button('Close').click()
  await editor.answer('Unsaved Changes', 'Yes')
  await editor.gone()
  // The text that could not be loaded must not be replaced by an empty one.
  expect(await storedRows(page, 'entriesV1')).toMatchObject([{ text: 'Still here' }])
})

for (const type of ['markdown', ''] as const) {
  test(`an entry of type "${type}" opens as Markdown and stays so until its text changes`, async ({
    app,
    page,
  }) => {
    const text = '# Old notes\n\nWith **weight** and $x^2$'
    await seedEntries(page, [{ date: '2020-02-02T10:00Z', text, type }])

    let editor = await editEntry(app, 'Old notes')
    await expect(editor.text.locator('h1')).toHaveText('Old notes')
    await editor.addTag('kept')
    await editor.done()
    // A new tag alone leaves text and type exactly as they were, even where the type is an empty
    // string.
    expect(await storedRows(page, 'entriesV1')).toMatchObject([{ text, type, tagWordIds: [1] }])

    editor = await editEntry(app, 'Old notes')
    await editor.type('!')
    await editor.done()
    const [entry] = await storedRows(page, 'entriesV1')
    expect(entry?.type).toBe('html')
    // The formula keeps its source in the tex attribute, without the dollar signs.
    const formula = '<span data-type="inline-tex" tex="x^2">x^2</span>'
    expect(entry?.text).toContain(`With <strong>weight</strong> and ${formula}!`)
  })
}

test('a Markdown entry of hardly anything but marks opens for the next words', async ({
  app,
  page,
}) => {
  test.slow()
  // Every one of the 1300 lines holds three kinds of marks, so there is far more to convert than
  // there are words to read.
  const text = `# Old notes\n${'**a** `b` [c](d)\n'.repeat(1300)}end`
  await seedEntries(page, [{ date: '2020-02-02T10:00Z', text, type: 'markdown' }])
  const editor = await editEntry(app, 'Old notes')
  await editor.type(' of it')
  await editor.done()
  const [entry] = await storedRows(page, 'entriesV1')
  expect(entry?.text).toMatch(/end of it<\/p>$/)
  const lines = entry?.text.match(/<strong>a<\/strong> <code>b<\/code> <a href="d">c<\/a>/g)
  // Counts the converted lines, so that not one of them may be missing or left as Markdown.
  expect(lines).toHaveLength(1300)
})

test('a text that was not touched is not converted to save the rest of its entry', async ({
  app,
  page,
}) => {
  const text = `Old notes\n${'*a*\n'.repeat(4000)}`
  await seedEntries(page, [{ date: '2020-02-02T10:00Z', text, type: 'markdown' }])
  const editor = await editEntry(app, 'Old notes')
  await editor.addTag('kept')
  // Blocked after the editor has opened: a save that needed this worker to convert the text could
  // not get it any more. The stored text must still equal the seeded one.
  await page.route('**/text.worker*', (route) => route.abort())
  await editor.done()
  expect(await storedRows(page, 'entriesV1')).toMatchObject([{ text, tagWordIds: [1] }])
})
