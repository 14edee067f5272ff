/*
 * Ends the application in the middle of writing, recording, attaching or saving, starts it again
 * and checks what the reopened editor holds. Most tests follow one path: fill the editor, wait
 * until the draft has reached the disk, stop the processes, start anew and compare. The wait is
 * either a second's pause or a poll on files in the draftFiles folder, and the kill must come
 * after it. Other tests make the draft unreadable or unwritable, move the data folder away, or
 * reload just the editor's frame.
 */
import { existsSync } from 'node:fs'
import {
  cp,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  truncate,
  writeFile,
} from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import {
  editEntry,
  EntryEditor,
  photoFromParis,
  startEntry,
  writeEntry,
} from '../editor/entryEditor'
import { holdEntries, storedRows } from '../editor/storedRows'
import { expect, test, type App } from '../harness'
import { DAMAGES } from './damages'
import { browserPid } from './killing'

/** No more than this may be lost, so the writer pauses for as long. */
const SECOND = 1000

/** The host waits for the window then. */
const LOG_OUT = 'the end of the desktop session'

/**
 * Each key completes the title of a test, and each function resolves once the application has
 * ended, so that the test can start it again.
 */
const ENDS: Record<string, (app: App) => Promise<unknown>> = {
  'a crash of the host': (app) => app.quit('SIGKILL'),
  async 'a crash of the browser'(app) {
    // A negative number sends the signal to the whole process group, so the browser's child
    // processes in that group die with it.
    process.kill(-(await browserPid(app)), 'SIGKILL')
    // The host ends by itself after its browser is gone. Starting before that would leave two
    // hosts on one data folder.
    await app.host.exited
  },
  [LOG_OUT]: (app) => app.quit('SIGTERM'),
  async 'a power cut, and on another computer'(app) {
    const copy = join(app.files, 'copy')
    // Sockets and locks mean nothing without their processes.
    const filter = (path: string) => !/Singleton|\.sock$/.test(path)
    // The copy is made while everything still runs, so it holds what had reached the files by then
    // and nothing that is written during the shutdown.
    await cp(app.userData, copy, { recursive: true, filter })
    process.kill(-(await browserPid(app)), 'SIGKILL')
    await app.host.exited
    // Processes that are just dying may still put files into the folder, which makes a removal
    // fail. The retries bridge that.
    await rm(app.userData, { recursive: true, maxRetries: 5 })
    await rename(copy, app.userData)
    // Chromium's lock is a link whose target names a host and a process. This one names another
    // computer, as if the folder had been brought from there while in use.
    await symlink('another-computer-1', join(app.userData, 'browser', 'SingletonLock'))
  },
}

for (const [name, end] of Object.entries(ENDS)) {
  test(`what was written until a second before ${name} is open again`, async ({ app }) => {
    let editor = await startEntry(app)
    await editor.type('today')
    await editor.attach(await photoFromParis(app.files))
    await editor.choose('Activity', 'Cycling')
    // The menu gives it back, and sets the caret where it was.
    await expect(editor.text).toBeFocused()
    // With the caret at the start, the next words land before the first one. This leaves the caret
    // in the middle of the text when the end comes.
    await app.page.keyboard.press('Home')
    await editor.type('Dear diary, ')
    await editor.button('Tags').click()
    // No Enter follows, so the tag is still unfinished input when the application ends, and has to
    // come back all the same.
    await app.page.getByLabel('Add a tag').pressSequentially('half-typed')
    if (name !== LOG_OUT) await delay(SECOND)
    await end(app)

    await app.start()
    editor = await new EntryEditor(app).ready()
    await expect(editor.text).toHaveText('Dear diary, today')
    await expect(editor.button('Tags: half-typed')).toBeVisible()
    await expect(editor.tiles).toHaveCount(1)
    // Otherwise it would be given up after a few more ends like this one.
    await expect.poll(() => existsSync(join(app.userData, 'draftFiles/entry.openings'))).toBe(false)
    // Nothing sets the caret here. The words land between "Dear diary, " and "today" just if the
    // draft brought its position back too.
    await editor.type('I rode ')
    await editor.button('Close').click()
    await editor.answer('Unsaved Changes', 'Save')
    await editor.gone()
    expect(await storedRows(app.page, 'entriesV1')).toMatchObject([
      { text: '<p dir="auto">Dear diary, I rode today</p>', mood: 5 },
    ])
    expect(await storedRows(app.page, 'mediaFilesV1')).toHaveLength(1)

    // A further start shows that saving has used the draft up: the entry is in the list and no
    // editor opens.
    await app.restart()
    await expect(app.page.getByRole('option')).toContainText('I rode today')
    await expect(app.page.getByRole('dialog')).toHaveCount(0)
  })
}

for (const end of ['SIGTERM', 'SIGKILL'] as const) {
  test(`what is typed for the next entry while one is being saved outlasts ${end}`, async ({
    app,
    page,
  }) => {
    await writeEntry(app, 'Zero')
    const editor = await startEntry(app)
    await editor.type('One')
    // Writing to the journal is held back from here, so the entry is still being saved when the
    // next words are typed.
    await page.evaluate(holdEntries)
    // Spreading the string gives three single keys, T, w and o, after the four named ones.
    for (const key of ['Control+s', 'Tab', 'Tab', 'Enter', ...'Two']) await page.keyboard.press(key)
    await delay(SECOND)
    await app.quit(end)

    await app.start()
    const reopened = await new EntryEditor(app).ready()
    // The first entry had not been stored, so neither part may be dropped: both come back in one
    // draft.
    await expect(reopened.text).toHaveText('OneTwo')
  })

  test(`what is being recorded for an entry outlasts ${end}`, async ({ launch }) => {
    const app = await launch({ fakeMedia: true })
    const editor = await startEntry(app)
    await editor.addMedia('Record Audio Note')
    const button = (name: string | RegExp) => app.page.getByRole('button', { name })
    await button('Start audio recording').click()
    // The button is awaited but not clicked. The recording is at least three seconds long and
    // still running when the application ends.
    await expect(button(/^Done 0:0[3-9]$/)).toBeVisible()
    await app.quit(end)

    await app.start()
    const reopened = await new EntryEditor(app).ready()
    await expect(reopened.tiles).toHaveCount(1)
    await reopened.done()
    expect(await storedRows(app.page, 'mediaFilesV1')).toHaveLength(1)
    // Once the entry is saved, the draft's own copies of its media have to be cleared away.
    await expect.poll(() => readdir(join(app.userData, 'draftFiles/editor'))).toEqual([])
  })
}

test('files that were being copied into an entry at a crash are copied again, or named if they are gone', async ({
  app,
}) => {
  const writtenAt = async (name: string) => {
    const stats = await stat(join(app.userData, 'draftFiles', name)).catch(() => null)
    // A missing file counts as written at 0, so its first appearance is later than any real time
    // it is compared with.
    return stats?.mtimeMs ?? 0
  }
  const paths = ['film.mp4', 'gone.mp4'].map((name) => join(app.files, name))
  for (const path of paths) {
    await writeFile(path, '')
    // Growing an empty file gives it 200 MiB without writing them here. Copying that much takes
    // long enough for the kill to fall in the middle.
    await truncate(path, 200 * 1024 * 1024)
  }
  const editor = await startEntry(app)
  await editor.type('Dear diary')
  await delay(SECOND)
  // The draft already exists because of the text. Its time is taken before the files are chosen,
  // so that an earlier write is not mistaken for the one that mentions them.
  const before = await writtenAt('entry.bin')
  await app.answerDialog(...paths)
  await editor.addMedia('Select from File')
  for (const name of ['entry.bin', 'awaited.bin']) {
    // Polling every 10 ms notices the write soon, while the copying is still under way.
    await expect.poll(() => writtenAt(name), { intervals: [10] }).toBeGreaterThan(before)
  }
  await app.quit('SIGKILL')
  // With its source gone, the second file cannot be copied again, so one tile and one name in the
  // alert are expected.
  await rm(paths[1]!)

  await app.start()
  const reopened = await new EntryEditor(app).ready()
  await expect(reopened.tiles).toHaveCount(1)
  await expect(reopened.dialog.getByRole('alert')).toContainText('gone.mp4')
  await reopened.done()
  expect(await storedRows(app.page, 'mediaFilesV1')).toHaveLength(1)
})

test('a photo that was taken but not used yet outlasts a crash, unless it was refused', async ({
  launch,
}) => {
  const app = await launch({ fakeMedia: true })
  const kept = join(app.userData, 'draftFiles/editor/recording/00000000.image')
  const button = (name: string) => app.page.getByRole('button', { name, exact: true })
  const takePhoto = async (editor: EntryEditor) => {
    await editor.addMedia('Take Photo / Video')
    await button('Take photo').click()
    await expect(button('Use Photo')).toBeVisible()
    // The photo has to be on the disk before the test goes on, as the button can show before the
    // file is written.
    await expect.poll(() => existsSync(kept)).toBe(true)
  }
  await takePhoto(await startEntry(app))
  // The photo alone is not enough: the kill also waits for the draft that the next start opens.
  await expect.poll(() => existsSync(join(app.userData, 'draftFiles/entry.bin'))).toBe(true)
  await app.quit('SIGKILL')

  await app.start()
  const reopened = await new EntryEditor(app).ready()
  await expect(reopened.tiles).toHaveCount(1)
  await takePhoto(reopened)
  await button('Retake').click()
  // Refusing the photo removes its file, so a later crash has nothing to bring back.
  await expect.poll(() => existsSync(kept)).toBe(false)
})

test('a photo that was removed just before a crash stays removed', async ({ app }) => {
  const editor = await startEntry(app)
  await editor.type('Dear diary')
  await editor.attach(await photoFromParis(app.files))
  // The pause lets a draft that includes the photo reach the disk, which is the state a lost
  // removal would fall back to.
  await delay(SECOND)
  await editor.button('Remove Photo 1').click()
  const copies = () => readdir(join(app.userData, 'draftFiles/editor'))
  // Polling every millisecond puts the kill as close as possible to the moment when the copy is
  // gone.
  await expect.poll(copies, { intervals: [1] }).toEqual([])
  await app.quit('SIGKILL')

  await app.start()
  const reopened = await new EntryEditor(app).ready()
  await expect(reopened.tiles).toHaveCount(0)
  // The photo has a date that the editor offers to take over. That question must not come back
  // without the photo.
  await expect(reopened.button('Yes'), 'to take over its date').toHaveCount(0)
  await reopened.done()
})

test('keys that come faster than a busy computer takes them do not hold the draft up', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.text.evaluate((text) =>
    text.addEventListener('keydown', () => {
      // Each key blocks the page for 100 ms, so the 80 keys below need about eight seconds, far
      // longer than it takes to send them.
      const end = performance.now() + 100
      while (performance.now() < end);
    }),
  )
  const letters = 'a'.repeat(80)
  const keyboard = await page.context().newCDPSession(page)
  // The keys are sent at once, without waiting for one another. Those still pending at the kill
  // are rejected, which settling them all tolerates.
  const typing = Promise.allSettled(
    [...letters].map((text) =>
      keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key: text, text }),
    ),
  )
  const draft = join(app.userData, 'draftFiles', 'entry.bin')
  await expect.poll(() => existsSync(draft)).toBe(true)
  const { mtimeMs } = await stat(draft)
  // A second, later write shows that the draft is renewed while keys are still queued, not just
  // once at the first of them.
  await expect.poll(async () => (await stat(draft)).mtimeMs).toBeGreaterThan(mtimeMs)
  await app.quit('SIGKILL')
  await typing

  await app.start()
  const { text } = await new EntryEditor(app).ready()
  const kept = await text.innerText()
  // The letters are all alike, so this says that the text is an unbroken run of them. The bounds
  // below add that more than one was kept, and that the kill came before the last.
  expect(letters).toContain(kept)
  expect(kept.length).toBeGreaterThan(1)
  expect(kept.length).toBeLessThan(letters.length)
})

test('a crash just after the editor took the words that were typed before it was there doubles none', async ({
  app,
  page,
}) => {
  // The promise's function runs at once and replaces this empty function, so calling it later lets
  // the held requests go.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // While these requests wait, the real editor cannot load, and the keys go to the plain field
  // that stands in for it.
  await page.route('**/ziduruve3/word/*', (route) => released.then(() => route.continue()))
  await page.getByRole('button', { name: 'New Entry' }).first().click()
  const field = page.getByRole('textbox', { name: 'Editor' })
  await expect(field).toBeFocused()
  await page.keyboard.type('Dear diar')
  // The last letter comes just before, and then the computer is busy for longer than the draft may wait.
  await field.evaluate((early: HTMLTextAreaElement) =>
    window.addEventListener(
      'blur',
      ({ target }) => {
        // The listener sits on the window and sees other elements lose focus as well. Just the
        // early field is meant. Capturing is needed because blur does not bubble.
        if (target !== early) return
        early.value += 'y'
        // Setting a value from a script fires no event, so the page would not learn of the added
        // letter without this one.
        early.dispatchEvent(new InputEvent('input'))
        const end = performance.now() + 700
        while (performance.now() < end);
      },
      { capture: true },
    ),
  )
  release()
  await expect(new EntryEditor(app).text).toHaveText('Dear diary')
  // No pause comes before the kill, so it may fall before a draft of the editor's own text has
  // been written.
  await app.quit('SIGKILL')

  await app.start()
  const editor = await new EntryEditor(app).ready()
  await expect(editor.text).toHaveText('Dear diary')
})

test('a draft that cannot be read is reported, and holds nothing up', async ({ app }) => {
  await (await startEntry(app)).type('Dear diary')
  await delay(SECOND)
  await app.quit('SIGKILL')
  const draft = join(app.userData, 'draftFiles', 'entry.bin')
  // The first 20 bytes stay and the rest become zeros, so the file exists and has its full length
  // but lost its content.
  await writeFile(draft, (await readFile(draft)).fill(0, 20))

  const page = await app.start()
  await expect(page.locator('.snackbarView.visible')).toContainText('Unsaved Changes')
  // An entry is begun and saved after the report, which shows that the broken draft blocks
  // neither.
  await (await startEntry(app)).done()
})

test('a draft that cannot be written is reported, and outlasts the page', async ({ app, page }) => {
  const drafts = join(app.userData, 'draftFiles')
  await rm(drafts, { recursive: true, force: true })
  // A plain file where the folder belongs makes every write below it fail, even for root, whom
  // permissions would not stop.
  await writeFile(drafts, '')
  const editor = await startEntry(app)
  await editor.type('Dear diary')
  await expect(page.locator('.snackbarView.visible')).toContainText('Unable to write to the disk')
  await editor.type(', today')
  // Nothing could be written to the drafts folder, so the text that returns after the reload
  // cannot come from there.
  await page.reload()
  await editor.ready()
  await expect(editor.text).toHaveText('Dear diary, today')
})

test('who goes on writing after the data folder was renamed is told, and can move it back', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await editor.type('Dear diary')
  await delay(SECOND)
  const renamed = `${app.userData}-renamed`
  // The application keeps running with the old path, which leads nowhere from now on.
  await rename(app.userData, renamed)
  await editor.type(', today')
  await expect(page.locator('.snackbarView.visible')).toContainText('Unable to write to the disk')
  // A later start there could not read it.
  expect(existsSync(join(app.userData, 'draftFiles'))).toBe(false)

  // The browser may create the folder again between the two steps, and a rename onto a folder with
  // content fails. Both steps are then repeated together.
  await expect(async () => {
    // The browser makes its cache anew.
    await rm(app.userData, { recursive: true, force: true })
    await rename(renamed, app.userData)
  }).toPass()
  await editor.type(' I rode')
  await delay(SECOND)
  await app.quit('SIGKILL')
  await app.start()
  await expect((await new EntryEditor(app).ready()).text).toHaveText('Dear diary, today I rode')
})

test('reloading the frame leaves the text as it was', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('Speling')
  // The script runs in the frame that holds the text, so that frame alone reloads and the page
  // around it stays.
  await editor.text.evaluate(() => location.reload())
  // Saving has to be impossible until the frame is back, or an entry could be stored without its
  // text.
  await expect(editor.button('Done')).toBeDisabled()
  await editor.ready()
  await editor.type(' and more')
  await editor.done()
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    { text: '<p dir="auto">Speling and more</p>' },
  ])
})

test('a window that is closed at the first key keeps it', async ({ app, page }) => {
  const editor = await startEntry(app)
  await editor.type('a')
  // The guard is up before the draft is written. Without it, the question on closing comes too late.
  await expect.poll(() => existsSync(join(app.userData, 'draftFiles', 'entry.bin'))).toBe(true)
  await app.invoke('renderer->main:handle', { key: 'setClosable', closable: true })
  // This key comes right before the closing, with no wait for the draft, and must still be in the
  // text at the next start.
  await editor.type('b')
  await page.close({ runBeforeUnload: true })
  await app.host.exited

  const reopened = await app.start()
  const kept = await new EntryEditor(app).ready()
  await kept.type('c')
  await expect(kept.text).toHaveText('abc')
  await reopened.close({ runBeforeUnload: true })
  // The reopened window holds unsaved text and asks before it closes. Cancelling keeps it open.
  await kept.answer('Unsaved Changes', 'Cancel')
})

test('an entry opens again also where damage shows only while the window reads', async ({
  app,
}) => {
  await writeEntry(app, 'Dear diary')
  // It writes a new log, and makes a table of the last one.
  await app.restart()
  await (await editEntry(app, 'Dear diary')).type('at last')
  await delay(SECOND)
  await app.quit('SIGKILL')
  // The number has no effect for this kind, which flips one bit in the middle of each table. The
  // application has to be stopped first, as it is here.
  DAMAGES['a damaged table']!(app, 0.5)

  await app.start()
  // The long timeout leaves time for the damage to be found and the journal to be restored before
  // the entry opens with its draft.
  await expect(new EntryEditor(app).text).toContainText('at last', { timeout: 40_000 })
})
