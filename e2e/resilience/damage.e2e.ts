/*
 * Writes entries in the running application, then damages or removes the browser's database, the
 * copy kept beside it under "journal", or both, and checks what the next read or start brings
 * back. A separate process writes the copy from the numbered changes in the database. Tests that
 * rely on the copy wait with `copied` until it has caught up, and those about a copy that lags
 * behind freeze its process with `stopCopying`. `acceptNotice` checks on the way that the user was
 * told of a restored journal.
 */
import { execFileSync } from 'node:child_process'
import { cpSync, mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { watchNotices } from '../data/dataTab'
import { editEntry, EntryEditor, startEntry, writeEntry } from '../editor/entryEditor'
import { expect, ORIGIN, test, type App } from '../harness'
import { seedEntries } from '../views/seed'
import { flipBit, journalFiles, profile, tearPage } from './damages'
import { storedRows } from '../editor/storedRows'
import { localEntries, photoFiles, type Written } from './journalContents'
import { browserPid } from './killing'

/** The window compares the journal with its copy some seconds after the start. */
const SLOW = { timeout: 40_000 }

/**
 * Part of the notice about a copy that cannot be written. One test checks both that it stays away
 * and that it comes.
 */
const CANNOT_WRITE = 'It may be full or read-only.'

const notice = (app: App) => app.page.getByRole('dialog', { name: 'Journal restored' })
const texts = async (app: App) => (await localEntries(app.page)).map(({ text }) => text)

/** What has just been written reaches the copy within a moment, but not before the next line. */
async function copied(app: App): Promise<void> {
  // The number of the latest change: keys come in ascending order, so the last is the highest. An
  // empty store gives NaN, which equals nothing, so `copied` needs at least one change to succeed.
  const number = () =>
    app.page.evaluate(async () => {
      const opening = indexedDB.open('main')
      await new Promise((resolve) => (opening.onsuccess = resolve))
      const reading = opening.result.transaction('changes').objectStore('changes').getAllKeys()
      await new Promise((resolve) => (reading.onsuccess = resolve))
      // A connection left open would block a later deletion or upgrade of the database.
      opening.result.close()
      return Number(reading.result.at(-1))
    })
  const opened = async () =>
    (await app.invoke('renderer->main:openCopy', { database: 'main', number: await number() }))
      ?.copied
  // The number is read again for the comparison. If a change comes in between, the two differ and
  // the poll goes round once more.
  await expect.poll(async () => (await opened()) === (await number())).toBe(true)
}

/**
 * Once this returns, the entry is in the database and in the copy, so either may be damaged.
 */
async function add(app: App, text: string): Promise<void> {
  await seedEntries(app.page, [{ date: Date.now(), text }])
  await copied(app)
}

/** As when the browser finds damage while they are open. */
async function loseDatabases({ page }: App): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Storage.clearDataForOrigin', { origin: ORIGIN, storageTypes: 'indexeddb' })
}

/** From now on, the copy gets nothing of what is saved. Gives its process. */
function stopCopying(app: App): number {
  // Looks among the direct children of the application for the one whose command line has this
  // word. Without a match pgrep fails and execFileSync throws.
  const children = ['-P', String(app.host.pid), '-f', 'copyProcess']
  const copyProcess = Number(execFileSync('pgrep', children, { encoding: 'utf8' }))
  // A stopped process stays alive but does nothing, so the application sees no exit to react to.
  process.kill(copyProcess, 'SIGSTOP')
  return copyProcess
}

/** The browser loses its databases before the copy has any of what `work` has saved. */
async function loseWhatIsSaved<T>(app: App, work: () => Promise<T>): Promise<T> {
  // The order makes the gap: the copy stops, `work` saves, the databases go, and only then may the
  // copy go on.
  const copyProcess = stopCopying(app)
  try {
    const result = await work()
    await loseDatabases(app)
    return result
  } finally {
    // The application would wait for it when it quits.
    process.kill(copyProcess, 'SIGCONT')
  }
}

/**
 * The click waits for the notice, so this fails if the user is not told.
 */
async function acceptNotice(app: App): Promise<void> {
  await notice(app).getByRole('button', { name: 'OK' }).click()
  await expect(notice(app)).toBeHidden()
}

/**
 * These act on LevelDB's files while the application is down. The log holds the latest writes,
 * CURRENT names the manifest in use, and the manifest lists the tables. The last one takes the
 * browser's whole profile away.
 */
const DAMAGES: Record<string, (app: App) => void> = {
  'a torn page': (app) => tearPage(journalFiles(app, /\d\.log$/).at(-1)!, 0.98),
  'an empty pointer': (app) => writeFileSync(journalFiles(app, /CURRENT$/)[0]!, ''),
  'a missing list of files': (app) =>
    journalFiles(app, /MANIFEST-/).forEach((path) => rmSync(path)),
  'another browser': (app) => rmSync(profile(app), { recursive: true }),
}

test('after a crash, nothing that was saved goes with the database, and the user is told', async ({
  app,
}) => {
  test.slow()
  // Grows with each round, so the third damage has to leave three entries with their photos,
  // including those that were already restored before.
  const entries: Written[] = []
  for (const [damage, inflict] of Object.entries(DAMAGES)) {
    await test.step(damage, async () => {
      const text = `Before ${damage}`
      const photo = damage.replaceAll(' ', '-')
      await writeEntry(app, text, { media: await photoFiles(app, [photo]) })
      entries.push({ text, photos: [photo] })
      // Without this, the crash could come before the copy has the new entry.
      await copied(app)
      // A negative number addresses the whole process group, so the browser's helper processes end
      // too and nothing is closed in an orderly way.
      process.kill(-(await browserPid(app)), 'SIGKILL')
      await app.quit('SIGKILL')
      inflict(app)
      await app.start()
      await acceptNotice(app)
      // localEntries gives the entries by text, so "Before a missing list of files" comes ahead of
      // "Before a torn page", although it was written later.
      expect(await localEntries(app.page)).toEqual(
        entries.toSorted((one, other) => one.text.localeCompare(other.text)),
      )
    })
  }
  await app.restart()
  // Waiting for an entry first gives the next check its meaning: on a window that is still
  // loading, the notice would be hidden anyway.
  await expect(app.page.getByText(entries[0]!.text)).toBeVisible()
  await expect(notice(app)).toBeHidden()
})

const TRIAL = '--enable-features=IdbSqliteOnDiskRollout:stage/UseSqliteForNewStores'

test('the journal follows when the browser changes the format of its databases', async ({
  app,
}) => {
  test.slow()
  // The variable belongs to the whole test process, so its earlier value is put back even if a
  // round fails.
  const { RIDEVA_BROWSER_ARGS: before = '' } = process.env
  const added: string[] = []
  await app.quit()
  // Without a profile, the first round has to make its databases anew, with the feature switched
  // on.
  rmSync(profile(app), { recursive: true })
  try {
    // On, off, on, off: the format changes three times, and before each round adds its entry,
    // those of the earlier rounds must be there. The last round begins with "Entry 0" to "Entry
    // 2".
    for (const [index, trial] of [TRIAL, '', TRIAL, ''].entries()) {
      process.env.RIDEVA_BROWSER_ARGS = `${before} ${trial}`
      await app.start()
      await expect.poll(() => texts(app)).toEqual(added)
      added.push(`Entry ${index}`)
      await add(app, added[index]!)
      await app.quit()
    }
  } finally {
    process.env.RIDEVA_BROWSER_ARGS = before
  }
})

test('a backup that is copied over the folder brings back what it held', async ({ app }) => {
  await add(app, 'Earlier')
  await app.quit()
  const backup = join(app.files, 'backup')
  // cpSync throws on a socket, and one may be left in the folder.
  const filter = (path: string) => !path.endsWith('.sock')
  cpSync(app.userData, backup, { recursive: true, filter })
  await app.start()
  await add(app, 'Later')
  await app.quit()

  // This replaces files of the same name but removes none, so files written since the backup stay
  // between the old ones.
  cpSync(backup, app.userData, { recursive: true })
  await app.start()
  await acceptNotice(app)
  expect(await texts(app)).toEqual(['Earlier'])
  // The restored journal also has to take new entries and keep them over a restart.
  await add(app, 'Again')
  await app.restart()
  expect(await texts(app)).toEqual(['Again', 'Earlier'])
})

test('an entry that a backup lacks returns from its unsaved edit with its photos', async ({
  app,
}) => {
  await add(app, 'Earlier')
  await app.quit()
  const backup = join(app.files, 'backup')
  const filter = (path: string) => !path.endsWith('.sock')
  // The backup knows "Earlier" only. Both the entry "Later" and its edit come after it.
  cpSync(app.userData, backup, { recursive: true, filter })
  await app.start()
  const [removed, kept, added] = await photoFiles(app, ['removed', 'kept', 'added'])
  await writeEntry(app, 'Later', { media: [removed!, kept!] })
  const editor = await editEntry(app, 'Later')
  // A click on a tile takes its photo out of the entry, here the one called "removed".
  await editor.tiles.first().click()
  await expect(editor.tiles).toHaveCount(1)
  await editor.attach(added!)
  await editor.type(', and more')
  const draft = () => app.invoke('renderer->main:retrieveDraft', 'entry')
  // The draft is stored a little after the typing, and the kill must not come before it.
  await expect.poll(draft).toContain('and more')
  await app.quit('SIGKILL')

  cpSync(backup, app.userData, { recursive: true })
  await app.start()
  // The editor opens by itself with the draft, and "Done" saves it as an entry although its
  // original is gone. The photos are the two that the edit had at the end.
  await (await new EntryEditor(app).ready()).done()
  expect(await localEntries(app.page)).toEqual([
    { text: 'Earlier', photos: [] },
    { text: 'Later, and more', photos: ['added', 'kept'] },
  ])
})

test('an edit whose save a backup undoes is open again, and replaces what the backup holds', async ({
  app,
}) => {
  await writeEntry(app, 'Old')
  await app.quit()
  const backup = join(app.files, 'backup')
  const filter = (path: string) => !path.endsWith('.sock')
  cpSync(app.userData, backup, { recursive: true, filter })
  await app.start()
  const [photo] = await photoFiles(app, ['photo'])
  const editor = await editEntry(app, 'Old')
  await editor.type(', and more')
  await editor.choose('Activity', 'Cycling')
  await editor.attach(photo!)
  // The text is saved by the time that the photo is not.
  const store = join(app.userData, 'incomingFiles')
  // With a plain file at this path, nothing can be stored below it, so the photo fails.
  writeFileSync(store, '')
  await editor.button('Done').click()
  // The alert shows that the save got as far as the photo. The kill then leaves it half done.
  await expect(editor.dialog.getByRole('alert')).toBeVisible()
  await app.quit('SIGKILL')
  // Otherwise the photo would fail again when the reopened editor saves.
  rmSync(store)

  cpSync(backup, app.userData, { recursive: true })
  await app.start()
  const reopened = await new EntryEditor(app).ready()
  await expect(reopened.text).toHaveText('Old, and more')
  await reopened.done()
  expect(await localEntries(app.page)).toEqual([{ text: 'Old, and more', photos: ['photo'] }])
  // The stored row has the chosen activity as `mood`, and there is one row, not an old and a new
  // one.
  expect(await storedRows(app.page, 'entriesV1')).toMatchObject([{ mood: 5 }])
})

/** The browser stores it in a file of its own, unless it can be compressed. */
const longText = () =>
  Array.from({ length: 30_000 }, () => Math.random().toString(36).slice(2, 9)).join(' ')

const FILE_DAMAGES: Record<string, (path: string) => void> = {
  'a missing file': (path) => rmSync(path),
  'only zeros': (path) => writeFileSync(path, Buffer.alloc(statSync(path).size)),
  'a torn page': (path) => tearPage(path, 0.5),
}

test('a long text whose file is damaged comes back, and harms no other entry', async ({ app }) => {
  test.slow()
  // 30,000 words of up to seven random characters come to about 240,000 characters with the
  // spaces.
  const long = longText()
  await add(app, long)
  await add(app, 'Short')
  for (const [damage, inflict] of Object.entries(FILE_DAMAGES)) {
    await test.step(damage, async () => {
      await app.quit()
      const files = journalFiles(app, /\.blob[/\\]/)
      // Without files, the damage would do nothing and the round would pass without having tested
      // anything.
      expect(files).not.toEqual([])
      files.forEach(inflict)
      await app.start()
      await expect(app.page.getByText('Short')).toBeVisible()
      await expect(app.page.getByText(long.slice(0, 20))).toBeVisible()
      // Reading the table throws while the text's file is still damaged. The empty list lets the
      // poll go on until it is mended.
      const read = async () => (await texts(app).catch(() => [])).sort()
      await expect.poll(read, SLOW).toEqual(['Short', long].sort())
    })
  }
})

test('a journal that the browser can neither read nor begin anew is back at the next start', async ({
  app,
}) => {
  await add(app, 'First')
  await app.restart()
  const long = longText()
  await add(app, long)
  await app.quit('SIGKILL')
  // The browser then takes the latest of the old rows, but not their text, for those of its new databases.
  journalFiles(app, /CURRENT$/).forEach((path) => rmSync(path))
  // This start is expected to fail. What counts is that the process ends and what it has printed.
  await app.start().catch(() => {})
  await app.host.exited
  expect(app.host.output).toContain('Start Rideva again to bring it back')

  await app.start()
  await expect(notice(app)).toBeVisible()
  expect((await texts(app)).sort()).toEqual(['First', long].sort())
})

test('a long text that is lost before it is copied harms no other entry, and the user is told', async ({
  app,
}) => {
  await add(app, 'Earlier')
  // The long text that follows stays out of the copy, so once its file is removed there is nothing
  // to bring it back from.
  const copyProcess = stopCopying(app)
  await seedEntries(app.page, [{ date: Date.now(), text: longText() }])
  const ended = app.quit('SIGKILL')
  // SIGKILL also ends a stopped process, so it cannot go on and write the text after all. The end
  // of the application is awaited only afterwards.
  process.kill(copyProcess, 'SIGKILL')
  await ended
  journalFiles(app, /\.blob[/\\]/).forEach((path) => rmSync(path))
  await app.start()
  await acceptNotice(app)
  // A list asks for exactly this many options, so the lost entry must not be left behind as an
  // empty one.
  await expect(app.page.getByRole('option')).toHaveText([/Earlier/])
  expect(await texts(app)).toEqual(['Earlier'])
  await app.restart()
  await expect(app.page.getByRole('option')).toHaveText([/Earlier/])
  await expect(notice(app)).toBeHidden()
})

test('long texts that no view has read come back as well', async ({ app }) => {
  const long = longText()
  // Forty days from 1 January to 9 February 2020. The three oldest have long texts, far from the
  // latest entries.
  const days = Array.from({ length: 40 }, (_, day) => ({
    date: Date.UTC(2020, 0, day + 1),
    text: day < 3 ? `${day} ${long}` : `Day ${day}`,
  }))
  await seedEntries(app.page, days)
  await add(app, 'Latest')
  // Taken while the files are whole, as the measure for what has to come back.
  const before = await texts(app)
  await app.quit()
  journalFiles(app, /\.blob[/\\]/).forEach((path) => rmSync(path))
  await app.start()
  // Until then the table cannot be read as a whole.
  await expect.poll(() => texts(app).catch(() => []), SLOW).toEqual(before)
  await expect(app.page.getByText('Latest')).toBeVisible()
})

test('damage deep in the database shows as soon as the browser reads it, and is mended', async ({
  app,
}) => {
  await add(app, 'Earlier')
  // The browser writes a table at the next start.
  await app.restart()
  await add(app, 'Later')
  await app.quit()
  // The tables are changed by a bit and not removed, so the database can still open, and the
  // damage shows when the changed part is read.
  journalFiles(app, /\.ldb$/).forEach(flipBit)
  await app.start()
  await acceptNotice(app)
  expect(await texts(app)).toEqual(['Earlier', 'Later'])
  await expect(app.page.getByText('Later')).toBeVisible()
})

test('an editor saves its text although the browser has deleted the journal', async ({ app }) => {
  await add(app, 'Earlier')
  const editor = await startEntry(app)
  await editor.type('Later')
  // The editor is open with unsaved text at this moment, so "Done" meets a database that is gone.
  await loseDatabases(app)
  await editor.done()
  await acceptNotice(app)
  expect(await texts(app)).toEqual(['Earlier', 'Later'])
})

test('the last changes outlast the database, although its copy did not have them yet', async ({
  app,
}) => {
  const word = () => Math.random().toString(36).slice(2, 9)
  // About 96,000 characters, inserted below in one go instead of key by key.
  const long = Array.from({ length: 12_000 }, word).join(' ')
  await add(app, 'Edited')
  await add(app, 'Deleted')
  const before = await loseWhatIsSaved(app, async () => {
    const edited = await editEntry(app, 'Edited')
    await edited.type('Again ')
    await edited.attach(...(await photoFiles(app, ['photo'])))
    await edited.done()
    const deleted = await editEntry(app, 'Deleted')
    await deleted.button('Delete').click()
    await deleted.answer('Delete forever?', 'Delete Forever')
    await deleted.gone()
    const added = await startEntry(app)
    await app.page.keyboard.insertText(long)
    await added.addTag('Travel')
    await added.done()
    const saved = await localEntries(app.page)
    // Two entries, one of them with a photo: the edit, the deletion and the addition have all been
    // saved before the databases go.
    expect(saved.map(({ photos }) => photos.length).sort()).toEqual([0, 1])
    return saved
  })
  // Opening an entry makes the window read from the database, which brings the loss to light.
  await app.page.getByRole('option').first().click()
  await acceptNotice(app)
  // Compares with what was read before the loss, so "Deleted" must not return from the older copy
  // either.
  expect(await localEntries(app.page)).toEqual(before)
  await expect(app.page.getByRole('option').getByText('Travel')).toBeVisible()
})

const ENDS: Record<string, (app: App) => Promise<void>> = {
  'a quit': (app) => app.quit(),
  // A crash leaves no time to finish, so this waits until the resumed copy has three rows:
  // "Earlier", "First" and "Second".
  async 'a crash'(app) {
    const copied = () =>
      app.invoke('renderer->main:readCopyDigests', { database: 'main', table: 'entriesV1' })
    await expect.poll(async () => (await copied()).length).toBe(3)
    await app.quit('SIGKILL')
  },
}

// Unlike the test before, nothing is opened in the window after the loss. The changes have to be
// safe without it.
for (const [end, reach] of Object.entries(ENDS)) {
  test(`the last changes outlast a database that nothing reads again before ${end}`, async ({
    app,
  }) => {
    await add(app, 'Earlier')
    await loseWhatIsSaved(app, async () => {
      // The copy is busy with the first when the second comes.
      await writeEntry(app, 'First')
      await writeEntry(app, 'Second')
    })
    await reach(app)
    await app.start()
    await acceptNotice(app)
    expect(await texts(app)).toEqual(['Earlier', 'First', 'Second'])
  })
}

test('what an earlier release wrote into an empty journal joins what was lost before', async ({
  app,
}) => {
  await add(app, 'Earlier')
  // As its database looks once this release has opened it.
  await app.page.evaluate(async () => {
    const opening = indexedDB.open('main')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    // Both stores change in one transaction, so that the rows and the list of changes fit
    // together.
    const writing = opening.result.transaction(['entriesV1', 'changes'], 'readwrite')
    const entries = writing.objectStore('entriesV1')
    const reading = entries.getAll()
    // The row is read into memory before the store is cleared, and serves as the pattern for the
    // new one. The requests are made inside this handler because a transaction without pending
    // requests commits by itself.
    reading.onsuccess = () => {
      entries.clear()
      entries.add({ ...reading.result[0], jId: 'another', text: 'Later' })
      writing.objectStore('changes').clear()
      writing.objectStore('changes').add({ id: 2, table: '', keys: [] })
    }
    // The kill below must not come before the commit.
    await new Promise((resolve) => (writing.oncomplete = resolve))
    opening.result.close()
  })
  await app.quit('SIGKILL')
  await app.start()
  await acceptNotice(app)
  expect(await texts(app)).toEqual(['Earlier', 'Later'])
})

test('a database opens that this release has only made, and an earlier one filled', async ({
  app,
}) => {
  await add(app, 'Earlier')
  await app.page.evaluate(async () => {
    const opening = indexedDB.open('main')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const writing = opening.result.transaction('changes', 'readwrite')
    // The entry stays, but no change tells of it.
    writing.objectStore('changes').clear()
    await new Promise((resolve) => (writing.oncomplete = resolve))
    opening.result.close()
  })
  await app.quit('SIGKILL')
  // With the copy gone too, the entry can only come from the database itself.
  rmSync(join(app.userData, 'journal/rows.mdb'))
  await app.start()
  expect(await texts(app)).toEqual(['Earlier'])
})

test('a copy that is damaged under way is made anew in silence, and one that cannot be written is told', async ({
  app,
}) => {
  const copy = join(app.userData, 'journal/rows.mdb')
  const notices = await watchNotices(app.page)
  const place = { database: 'main', table: 'entriesV1' }
  await add(app, 'Earlier')

  // Stopping it first makes sure that it writes nothing more, and the kill leaves the file free to
  // be damaged.
  process.kill(stopCopying(app), 'SIGKILL')
  writeFileSync(copy, 'damaged')
  await seedEntries(app.page, [{ date: Date.now(), text: 'Later' }])
  const rows = () => app.invoke('renderer->main:readCopyDigests', place)
  // Two rows mean that the new copy was made from the whole database: with the latest change alone
  // it would have one.
  await expect.poll(async () => (await rows()).length, SLOW).toBe(2)
  expect(await notices.shown()).not.toContain(CANNOT_WRITE)

  process.kill(stopCopying(app), 'SIGKILL')
  rmSync(copy)
  // A folder in place of the file makes writing the copy impossible.
  mkdirSync(copy)
  await seedEntries(app.page, [{ date: Date.now(), text: 'Last' }])
  await notices.expectShown(CANNOT_WRITE)
})

/**
 * Both leave neither a readable database nor a usable copy.
 */
const LOSSES: Record<string, (app: App) => void> = {
  'a copy that is damaged as well'(app) {
    rmSync(profile(app), { recursive: true })
    writeFileSync(join(app.userData, 'journal/rows.mdb'), 'damaged')
  },
  'no copy yet'(app) {
    DAMAGES['a missing list of files']?.(app)
    rmSync(join(app.userData, 'journal'), { recursive: true })
  },
}

for (const [loss, inflict] of Object.entries(LOSSES)) {
  test(`no empty journal takes the place of one that is lost with ${loss}`, async ({ app }) => {
    await add(app, 'Earlier')
    await app.quit()
    inflict(app)
    await app.start().catch(() => {})
    // The start has to end in failure with a message. Opening an empty journal instead would hide
    // the loss.
    expect(await app.host.exited).toBe(1)
    expect(app.host.output).toContain('The journal is damaged, and so is its copy')
  })
}

test('a journal that is gone with its copy is missed once', async ({ app }) => {
  await add(app, 'Earlier')
  await app.quit()
  for (const path of [profile(app), join(app.userData, 'journal')])
    rmSync(path, { recursive: true })
  // The first start refuses and says so. The second accepts the loss and begins with an empty
  // journal, so the user is not locked out for good.
  await expect(app.start()).rejects.toThrow('The journal is gone')
  await app.start()
  expect(await texts(app)).toEqual([])
})
