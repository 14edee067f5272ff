/*
 * Tests the passcode lock from outside: how it is set up, when it falls, what it hides, and what
 * is still there once the passcode has been entered. A typical test unlocks, starts some work,
 * lets the lock fall and unlocks again. The lock falls in two ways: untilLocked expects the window
 * to load anew, while stayAwayForAMinute expects only the passcode field, for work that holds the
 * window open. Work is caught midway by stalling requests, storage, downloads or a converter, and
 * released at a chosen moment. Stored rows and files are then checked, so that nothing is lost or
 * saved twice.
 */
import { pbkdf2Sync } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { openSignIn } from '../accounts/signedIn'
import { chooseImport, openItem, watchNotices } from '../data/dataTab'
import { openCompanion, OPENING } from '../companion/companionPage'
import {
  EntryEditor,
  holdPictures,
  pastePicture,
  photoFromParis,
  startEntry,
  writeEntry,
} from '../editor/entryEditor'
import { holdEntries, storedRows } from '../editor/storedRows'
import { expect, ORIGIN, test, type App } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { canOpenDisplay, openDisplay } from '../harness/display'
import { startStandIns } from '../standins/standIns'
import { seedEntries } from '../views/seed'
import { longJournal } from '../views/seed/longJournal'
import { item, items, viewerText } from '../views/viewsPage'
import { button, choose, openSettings } from './settingsPage'

// Made apart from the application, so that a change of the stored form shows here.
const DIGEST = `pbkdf2-sha256$10$salt$${pbkdf2Sync('1234', 'salt', 10, 32, 'sha256').toString('base64')}`

/**
 * The trailing star admits a query. The Word test takes the stalled route away with this same
 * pattern, so both must stay equal.
 */
const EXPORT_FRAMES = '**/ziduruve3/preview/index.html*'

const passcodeField = (page: Page) => page.getByLabel('Enter Passcode', { exact: true })
/**
 * Stands for the journal as a whole: visible when it is unlocked, absent while it is locked.
 */
const journal = (page: Page) => page.getByRole('navigation').getByText('Timeline')

/**
 * Replaces whatever is in the field and does not wait for the answer, so it serves for wrong
 * passcodes too. A caller has to check what follows. As fill waits for the field, this can be
 * called right after a page load.
 */
async function enterPasscode(page: Page, passcode: string) {
  await passcodeField(page).fill(passcode)
  await passcodeField(page).press('Enter')
}

/** The minute is cut short, but only while the user is away: a busy computer must not lock by itself. */
async function stayAwayForAMinute(app: App) {
  // The unit is minutes: 0.01 is 0.6 seconds.
  const saveTimeout = (val: number) =>
    app.invoke('renderer->main:saveToStore', JSON.stringify({ key: 'timeout', val }))
  await app.setFocused(false)
  // The class shows that the page has learnt of the lost focus. Shortening the time before that
  // could lock a window that still counts as in use.
  await expect(app.page.locator('body')).toHaveClass(/windowFocusStateInactive/)
  await saveTimeout(0.01)
  // Only after the lock has fallen is the time set back to a minute; with 0.6 seconds left in the
  // store, the next unlocking could be followed by another lock.
  await expect(passcodeField(app.page)).toBeVisible()
  // The window may be loading anew.
  await expect(() => saveTimeout(1)).toPass()
}

/**
 * For a window that nothing holds back. The wait for the load starts before the lock can fall,
 * since a load that came earlier would be missed. Tests with work still going on call
 * stayAwayForAMinute and, where they need it, wait for the load themselves.
 */
async function untilLocked(app: App) {
  const loadedAnew = app.page.waitForEvent('load')
  await stayAwayForAMinute(app)
  await loadedAnew
  await expect(passcodeField(app.page)).toBeFocused()
}

/**
 * Runs inside the page, so it may use nothing from this module. It reads the database directly and
 * therefore works while the journal is hidden.
 */
async function countEntries(): Promise<number> {
  const answer = <Result>(request: IDBRequest<Result>) =>
    new Promise<Result>((resolve) => (request.onsuccess = () => resolve(request.result)))
  // Opened without a version, an existing database keeps the one it has.
  const database = await answer(indexedDB.open('main'))
  const count = await answer(database.transaction('entriesV1').objectStore('entriesV1').count())
  // An open connection would hold up a later deletion or upgrade of the database.
  database.close()
  return count
}

/** As the thumbnails of many photos sent to the companion do. */
function fillSessionStorage(): void {
  // Tries 8,388,608 characters first and halves down to 1, keeping each piece that fits. With room
  // for 5 million, the first is refused, 4,194,304 are stored, and smaller pieces take up the rest
  // until hardly a character is free.
  for (let length = 2 ** 23; length >= 1; length /= 2) {
    try {
      sessionStorage.setItem(`${length}`, ' '.repeat(length))
    } catch {
      // There is room for a smaller one.
    }
  }
}

/** A Word file whose pages never load, at this address. */
async function startEndlessExport(app: App) {
  const target = join(app.files, 'journal.docx')
  // The answer is laid ready before the item is opened, as the save dialog may ask at once.
  await app.answerDialog(target)
  const dialog = await openItem(app.page, 'Export to DOCX')
  // A handler that neither answers nor aborts leaves the request pending, so the export stays
  // under way for as long as the route exists.
  await app.page.route(EXPORT_FRAMES, () => {})
  await dialog.getByRole('button', { name: 'Next' }).click()
  await expect(app.page.locator('#exporter')).toBeAttached()
  return target
}

/** All that a find bar, a saved page or a reader of the screen could come by. */
async function contentOf(page: Page) {
  // Entries can be shown in frames of their own, whose text the main document's markup does not
  // include.
  const documents = await Promise.all(page.frames().map((frame) => frame.content()))
  return documents.join()
}

/**
 * Opens a form by its button, fills it and submits it with Enter. A key such as New becomes the
 * label "New Passcode". The dialog is expected to close even when the passcode is refused, so
 * callers must check the result themselves.
 */
async function submitForm(page: Page, action: string, fields: Record<string, string>) {
  await button(page, action).click()
  const dialog = page.getByRole('dialog', { name: action })
  await expect(dialog.locator('input').first()).toBeFocused()
  for (const [label, text] of Object.entries(fields)) {
    await dialog.getByLabel(`${label} Passcode`, { exact: true }).fill(text)
  }
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()
}

test('a passcode is added, changed and removed; removing ends the auto-lock', async ({
  app,
  page,
}) => {
  const stored = (key: string) => app.invoke('renderer->main:retrieveFromStore', key)
  await openSettings(page, 'Security')
  // The space at the end belongs to the passcode. That is why "one" is refused further down and
  // "one " is accepted.
  await submitForm(page, 'Add Passcode', { New: 'one ', Confirm: 'one ' })
  // Its button is gone, and the others would act.
  await expect(page.locator(':focus > .v-list')).toHaveCount(1)
  await choose(page, 'Lock Timeout', 'After 5 Minutes')
  await expect.poll(() => stored('timeout')).toBe(5)

  const digest = await stored('passcode')
  await submitForm(page, 'Remove Passcode', { Current: 'one' })
  await expect(page.getByText('Incorrect passcode.')).toBeAttached()
  // The same digest as before shows that the refused removal left the stored passcode untouched.
  expect(await stored('passcode')).toBe(digest)

  await submitForm(page, 'Change Passcode', { Current: 'one ', New: 'two2', Confirm: 'two2' })
  await submitForm(page, 'Remove Passcode', { Current: 'two2' })
  expect(await stored('passcode')).toBeFalsy()
  await submitForm(page, 'Add Passcode', { New: 'three', Confirm: 'three' })
  // Five minutes had been chosen for the first passcode. The new one must not inherit them.
  await expect(page.locator('.v-select', { hasText: 'Lock Timeout' })).toContainText('None')
})

test('whoever works in a print preview for longer than the time of the auto-lock stays in', async ({
  launch,
}) => {
  test.skip(!canOpenDisplay(), 'A print preview needs a real window')
  const seconds = 12
  const display = await openDisplay()
  try {
    // The timeout is kept in minutes, so 12 seconds are passed as 0.2.
    const { page } = await launch({
      env: { DISPLAY: display.name, RIDEVA_HEADLESS: '0' },
      settings: { passcode: DIGEST, timeout: seconds / 60 },
    })
    const window = await display.findWindow('Rideva')
    await seedEntries(page, [{ date: '2024-03-01', text: '<p>Marigold</p>' }])
    // Loading an address starts the window anew, and so brings the lock, which the next step
    // opens.
    await page.goto(`${ORIGIN}/calendar/2024-03-01`)
    await enterPasscode(page, '1234')
    await expect(viewerText(page)).toHaveText('Marigold')

    // The preview is a target of the browser, not a part of the page, so it is looked up through a
    // session with the browser itself.
    const browser = await page.context().browser()!.newBrowserCDPSession()
    const isPreviewOpen = async () => {
      const { targetInfos } = await browser.send('Target.getTargets')
      return targetInfos.some(({ url }) => url === 'chrome://print/')
    }
    await display.press(window, 'ctrl+p')
    await expect.poll(isPreviewOpen).toBe(true)
    // 12 + 3 = 15 seconds from now, which is safely past the limit. The poll below merely lets
    // that time go by.
    const end = Date.now() + (seconds + 3) * 1000
    await expect.poll(Date.now).toBeGreaterThan(end)
    // Had the preview closed meanwhile, the time would not have been spent in it and the test
    // would show nothing.
    expect(await isPreviewOpen()).toBe(true)
    // The system's own dialog would hold the page, and keep the lock away.
    await display.press(window, 'ctrl+shift+p')
    // The browser's question about this key would take the next one.
    await display.press(window, 'F7')
    await display.press(window, 'Escape')
    await expect.poll(isPreviewOpen).toBe(false)
    await expect(page.getByRole('dialog')).toHaveCount(0)
    // The time is checked each second.
    await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 2500)))
    // The 2.5 seconds above leave room for two checks of the time, so a lock that was due would
    // have hidden the text by now.
    await expect(viewerText(page)).toHaveText('Marigold', { timeout: 1000 })
  } finally {
    // Closed in any case, so that a failed step does not leave the display running.
    display.close()
  }
})

test('the passcode can be typed at once, also after Escape was pressed while the window loaded', async ({
  launch,
}) => {
  test.skip(!canOpenDisplay(), 'Real keys need Xvfb and xdotool')
  const display = await openDisplay()
  try {
    // Not awaited here: the Escape presses have to reach the window while it is still loading. The
    // promise is awaited after them.
    const launched = launch({
      env: { DISPLAY: display.name, RIDEVA_HEADLESS: '0' },
      settings: { passcode: DIGEST, timeout: 1 },
    })
    // The pattern takes either case of the first letter and any ending, as the title may not be
    // final this early.
    const window = await display.findWindow('[Rr]ideva.*')
    for (let presses = 0; presses < 30; presses++) await display.press(window, 'Escape')
    const { page } = await launched
    await expect(passcodeField(page)).toBeFocused()
    // This key comes through the display, unlike those of page.keyboard, so it arrives only if the
    // window truly has the keyboard focus.
    await display.press(window, '1')
    await expect(passcodeField(page)).toHaveValue('1')
  } finally {
    display.close()
  }
})

for (const isExporting of [false, true]) {
  const title = 'what was selected before the lock cannot be pasted into it'
  test(isExporting ? `${title}, while an export goes on` : title, async ({ launch }) => {
    test.skip(!canOpenDisplay(), 'Only a real window has a middle mouse button that pastes')
    const display = await openDisplay()
    try {
      const app = await launch({
        env: { DISPLAY: display.name, RIDEVA_HEADLESS: '0' },
        settings: { passcode: DIGEST, timeout: 1 },
      })
      const { page } = app
      await enterPasscode(page, '1234')
      await seedEntries(page, [{ date: Date.now(), text: '<p>Marigold</p>' }])
      await page.getByRole('option', { name: 'Marigold' }).click()
      // A double click selects the word under the pointer, and on X11 a selection can be pasted
      // with the middle button without being copied.
      await viewerText(page)
        .getByText('Marigold')
        .dblclick({ position: { x: 9, y: 9 } })
      const search = page.getByRole('textbox', { name: 'Search' })
      await search.click({ button: 'middle' })
      // Shows that pasting the selection works here at all. Without this, the check at the lock
      // could pass for the wrong reason.
      await expect(search).toHaveValue('Marigold')

      if (isExporting) await startEndlessExport(app)
      // An export keeps the window from loading anew, so waiting for a load would not end in that
      // case.
      await (isExporting ? stayAwayForAMinute(app) : untilLocked(app))
      const pasted = async () => {
        // The poll may run this several times. Emptying the field first keeps the pastes from
        // adding up.
        await passcodeField(page).fill('')
        await passcodeField(page).click({ button: 'middle' })
        return passcodeField(page).inputValue()
      }
      // A single space is what the lock leaves as the selection in place of Marigold.
      await expect.poll(pasted).toBe(' ')
    } finally {
      display.close()
    }
  })
}

test.describe('with a passcode', () => {
  // Applies to the tests that take the ready app or page. Those that call launch pass the passcode
  // and the timeout again.
  test.use({ appOptions: { settings: { passcode: DIGEST, timeout: 1 } } })

  test('the start shows nothing of the journal, whatever is pressed, and unlocks', async ({
    page,
  }) => {
    // An init script runs before the page's own scripts at each load, so even a journal that shows
    // for a moment leaves its mark. The mark is kept in the session storage, and the reload below
    // puts the script to work.
    await page.addInitScript(() => {
      new MutationObserver(() => {
        if (document.querySelector('nav')) sessionStorage.setItem('leak', 'journal')
      }).observe(document, { childList: true, subtree: true })
    })
    await page.reload()

    await expect(passcodeField(page)).toBeFocused()
    await page.keyboard.type('123\n')
    await expect(page.getByText('Incorrect passcode.')).toBeVisible()
    await expect(button(page, 'Unlock')).toBeDisabled()
    for (const key of ['Escape', 'Tab', 'Tab', 'Control+f']) await page.keyboard.press(key)
    // Read before the right passcode is entered, since the navigation may rightly appear after
    // that.
    expect(await page.evaluate(() => sessionStorage.getItem('leak'))).toBeNull()
    expect(await accessibilityFaults(page)).toEqual([])

    // In other texts, Shift brings the browser's menu, which opens the browser's own windows.
    await passcodeField(page).click({ button: 'right', modifiers: ['Shift'] })
    await page.getByRole('menuitem', { name: 'Select All' }).click()
    await expect(passcodeField(page)).toHaveJSProperty('selectionStart', 0)

    await button(page, 'Reset').click()
    await expect(page.getByRole('dialog').locator('.v-overlay__content')).toBeFocused()
    // Closing the question about the reset must give the focus back to the passcode, so that
    // typing can go on without a click.
    await page.keyboard.press('Escape')
    await expect(passcodeField(page)).toBeFocused()

    await enterPasscode(page, '4321')
    // The message of the attempt before may still be fading.
    await expect(passcodeField(page)).toHaveJSProperty('selectionStart', 0)
    // A refused passcode is left selected as a whole, so these keys replace 4321 instead of being
    // added to it.
    await page.keyboard.type('1234\n')
    await expect(passcodeField(page)).toBeHidden()
    await expect(journal(page)).toBeVisible()
  })

  test('at 300 % in the smallest window, a refused passcode and the buttons are in view', async ({
    page,
  }) => {
    // At 300 %, these 300 by 226 CSS pixels correspond to a window of 900 by 678. A ratio of 1
    // below demands that each element is entirely in view.
    await page.setViewportSize({ width: 300, height: 226 })
    await enterPasscode(page, '4321')
    const buttons = ['Unlock', 'Reset', 'Help'].map((name) => button(page, name))
    for (const shown of [passcodeField(page), page.getByText('Incorrect passcode.'), ...buttons])
      await expect(shown).toBeInViewport({ ratio: 1 })
  })

  test('a half-typed passcode is not left to whoever comes next', async ({ page }) => {
    // Installed before anything is typed, so that the timer which empties the field is set on the
    // clock that the test moves.
    await page.clock.install()
    await passcodeField(page).fill('1243')
    await button(page, 'View').click()
    await expect(passcodeField(page)).toHaveAttribute('type', 'text')
    await page.clock.fastForward(30_000)
    await expect(passcodeField(page)).toHaveValue('')
    // Emptying the field also takes back the effect of View, so the next passcode is masked again.
    await expect(passcodeField(page)).toHaveAttribute('type', 'password')
  })

  test('a minute out of focus takes the journal away, until the passcode brings it back', async ({
    app,
    page,
  }) => {
    const picture = join(app.files, 'wall.png')
    // The width of 64 is looked for at the lock, where it shows that this very picture was loaded
    // as the wallpaper.
    await sharp({ create: { width: 64, height: 48, channels: 3, background: 'teal' } }).toFile(
      picture,
    )
    await app.answerDialog(picture)
    await enterPasscode(page, '1234')
    await seedEntries(page, [{ date: '2024-03-01', text: '<p>Marigold</p>' }])
    await page.goto(`${ORIGIN}/calendar/2024-03-01`)
    // The address was loaded anew, which locked the journal again.
    await enterPasscode(page, '1234')
    await expect(viewerText(page)).toHaveText('Marigold')
    await openSettings(page, 'Security')
    await button(page, 'Lockscreen Wallpaper').click()
    await expect(button(page, 'Remove Lockscreen Wallpaper')).toBeEnabled()

    // The browser would raise the window for it, over whatever the user is doing meanwhile.
    const questions: string[] = []
    page.on('dialog', (dialog) => questions.push(dialog.type()))
    await untilLocked(app)
    expect(questions).toEqual([])
    expect(await contentOf(page)).not.toContain('Marigold')
    await expect(page.locator('.lockWallpaper img')).toHaveJSProperty('naturalWidth', 64)
    await page.keyboard.type('1234\n')
    await expect(viewerText(page)).toHaveText('Marigold')
    // The entry is back, but the settings that were open when the lock fell are not.
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })

  test('a search comes back with its words, and an entry where it was read', async ({
    app,
    page,
  }) => {
    await enterPasscode(page, '1234')
    // The 200 paragraphs push the last line far out of view, so it can be visible after the lock
    // only if the place in the entry was restored.
    const text = `<p>Marigold</p>${'<p>And so on.</p>'.repeat(200)}<p>Good night.</p>`
    await seedEntries(page, [{ date: '2024-03-01', text }])
    const field = page.getByRole('textbox', { name: 'Search' })
    await field.click()
    await page.keyboard.type('mari\n')
    await expect(page.getByRole('heading', { name: 'Search Results' })).toBeVisible()
    const match = page.getByRole('option', { name: 'Marigold' })
    await match.click()
    const end = viewerText(page).getByText('Good night.')
    await end.scrollIntoViewIfNeeded()
    await untilLocked(app)
    // As Alt+Left and the buttons of some mice do.
    const [address, title] = [page.url(), await page.title()]
    // history.back returns before anything has happened, so the listener is set first and awaited.
    // Address and title must then be as before: going back must not move the locked window.
    await page.evaluate(async () => {
      const left = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))
      history.back()
      await left
    })
    await expect(page).toHaveURL(address)
    await expect(page).toHaveTitle(title)
    await enterPasscode(page, '1234')
    await expect(end).toBeInViewport()
    await expect(match).toBeVisible()
    await expect(field).toHaveValue('mari')
    // The field did not have the focus when the lock fell. The second round below starts with the
    // caret in it and expects it back.
    await expect(field).not.toBeFocused()

    await field.click()
    await page.keyboard.press('End')
    await untilLocked(app)
    // The letters after Enter come before the field is known to be back. They must follow the
    // caret's old place: mari, then go, then ld make marigold.
    await page.keyboard.type('1234\ngo')
    await expect(field).toBeFocused()
    await page.keyboard.type('ld')
    await expect(field).toHaveValue('marigold')
    await field.press('Enter')
    await expect(page).toHaveURL(/query=marigold/)
  })

  test('a list shows what was read in it before the rest of a long journal is known', async ({
    app,
    page,
  }) => {
    await enterPasscode(page, '1234')
    await seedEntries(page, longJournal(60, 50))
    await expect(items(page).first()).toHaveAttribute('aria-setsize', '60')
    await page.getByRole('listbox').press('End')
    await expect(item(page, 'Entry 60')).toBeInViewport()
    // Takes effect with the load that the lock brings. The read is still made, but its caller gets
    // an empty object on which no event ever fires, as if the answer took forever. The list must
    // show Entry 60 without it.
    await page.addInitScript(() => {
      const read = IDBIndex.prototype.getAllKeys
      IDBIndex.prototype.getAllKeys = function (...range) {
        read.apply(this, range)
        return {} as IDBRequest
      }
    })
    await untilLocked(app)
    await enterPasscode(page, '1234')
    await expect(item(page, 'Entry 60')).toBeInViewport()
  })

  test('the entry that was being written comes back after the lock, and after a restart', async ({
    app,
    page,
  }) => {
    await enterPasscode(page, '1234')
    const editor = await startEntry(app)
    await editor.type('Half a thought')
    // With the session storage full, the draft has to come through the lock without room there.
    await page.evaluate(fillSessionStorage)
    await untilLocked(app)
    expect(await contentOf(page)).not.toContain('Half')
    await page.keyboard.press('Control+s')
    // Its writer does not wait for it, but presses Enter twice.
    await page.keyboard.type('1234\n', { delay: 20 })
    await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
    // The second Enter is the impatient one and must be swallowed: the text stays one paragraph
    // instead of breaking before the comma.
    await page.keyboard.type('\n, and more', { delay: 20 })
    await expect(editor.text.locator('p')).toHaveText(['Half a thought, and more'])
    await editor.ready()
    await page.keyboard.press('Control+a')
    // The cut leaves the editor empty before the lock and the restart. Undoing it afterwards shows
    // that the steps to undo are kept along with the text.
    await page.keyboard.press('Control+x')

    await untilLocked(app)
    // Closes as a user would, with the page's own handlers for leaving. Such a close does not wait
    // for its end, hence the wait for the exit code.
    await page.close({ runBeforeUnload: true })
    expect(await app.host.exited).toBe(0)
    const restarted = await app.start()
    await enterPasscode(restarted, '1234')
    const reopened = await new EntryEditor(app).ready()
    await restarted.keyboard.press('Control+z')
    await expect(reopened.text).toHaveText('Half a thought, and more')
    await reopened.done()
    // One row, although the same entry went through two locks and a restart.
    expect(await storedRows(restarted, 'entriesV1')).toHaveLength(1)
  })

  test('a passcode that is typed as soon as the lock falls after a sleep is taken whole', async ({
    app,
    page,
  }) => {
    await enterPasscode(page, '1234')
    const editor = await startEntry(app)
    await editor.type('Half a thought')
    // An open menu at the moment of the lock, which must not remain above the passcode.
    await editor.text.click({ button: 'right' })
    const menu = page.getByRole('menuitem', { name: 'Select All' })
    await expect(menu).toBeVisible()
    const timeout = (val: number) =>
      app.invoke('renderer->main:saveToStore', JSON.stringify({ key: 'timeout', val }))
    await timeout(0.1)
    const pid = app.host.pid!
    // A stopped process sees no time pass, much as in a sleep. The 8 seconds exceed the limit of
    // 0.1 minutes, which is 6 seconds, so the lock is due as soon as the process goes on.
    process.kill(pid, 'SIGSTOP')
    await delay(8000)
    process.kill(pid, 'SIGCONT')
    await expect(passcodeField(page)).toBeFocused()
    expect(await contentOf(page)).not.toContain('Half')
    await expect(menu).toBeHidden()
    // One stream of keys for both: what precedes Enter opens the lock, and the rest must land at
    // the end of the entry.
    await page.keyboard.type('1234\n, and more', { delay: 50 })
    await expect(editor.text).toHaveText('Half a thought, and more')
    await timeout(1)
    // It is loaded anew once nobody is there.
    await untilLocked(app)
  })

  for (const [missing, address] of Object.entries({
    'its frame': '**/ziduruve3/word/index.html*',
    'the code of the editor': '**/assets/EditorDialog-*.js',
  })) {
    test(`what is typed while ${missing} still loads outlasts a crash`, async ({ app, page }) => {
      await enterPasscode(page, '1234')
      await (await startEntry(app)).type('Half a thought')
      await untilLocked(app)
      // Set up before the passcode is typed, because the request may go out as soon as the lock
      // opens.
      const requested = page.waitForRequest(address)
      // Stalled only now, after the first editor has loaded normally. From here on the part never
      // arrives, yet a field named Editor has to take the keys.
      await page.route(address, () => {})
      await page.keyboard.type('1234\n', { delay: 20 })
      await expect(page.getByRole('textbox', { name: 'Editor' })).toBeFocused()
      await page.keyboard.type(' and more', { delay: 20 })
      await requested
      // No more than this may be lost.
      await delay(1000)
      // SIGKILL leaves no time to save on the way out, so only what was stored while typing can
      // come back.
      await app.quit('SIGKILL')

      const restarted = await app.start()
      await enterPasscode(restarted, '1234')
      const reopened = await new EntryEditor(app).ready()
      await expect(reopened.text).toHaveText('Half a thought and more')
    })
  }

  test('who is back before a save has ended finds the entry saved', async ({ app, page }) => {
    await enterPasscode(page, '1234')
    const picture = join(app.files, 'picture.png')
    await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } }).toFile(picture)
    const editor = await startEntry(app)
    await editor.type('Marigold')
    await editor.attach(picture)
    // From here on the save stays at "Saving…" until storeEntries() is called in the page. That
    // function must still exist then, which is why this test does not expect the window to load
    // anew.
    await page.evaluate(holdEntries)
    await editor.button('Done').click()
    await expect(editor.button('Saving…')).toBeVisible()
    await stayAwayForAMinute(app)
    await app.setFocused(true)
    await enterPasscode(page, '1234')
    await expect(page.getByRole('progressbar', { name: 'Loading…' })).toBeVisible()
    await page.evaluate('storeEntries()')
    await expect(page.getByRole('option', { name: 'Marigold' })).toBeVisible()
    await expect(editor.dialog).toHaveCount(0)
    // One entry and one picture: the save that ended after the return must not have been repeated
    // from the draft.
    expect(await storedRows(page, 'entriesV1')).toHaveLength(1)
    expect(await storedRows(page, 'mediaFilesV1')).toHaveLength(1)
  })

  test('what is typed for the next entry while one is being saved is open after the lock', async ({
    app,
    page,
  }) => {
    await enterPasscode(page, '1234')
    await writeEntry(app, 'Rose')
    const editor = await startEntry(app)
    await editor.type('Marigold')
    await page.evaluate(holdEntries)
    // Saves, moves on by keyboard while the save is held, and types the next entry. The spread
    // turns Tulip into single keys.
    for (const key of ['Control+s', 'Tab', 'Tab', 'Enter', ...'Tulip'])
      await page.keyboard.press(key)
    await stayAwayForAMinute(app)
    // The held save keeps the window from loading. The listener has to be there before the save is
    // released, as the load may follow at once.
    const loadedAnew = page.waitForEvent('load')
    await page.evaluate('storeEntries()')
    await loadedAnew
    await enterPasscode(page, '1234')
    await editor.ready()
    await expect(editor.text).toHaveText('Tulip')
    await editor.done()
    await expect(page.getByRole('option')).toContainText(['Tulip', 'Marigold', 'Rose'])
  })

  test('an entry whose text the lock takes away from its save is open again', async ({
    app,
    page,
  }) => {
    await enterPasscode(page, '1234')
    const editor = await startEntry(app)
    await editor.type('Marigold')
    await editor.text.evaluate(() => {
      const { commands } = window as unknown as { commands: { content: () => Promise<void> } }
      // The editor's frame now hands over nothing when the save asks for its text. The save cannot
      // end, and the draft must survive it.
      commands.content = async () => {}
    })
    await editor.button('Done').click()
    await expect(editor.button('Saving…')).toBeVisible()
    await untilLocked(app)
    await enterPasscode(page, '1234')
    await editor.ready()
    await editor.done()
    await expect(page.getByRole('option', { name: 'Marigold' })).toBeVisible()
  })

  test('a recording goes on behind the lock, until the speaker is back', async ({ launch }) => {
    const app = await launch({ fakeMedia: true, settings: { passcode: DIGEST, timeout: 1 } })
    await enterPasscode(app.page, '1234')
    const editor = await startEntry(app)
    await editor.addMedia('Record Audio Note')
    await button(app.page, 'Start audio recording').click()
    // Waits for a full second of sound, so that there is something to keep when the lock falls.
    await expect(button(app.page, 'Done 0:01')).toBeVisible()
    await stayAwayForAMinute(app)
    // As by the key with which the lock takes back what was selected.
    await app.page.evaluate(() => dispatchEvent(new Event('focus')))
    await expect(app.page.locator('.passcodeForm .v-field--focused')).toBeVisible()
    const parts = join(app.userData, 'draftFiles/editor/recording')
    // The folder may not exist yet; that counts as no parts.
    const countParts = async () => (await readdir(parts).catch(() => [])).length
    const atTheLock = await countParts()
    // At least three more parts are needed: with 4 at the lock, 7 pass. One that was already being
    // written then cannot pass for a recording that goes on.
    await expect.poll(countParts).toBeGreaterThan(atTheLock + 2)

    await enterPasscode(app.page, '1234')
    // Unlocking ends the recording, which then appears in the entry without a further click.
    await expect(editor.tiles).toHaveCount(1)
    await editor.done()
    expect(await storedRows(app.page, 'mediaFilesV1')).toHaveLength(1)
  })

  test('a photo that is chosen over the lock is in the entry after it, and offers its date', async ({
    launch,
  }) => {
    const app = await launch({
      settings: { passcode: DIGEST, timeout: 1 },
      env: { RIDEVA_DIALOG_ANSWERS: '' },
    })
    const photo = await photoFromParis(app.files)
    await enterPasscode(app.page, '1234')
    const editor = await startEntry(app)
    // Listened for before the item is chosen, so that the dialog cannot open unnoticed.
    const dialog = app.page.waitForEvent('filechooser')
    await editor.addMedia('Select from File')
    const chooser = await dialog
    await stayAwayForAMinute(app)
    // The dialog gives the focus back as it closes.
    await app.setFocused(true)
    // Only half of the passcode. The photo arrives before the rest, and a load at that moment
    // would lose these two digits, leaving 34 to be refused.
    await passcodeField(app.page).pressSequentially('12')
    await chooser.setFiles(photo)
    const copies = join(app.userData, 'draftFiles/editor')
    // A copy among the draft's files shows that the choice was taken in while the lock was still
    // there.
    await expect.poll(async () => (await readdir(copies).catch(() => [])).join()).toContain('.jpg')
    // The window has nothing left to wait for, but its user is in the midst of the passcode.
    await passcodeField(app.page).pressSequentially('34\n')
    await expect(editor.tiles).toHaveCount(1)
    await expect(app.page.getByText('Modify entry date to July 4, 2021')).toBeVisible()
  })

  for (const moment of ['while the passcode is checked', 'before the entry is back']) {
    test(`a picture that is pasted ${moment} joins it`, async ({ app, page }) => {
      const create = { width: 8, height: 8, channels: 3, background: 'red' } as const
      // What is passed to the page has to be serializable, so the bytes go over as a plain array
      // and become a file there.
      const picture = [...(await sharp({ create }).png().toBuffer())]
      await enterPasscode(page, '1234')
      const editor = await startEntry(app)
      await editor.type('One')
      await untilLocked(app)
      await page.evaluate(
        ([bytes, isChecked]) => {
          function paste(field: EventTarget) {
            const clipboardData = new DataTransfer()
            const file = new File([new Uint8Array(bytes)], 'image.png', { type: 'image/png' })
            clipboardData.items.add(file)
            field.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }))
          }
          const observer = new MutationObserver(() => {
            const field = document.querySelector('textarea[data-passing]')
            if (!field) return
            // Disconnected before pasting, so that further changes to the page do not paste a
            // second picture.
            observer.disconnect()
            paste(field)
          })
          // enterPasscode fills the field without key events, so the first keydown is its Enter.
          // The picture thus arrives just as the check begins.
          if (isChecked) document.addEventListener('keydown', ({ target }) => paste(target!))
          else observer.observe(document.body, { childList: true, subtree: true })
        },
        [picture, moment.includes('checked')] as const,
      )
      await enterPasscode(page, '1234')
      await expect(editor.tiles).toHaveCount(1)
      await expect(editor.text).toHaveText('One')
    })
  }

  for (const moment of ['behind the lock', 'after it']) {
    test(`a pasted picture that arrives ${moment} is in the entry`, async ({ app, page }) => {
      await enterPasscode(page, '1234')
      const editor = await startEntry(app)
      await editor.type('One')
      const arrival = await holdPictures(page)
      await pastePicture(editor)
      await expect(editor.dialog.getByRole('progressbar')).toBeVisible()
      await stayAwayForAMinute(app)
      if (moment === 'behind the lock') {
        // The picture still on its way holds the window open; once it has arrived, the window
        // loads anew.
        const loadedAnew = page.waitForEvent('load')
        await arrival.evaluate(({ end }) => end())
        await loadedAnew
      }
      await enterPasscode(page, '1234')
      await editor.ready()
      // In this case the window has not been loaded anew, so the handle from before the lock still
      // works.
      if (moment === 'after it') await arrival.evaluate(({ end }) => end())
      await expect(editor.tiles).toHaveCount(1)
      await editor.done()
      expect(await storedRows(app.page, 'mediaFilesV1')).toHaveLength(1)
    })
  }

  test('a voice message that the lock cuts off waits unsent after it', async ({ launch }) => {
    const standIns = await startStandIns()
    const settings = { passcode: DIGEST, timeout: 1 }
    const app = await launch({ fakeMedia: true, settings, env: standIns.env })
    await enterPasscode(app.page, '1234')
    const { conversation } = await openCompanion(app, standIns)
    await button(app.page, 'Start audio recording').click()
    // Waits until the time shown begins with something other than zero, so that the lock cuts off
    // a recording that has content.
    await expect(app.page.getByRole('progressbar', { name: /^Recording [1-9]/ })).toBeVisible()
    await untilLocked(app)
    await enterPasscode(app.page, '1234')
    const recording = app.page.getByRole('button', { name: 'Remove zuzo-recording-' })
    await expect(recording).toBeVisible(OPENING)
    // The recording waits as an attachment, and nothing has been sent to the conversation.
    expect(conversation.messages).toEqual({})
    await standIns.server.close()
  })

  test('a file that is chosen for the companion over the lock is attached after it', async ({
    launch,
  }) => {
    const standIns = await startStandIns()
    const app = await launch({ settings: { passcode: DIGEST, timeout: 1 }, env: standIns.env })
    const recording = join(app.files, 'note.wav')
    await writeFile(recording, 'a recording')
    await enterPasscode(app.page, '1234')
    await openCompanion(app, standIns)
    const dialog = app.page.waitForEvent('filechooser')
    await button(app.page, 'Attach files').click()
    const chooser = await dialog
    // The window stays for as long as the file dialog is open and loads anew once the file has
    // been taken in. Unlocking before that load could lose the passcode.
    const loadedAnew = app.page.waitForEvent('load')
    await stayAwayForAMinute(app)
    await chooser.setFiles(recording)
    await loadedAnew
    await enterPasscode(app.page, '1234')
    await expect(button(app.page, 'Remove note.wav')).toBeVisible(OPENING)
    await standIns.server.close()
  })

  test('a program whose download goes on behind the lock is begun after it', async ({ launch }) => {
    const standIns = await startStandIns()
    const app = await launch({ settings: { passcode: DIGEST, timeout: 1 }, env: standIns.env })
    const { page } = app
    await enterPasscode(page, '1234')
    await page.goto(`${ORIGIN}/coach/programs/small-thanks`)
    await enterPasscode(page, '1234')
    const download = standIns.faults.stall('/small-thanks.zip')
    await button(page, 'Enroll').click()
    // The lock may fall only after the request has arrived, or the download would not yet be under
    // way.
    await download.reached
    await stayAwayForAMinute(app)
    download.release()
    await enterPasscode(page, '1234')
    await expect(button(page, 'End program')).toBeVisible()
    await standIns.server.close()
  })

  test('the first lines after the passcode are kept while it is still checked', async ({
    launch,
  }) => {
    // 600,000 rounds instead of the 10 in DIGEST make the check take noticeable time. The keys
    // that follow Enter fall into that gap.
    const digest = pbkdf2Sync('1234', 'salt', 600_000, 32, 'sha256').toString('base64')
    const passcode = `pbkdf2-sha256$600000$salt$${digest}`
    const app = await launch({ settings: { passcode, timeout: 1 } })
    await enterPasscode(app.page, '1234')
    const editor = await startEntry(app)
    await editor.type('One')
    await untilLocked(app)
    await app.page.keyboard.type('1234\n, two\nthree', { delay: 10 })
    await expect(editor.text.locator('p')).toHaveText(['One, two', 'three'])
    await editor.ready()
    await untilLocked(app)
    await app.page.keyboard.type('1234')
    // The same again with a click on Unlock instead of Enter, which leaves the focus elsewhere
    // while the passcode is checked.
    await button(app.page, 'Unlock').click()
    await app.page.keyboard.type(', four', { delay: 10 })
    await expect(editor.text.locator('p')).toHaveText(['One, two', 'three, four'])
    await editor.ready()
    await untilLocked(app)
    await app.page.keyboard.type('1234\n')
    // Keys other than letters must be kept in order too. From the end of "three, four" they go up
    // to the first line, to its start, and delete the O of One; the T then gives "Tne, two".
    for (const key of ['ArrowUp', 'Home', 'Delete']) await app.page.keyboard.press(key)
    await app.page.keyboard.type('T', { delay: 10 })
    await expect(editor.text.locator('p')).toHaveText(['Tne, two', 'three, four'])
  })

  test('half-written messages are gone on with right after the passcode', async ({ launch }) => {
    const standIns = await startStandIns()
    const settings = { passcode: DIGEST, timeout: 1 }
    const app = await launch({ settings, env: standIns.env })
    await enterPasscode(app.page, '1234')
    await openCompanion(app, standIns)
    const message = app.page.getByRole('textbox', { name: /^Message / })
    const question = app.page.getByRole('textbox', { name: 'Ask' })
    for (const field of [message, question]) {
      // The second field is at another address. Going there loads the window anew, so the passcode
      // is needed once more.
      if (field === question) await app.page.goto(`${ORIGIN}/zedazev`)
      if (field === question) await enterPasscode(app.page, '1234')
      await field.click()
      await app.page.keyboard.type('I was ')
      await untilLocked(app)
      await app.page.keyboard.type('1234\nthree four', { delay: 20 })
      // Only the end is checked at first, since the older words may join later. The full sentence
      // below shows that they stand before the new ones.
      await expect(field).toHaveValue(/three four$/, OPENING)
      await app.page.keyboard.type(' five')
      await expect(field).toHaveValue('I was three four five')
    }
    await standIns.server.close()
  })

  test('a sign-in goes on after the lock that falls while its user is in the browser', async ({
    launch,
  }) => {
    const standIns = await startStandIns()
    const settings = { passcode: DIGEST, timeout: 1 }
    const app = await launch({ settings, env: standIns.env })
    await enterPasscode(app.page, '1234')
    await openSignIn(app.page)
    await button(app.page, 'Sign in with Google').click()
    await expect.poll(() => app.openedLinks()).toHaveLength(1)
    // The sign-in page is told in its address where to send the user back. The test needs that
    // target to play the browser's part.
    const redirect = new URL(app.openedLinks()[0] ?? '').searchParams.get('redirect') ?? ''
    await untilLocked(app)
    // The answer arrives while the journal is locked. It has to be kept until the passcode has
    // been entered.
    await fetch(standIns.identity.returnLink(redirect, standIns.users.add({ displayName: 'Ada' })))
    await enterPasscode(app.page, '1234')
    await expect(
      app.page.getByRole('navigation').getByRole('button', { name: 'Ada' }),
    ).toBeVisible()
    await expect(app.page.getByRole('dialog')).toHaveCount(0)
    await standIns.server.close()
  })

  test('nobody need wait for a recording that the lock or a crash has cut off', async ({
    launch,
  }, testInfo) => {
    const converter = testInfo.outputPath('converter')
    const permission = testInfo.outputPath('permission')
    // The script waits for the permission file, then hands its arguments to the real ffmpeg. It
    // also stops waiting when its parent process is gone, so that restarts leave no waiting
    // scripts behind.
    const waiting = `until [ -e '${permission}' ] || ! kill -0 $PPID; do sleep 0.1; done`
    await writeFile(converter, `#!/bin/sh\n${waiting}\nexec '${ffmpeg.path}' "$@"\n`, {
      mode: 0o755,
    })
    const app = await launch({
      fakeMedia: true,
      settings: { passcode: DIGEST, timeout: 1 },
      env: { RIDEVA_FFMPEG: converter },
    })
    await enterPasscode(app.page, '1234')
    const editor = await startEntry(app)
    await editor.addMedia('Record Audio Note')
    await button(app.page, 'Start audio recording').click()
    await expect(button(app.page, 'Done 0:01')).toBeVisible()
    await stayAwayForAMinute(app)
    await app.setFocused(true)
    await enterPasscode(app.page, '1234')
    await editor.type('Written meanwhile')

    // An entry that held up the window so often would be put aside.
    for (let start = 0; start < 4; start++) {
      await app.restart()
      await enterPasscode(app.page, '1234')
      // The text must be there although the recording is still not converted, at each of the four
      // starts.
      await expect(new EntryEditor(app).text).toHaveText('Written meanwhile')
    }
    // Now the conversion may run to its end, and the recording joins the entry that has been open
    // all along.
    await writeFile(permission, '')
    const reopened = new EntryEditor(app)
    await expect(reopened.tiles).toHaveCount(1)
    await reopened.done()
    expect(await storedRows(app.page, 'mediaFilesV1')).toHaveLength(1)
  })

  test('an import goes on behind the lock, and is reported after it', async ({ app, page }) => {
    await enterPasscode(page, '1234')
    const rows = 4000
    const notes = `date,note\n${'2024-05-01,Marigold\n'.repeat(rows)}`
    await (await chooseImport(app, 'notes.csv', notes)).confirm.click()
    await stayAwayForAMinute(app)
    const count = () => page.evaluate(countEntries)
    const early = await count()
    // Shows that the lock fell in the midst of the import. If all 4000 rows were already there,
    // the test would prove nothing.
    expect(early).toBeLessThan(rows)
    await expect.poll(count, { timeout: 60_000 }).toBe(rows)
    expect(await contentOf(page)).not.toContain('Marigold')

    // Watching starts before the passcode, because the notice may come and go right after it.
    const notices = await watchNotices(page)
    await enterPasscode(page, '1234')
    await notices.expectShown('File successfully imported.')
  })

  test('whoever is back before the end of an import sees it go on, and hears of its end', async ({
    app,
    page,
  }) => {
    await enterPasscode(page, '1234')
    const { confirm } = await chooseImport(app, 'notes.csv', 'date,note\n2024-05-01,Marigold\n')
    // Holds the single row back, so that the import is still unfinished when its user returns.
    await page.evaluate(holdEntries)
    await confirm.click()
    await stayAwayForAMinute(app)
    await app.setFocused(true)
    await enterPasscode(page, '1234')
    const dialog = page.getByRole('dialog', { name: 'Import' })
    await expect(dialog).toContainText('notes.csv')
    const notices = await watchNotices(page)
    await page.evaluate('storeEntries()')
    await notices.expectShown('File successfully imported.')
    await expect(dialog).toBeHidden()
  })

  test('a file that is chosen for an import over the lock is imported after it', async ({
    launch,
  }) => {
    const app = await launch({
      settings: { passcode: DIGEST, timeout: 1 },
      env: { RIDEVA_DIALOG_ANSWERS: '' },
    })
    const notes = join(app.files, 'notes.csv')
    await writeFile(notes, 'date,note\n2024-05-01,Marigold\n')
    await enterPasscode(app.page, '1234')
    const opened = app.page.waitForEvent('filechooser')
    await openItem(app.page, 'Import')
    const chooser = await opened
    await stayAwayForAMinute(app)
    await chooser.setFiles(notes)
    const copies = join(app.userData, 'cachedFiles/importer/default')
    // The copy shows that the file was taken in behind the lock. Entering the passcode earlier
    // would test an ordinary import.
    await expect.poll(() => readdir(copies).catch(() => [])).toEqual(['notes.csv'])
    await enterPasscode(app.page, '1234')
    const dialog = app.page.getByRole('dialog', { name: 'Import' })
    await expect(dialog).toContainText('notes.csv')
    const notices = await watchNotices(app.page)
    await dialog.getByRole('button', { name: 'Import' }).click()
    await notices.expectShown('File successfully imported.')
  })

  test('a Word file that the lock has interrupted is made after it', async ({ app, page }) => {
    await enterPasscode(page, '1234')
    await seedEntries(page, [{ date: Date.now(), text: '<p>Marigold</p>' }])
    const target = await startEndlessExport(app)
    await stayAwayForAMinute(app)
    // The lock takes the export's frames away, as they hold the text of entries, and no half-made
    // file is left at the target.
    await expect(page.locator('iframe')).toHaveCount(0)
    expect(existsSync(target)).toBe(false)

    // With the route gone the pages can load. The export must start again by itself and write to
    // the target chosen before, without asking.
    await page.unroute(EXPORT_FRAMES)
    await enterPasscode(page, '1234')
    await expect.poll(() => existsSync(target), { timeout: 60_000 }).toBe(true)
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })

  test('a reset says what it deletes; it stays locked or starts afresh', async ({ app, page }) => {
    // Makes the deletion fail. The reset must then report an error and leave the journal locked,
    // not open it.
    await page.evaluate(() => {
      indexedDB.deleteDatabase = () => {
        throw new Error('The disk is busy')
      }
    })
    await button(page, 'Reset').click()
    await button(page, 'OK').click()
    await expect(page.getByText("There's an error.")).toBeAttached()
    await expect(journal(page)).toHaveCount(0)

    // The new start also gets rid of the replaced deleteDatabase, so the reset below can succeed.
    const restarted = await app.restart()
    await enterPasscode(restarted, '1234')
    await seedEntries(restarted, [{ date: '2024-03-01', text: '<p>Marigold</p>' }])
    await (await startEntry(app)).type('Unsaved text must not hold up the restart')
    await untilLocked(app)
    await expect(passcodeField(restarted)).toBeVisible()
    await restarted.evaluate(holdEntries)
    await button(restarted, 'Reset').click()
    // With storage held, the number of entries is not known yet. Nobody may confirm before the
    // question says what will be lost.
    await expect(button(restarted, 'OK')).toBeDisabled()
    await restarted.evaluate('storeEntries()')
    // One entry is stored; the text that was typed but not saved is mentioned separately.
    await expect(restarted.getByRole('dialog')).toContainText('1 entries: Delete forever?')
    await expect(restarted.getByRole('dialog')).toContainText('Unsaved Changes')
    await button(restarted, 'OK').click()
    await expect(restarted.getByRole('heading', { name: 'Welcome to Rideva!' })).toBeVisible()
    await expect(passcodeField(restarted)).toHaveCount(0)
    // Nothing that the application kept for coming back after a lock may outlive the reset.
    const kept = await restarted.evaluate(() => Object.keys(sessionStorage))
    expect(kept.filter((key) => key.startsWith('rideva'))).toEqual([])
  })
})
