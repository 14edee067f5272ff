/*
 * Runs the journal's host code against real files and a real child process, and judges it by what
 * its channels answer and what is left on disk. An installation keeps one user data folder while
 * hosts are started and ended over it, so whatever a later start knows must have come from files.
 * Tests mostly fill a copy, quit, then damage, remove or swap files, and start again. The number
 * given to `openCopy` stands for what the browser's database claims to hold: 0 for an empty one,
 * otherwise the number of its last change. Quitting first matters wherever a test touches
 * `rows.mdb` itself.
 */
import { fork } from 'node:child_process'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createTestContext } from '@host/app/testing/testContext'
import type { OpenedCopy } from '@shared/channels/journal'
import type { ArgumentOf, RequestChannel, ResultOf } from '@shared/channels/table'
import { CHANGES_PER_RUN, EARLIER_RELEASE } from '@shared/journal/copyRules.js'
import type { CopiedRow } from '@shared/journal/followedDatabase'
import { open } from 'lmdb'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startJournal } from './startJournal'

// With `spy`, the real functions still run and their calls are recorded. One test below needs the
// process that `fork` returned, another makes `rm` and `rename` fail.
vi.mock('node:child_process', { spy: true })
vi.mock('node:fs/promises', { spy: true })

/**
 * The name matters: `startJournal` lets an earlier release's copies count as proof of former rows
 * for 'main' alone.
 */
const database = 'main'

/** An installation whose host can be started again. */
function createInstallation() {
  // Taken once and laid over the context of each start, so that channels and handlers are new
  // every time while folder and platform stay the same.
  const { userDataFolder, platform } = createTestContext()
  const path = (...names: string[]) => join(userDataFolder, ...names)
  mkdirSync(platform.app.databaseFolder)
  // Tests look for this text to recognise the files that were set aside. While the folder exists,
  // a start also has no reason to put an earlier release's spare in its place.
  writeFileSync(join(platform.app.databaseFolder, 'log'), 'as the browser left it')

  async function start() {
    const context = { ...createTestContext(), userDataFolder, platform }
    await startJournal(context)
    // Registered for each host that has started, so its process ends even if the test fails
    // halfway. A test that quits by itself therefore quits twice.
    onTestFinished(async () => void (await context.quit()))
    const invoke = <C extends RequestChannel>(channel: C, argument: ArgumentOf<C>) =>
      context.channels.invoke(channel, argument) as Promise<ResultOf<C>>
    return {
      quit: context.quit,
      reset: context.reset,
      invoke,
      open: (number: number) => invoke('renderer->main:openCopy', { database, number }),
      // A null number means that the copy is still being made. The handler then leaves out the
      // pause of 200 ms that it otherwise takes before answering.
      write: (run: number, number: number | null, rows: CopiedRow[]) =>
        invoke('renderer->main:writeCopy', { database, run, number, rows }),
      rows: () => invoke('renderer->main:readCopy', { database }),
    }
  }

  /** Copies these rows in a run of its own, and answers the number of its last change. */
  async function copy(...rows: CopiedRow[]): Promise<number> {
    const host = await start()
    const { run } = (await host.open(0)) as OpenedCopy
    // Numbers grow across runs because each run has a range of its own: two rows written in run 3
    // end at 3 * CHANGES_PER_RUN + 2.
    const number = run * CHANGES_PER_RUN + rows.length
    await host.write(run, number, rows)
    await host.quit()
    return number
  }
  return { path, platform, start, copy }
}

/**
 * Serves as a value that makes files large, and in one test as a key beyond what the copy can
 * take.
 */
const long = 'x'.repeat(3000)
/**
 * About 1.5 million characters in all, enough to spread over many pages of the file.
 */
const manyRows = Array.from({ length: 500 }, (_, id): CopiedRow => ['entriesV1', id, long + id])

test('the copy tells which database has lost something, whatever the clock says', async () => {
  const { start, copy, path } = createInstallation()
  const number = await copy(['entriesV1', 'a', 'A'], ['tagWordsV1', 7, 'seven'])

  const host = await start()
  // The database is three changes ahead within the same run, as when the last ones never reached
  // the copy. That is no loss.
  expect(await host.open(number + 3)).toMatchObject({ copied: number, isWhole: true, lost: null })
  // Opened again by the same host, it goes on in the same run.
  const { run } = (await host.open(number + 3)) as OpenedCopy
  // Null deletes a row. The highest id must still come back as 7 below, although no row has it any
  // more, so that a deleted id can be told from a free one.
  await host.write(run, run * CHANGES_PER_RUN, [
    ['entriesV1', 'a', null],
    ['tagWordsV1', 7, null],
  ])
  for (const name of ['former-1', 'former-1b', 'former-1c']) mkdirSync(path('journal', name))
  // An empty database is lost, and so is one whose number is from before the latest run. The
  // second opening shares the folder of the first, which is why the listing below gains one name
  // and loses the oldest.
  for (const lost of [0, number]) {
    const opened = await host.open(lost)
    expect(opened).toMatchObject({ lost: { highestIds: { tagWordsV1: 7 } } })
    const folder = opened?.lost?.folder ?? ''
    expect(readFileSync(join(folder, 'log'), 'utf8')).toBe('as the browser left it')
  }
  expect(await host.rows()).toEqual([])
  const former = readdirSync(path('journal')).filter((name) => name.startsWith('former'))
  expect(former).toEqual(['former-1b', 'former-1c', expect.stringMatching(/^former-2/)])
})

test('a database stays lost until it has been filled again, however often that is cut short', async () => {
  const { start, copy, path } = createInstallation()
  // A backup was copied over the folder, and the browser's later changes lie among its files.
  const mixed = (await copy(['entriesV1', 'a', 'A'])) + 5 * CHANGES_PER_RUN
  // Beside the mark of the start that copied, this makes two, so the next start distrusts the
  // databases. It also leaves a single mark behind, so the second round finds the loss by what the
  // copy remembers, not by the marks.
  writeFileSync(path('journal', 'started-backup'), '')
  let run = 0
  const folders = new Set<string | undefined>()
  // Both hosts quit without `copiesAreWhole`, as if the refill had been cut short. The name in
  // `refilling` leads the second one back to the folder of the first.
  for (let starts = 0; starts < 2; starts++) {
    const host = await start()
    const opened = await host.open(mixed)
    expect(opened?.lost).toBeTruthy()
    folders.add(opened?.lost?.folder)
    run = opened?.run ?? 0
    await host.quit()
  }
  // The others hold what was left by a refill.
  expect(folders.size).toBe(1)
  const host = await start()
  // A number from the run that the last opening began shows that the refill got through.
  expect(await host.open(run * CHANGES_PER_RUN)).toMatchObject({ lost: null })
  await host.invoke('renderer->main:copiesAreWhole', undefined)
  // `copiesAreWhole` has removed `refilling`, so a new loss gets a folder of its own.
  expect((await host.open(0))?.lost?.folder).not.toBe([...folders][0])
})

test('an older copy that was put back alone is made whole from the database', async () => {
  const { start, copy, path } = createInstallation()
  const later = (await copy(['entriesV1', 'a', 'A'])) + 5 * CHANGES_PER_RUN
  // Read before the next start changes the file, so that the same old copy can be put back a
  // second time.
  const copied = readFileSync(path('journal', 'rows.mdb'))
  let host = await start()
  // Five runs ahead is more than a few missing changes: the copy lacks whole runs, so it has to be
  // filled again from the database.
  expect(await host.open(later)).toMatchObject({ isWhole: false, lost: null })
  await host.quit()

  // In a backup of a release that made no marks, the database was put back as well.
  writeFileSync(path('journal', 'rows.mdb'), copied)
  const file = open<string, string[]>({
    path: path('journal', 'rows.mdb'),
    noSubdir: true,
    encoding: 'string',
  })
  const state = JSON.parse(file.get([database]) ?? '') as object
  // `JSON.stringify` leaves out a key whose value is undefined, so the stored state has no
  // `isMarked` at all.
  await file.put([database], JSON.stringify({ ...state, isMarked: undefined }))
  await file.close()
  host = await start()
  // The same number was right above. The absent `isMarked` alone turns the answer into a loss.
  expect(await host.open(later)).toMatchObject({ lost: {} })
})

test('a folder that was copied over another is right, however much the other had been used', async () => {
  const { start, copy, path } = createInstallation()
  const number = await copy(['entriesV1', 'a', 'A'])
  // Another computer goes on with the folder as well, and writes more in as many starts.
  cpSync(path('journal'), path('other'), { recursive: true })
  // This start renames the mark in `journal`, while `other` keeps the former name. Copying `other`
  // back thus brings two marks together, though each folder had one.
  await copy(['entriesV1', 'b', 'B'])
  // Stands for pictures named by ids of either database, which a mixed folder must not keep.
  mkdirSync(path('thumbnailFiles'))

  cpSync(path('other'), path('journal'), { recursive: true })
  const host = await start()
  expect(existsSync(path('thumbnailFiles'))).toBe(false)
  // By its number this database would pass, being five changes ahead in the same run, much like
  // the three in the first test. The second mark is what gives it away.
  expect(await host.open(number + 5)).toMatchObject({ lost: {} })
  expect(await host.rows()).toEqual([['entriesV1', 'a', 'A']])
  const { run } = (await host.open(number + 5)) as OpenedCopy
  await host.quit()
  expect(await (await start()).open(run * CHANGES_PER_RUN)).toMatchObject({ lost: null })
})

test('a restored journal is as old as its last change, whichever database is found lost', async () => {
  const { start, copy } = createInstallation()
  const host = await start()
  const misc = { database: 'misc', number: 0 }
  const { run } = (await host.invoke('renderer->main:openCopy', misc)) as OpenedCopy
  const rows: CopiedRow[] = [['places', 1, 'home']]
  await host.invoke('renderer->main:writeCopy', { ...misc, run, number: run, rows })
  await host.quit()
  // 'misc' was copied before this moment and 'main' after it, so the date of the last change to
  // 'misc' alone would be too early.
  const since = Date.now()
  await copy(['entriesV1', 'a', 'A'])

  const opened = await (await start()).invoke('renderer->main:openCopy', misc)
  expect(opened?.lost?.date).toBeGreaterThanOrEqual(since)
})

test('a database that an earlier release wrote is right, and so are its deletions', async () => {
  const { start, copy, path } = createInstallation()
  const number = await copy(['entriesV1', 'a', 'A'])
  mkdirSync(path('journalCopies'))
  const host = await start()
  // The copy has the very number of the database, yet it does not count as whole while
  // `journalCopies` exists.
  expect(await host.open(number)).toMatchObject({ isWhole: false, lost: null })
  expect(await host.open(EARLIER_RELEASE)).toMatchObject({ isWhole: false, lost: null })
  await host.invoke('renderer->main:copiesAreWhole', undefined)
  expect(existsSync(path('journalCopies'))).toBe(false)
})

test('until there is a copy, a lost database comes back from what an earlier release kept', async () => {
  const { start, path, platform } = createInstallation()
  const { databaseFolder } = platform.app
  // The text in each spare names its date, which shows later which of them was put back.
  const keep = (date: number) => {
    mkdirSync(path('journalCopies', `spare-${date}`, 'leveldb'), { recursive: true })
    writeFileSync(path('journalCopies', `spare-${date}`, 'leveldb', 'log'), `kept ${date}`)
  }
  const log = () => readFileSync(join(databaseFolder, 'leveldb', 'log'), 'utf8')
  keep(1)
  keep(2)
  // A start puts a spare back only where the database folder is missing.
  rmSync(databaseFolder, { recursive: true })
  let host = await start()
  expect(log()).toBe('kept 2')

  // The browser finds damage in that one, and begins an empty database.
  await expect(host.open(0)).rejects.toThrow('Start Rideva again')
  await host.quit()
  host = await start()
  expect(log()).toBe('kept 1')
  // Both spares have been used, so there is nothing more to promise.
  await expect(host.open(0)).rejects.toThrow('and so is its copy')
})

test('a backup of an earlier release that was copied over newer files is not mixed with them', async () => {
  const { start, path, platform } = createInstallation()
  const present = (name: string) => join(platform.app.databaseFolder, 'leveldb', name)
  const kept = (name: string) => path('journalCopies', 'spare-1', 'leveldb', name)
  const remaining = () => readdirSync(present('')).sort()
  // Database and spare begin with the same files. Later steps differ only in `9.log` and in the
  // content of `3.log`.
  for (const place of [present, kept]) {
    mkdirSync(place(''), { recursive: true })
    for (const name of ['3.log', 'MANIFEST-2']) writeFileSync(place(name), 'earlier')
  }
  writeFileSync(present('9.log'), 'later')
  // After a crash the earlier release's own database is ahead of the spare.
  writeFileSync(present('3.log'), 'earlier and more')
  // `3.log` differs from the spare's, so the database has gone on by itself and `9.log` belongs to
  // it.
  await (await start()).quit()
  expect(remaining()).toEqual(['3.log', '9.log', 'MANIFEST-2'])

  // Now the spare's files are found unchanged beside a newer one, the sign of a backup copied
  // over. The folder is cleared and the spare put back, without `9.log`.
  writeFileSync(present('3.log'), 'earlier')
  await (await start()).quit()
  expect(remaining()).toEqual(['3.log', 'MANIFEST-2'])
})

test.each<[string, (content: Buffer) => Buffer]>([
  ['cut short', (content) => content.subarray(0, content.length / 2)],
  ['emptied', () => Buffer.alloc(0)],
  ['overwritten', (content) => Buffer.alloc(content.length, 7)],
  ['without its first pages', (content) => content.fill(0, 0, 5 * 4096)],
  // It then seems to need more memory than there is.
  ['overwritten in its second page', (content) => content.fill(0xa5, 4096, 4608)],
])('a copy that is %s is made anew, unless the database is lost too', async (_, damage) => {
  const { start, copy, path, platform } = createInstallation()
  const number = await copy(...manyRows)
  const file = path('journal', 'rows.mdb')
  const damaged = damage(readFileSync(file))
  writeFileSync(file, damaged)
  let host = await start()
  expect(await host.open(number)).toMatchObject({ isWhole: false, lost: null })
  await host.quit()

  // The start above has made the copy anew, so the damage must be done again.
  writeFileSync(file, damaged)
  host = await start()
  // The copy comes up empty and so does the database, but the `.begun` file tells that there were
  // rows. Without a spare, starting again would not help, and the message says to restore a
  // backup.
  await expect(host.open(0)).rejects.toThrow('The journal is damaged, and so is its copy')
  expect(platform.abortMessage).toContain('Restore')
})

test('a copy that a backup program has read while it was written is made anew', async () => {
  const { start, copy, path } = createInstallation()
  const file = path('journal', 'rows.mdb')
  await copy(...manyRows)
  // 0x8000 bytes are the first eight pages of 4096. Joined below to the rest of a later state,
  // they give a file whose halves never existed together.
  const begin = readFileSync(file).subarray(0, 0x8000)
  const number = await copy(...manyRows)
  writeFileSync(file, Buffer.concat([begin, readFileSync(file).subarray(0x8000)]))
  expect(await (await start()).open(number)).toMatchObject({ isWhole: false, lost: null })
})

test('what is left of a journal outlasts any number of starts', async () => {
  const { start, copy, path } = createInstallation()
  await copy(['entriesV1', 'a', 'A'])
  rmSync(path('journal', 'rows.mdb'))
  const left = () => readdirSync(path('journal')).filter((name) => name.startsWith('former'))
  // Unlike the first test, where old folders made way for a new one, a refusal keeps them without
  // limit: after the fifth start there are five.
  for (let starts = 1; starts <= 5; starts++) {
    const host = await start()
    // The latest start keeps only the empty database that the one before began.
    await expect(host.open(0)).rejects.toThrow(`is in ${path('journal')}. `)
    await host.quit()
    expect(left()).toHaveLength(starts)
  }
})

test('a journal of which nothing is left is missed once, where there was one', async () => {
  const { start, path, platform } = createInstallation()
  const lose = (...names: string[]) => {
    for (const name of names) rmSync(path(name), { recursive: true, force: true })
    rmSync(platform.app.databaseFolder, { recursive: true, force: true })
  }
  // Nothing has been written by a window yet, so missing folders mean a first start and not a
  // loss.
  lose()
  const first = await start()
  writeFileSync(path('settings.bin'), '')
  await first.reset()
  await first.quit()
  lose()
  // The journal folder is still there, which is enough for a start without a complaint.
  await (await start()).quit()

  lose('journal')
  // The folder is made just before the error is thrown. That is why the next start, on the line
  // below, goes through and begins an empty journal.
  await expect(start()).rejects.toThrow('The journal is gone')
  expect(await (await start()).open(0)).toMatchObject({ copied: 0, lost: null })
})

test('a copy that hangs keeps neither the host from ending nor the last change from being copied', async () => {
  const { start, copy } = createInstallation()
  const number = await copy(['entriesV1', 'a', 'A'])
  let host = await start()
  const { run } = (await host.open(number)) as OpenedCopy
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // SIGSTOP halts the process of the latest start without ending it, so calls to it stay
  // unanswered and no exit is reported.
  vi.mocked(fork).mock.results.at(-1)?.value.kill('SIGSTOP')
  // Not awaited, since the halted process cannot answer. Writing and quitting must both be under
  // way when the time is moved on.
  const written = host.write(run, run * CHANGES_PER_RUN + 1, [['entriesV1', 'b', 'B']])
  const ended = host.quit()
  vi.advanceTimersByTime(60_000)
  await ended
  expect(await written).toBe(true)

  host = await start()
  await host.open(run * CHANGES_PER_RUN + 1)
  expect(await host.rows()).toHaveLength(2)
})

test('a row whose key is too long for the copy keeps no other one out of it', async () => {
  const { start } = createInstallation()
  const host = await start()
  const { run } = (await host.open(0)) as OpenedCopy
  await host.write(run, 1, [
    ['entriesV1', long, 'A'],
    ['entriesV1', 'b', 'B'],
  ])
  expect(await host.rows()).toEqual([['entriesV1', 'b', 'B']])
})

test('a copy that has lost some of its rows is not taken for the journal', async () => {
  const { start, copy, path } = createInstallation()
  await copy(...Array.from({ length: 3000 }, (_, id): CopiedRow => ['entriesV1', id, `Day ${id}`]))
  const file = path('journal', 'rows.mdb')
  // Overwrites 64 KiB from the ninth page of 4096 bytes on. The beginning stays intact, so the
  // damage lies further in, unlike most cases above.
  writeFileSync(file, readFileSync(file).fill('Z', 0x8000, 0x18000))
  await expect((await start()).open(0)).rejects.toThrow('and so is its copy')
  expect(existsSync(`${file}.damaged`)).toBe(true)
})

test('the copy keeps room for the next rows, which may come when the disk is full', async () => {
  const { start, path } = createInstallation()
  const host = await start()
  const { run } = (await host.open(0)) as OpenedCopy
  const size = () => statSync(path('journal', 'rows.mdb')).size
  await host.write(run, run * CHANGES_PER_RUN, [['entriesV1', 'a', 'A']])
  const before = size()
  // The rows bring about 1.5 million characters, and the file must not grow: their room was taken
  // beforehand.
  await host.write(run, run * CHANGES_PER_RUN + 1, manyRows)
  expect(size()).toBe(before)
})

test('a copy that cannot be opened for another reason is left as it is', async () => {
  const { start, copy, path } = createInstallation()
  const number = await copy(['entriesV1', 'a', 'A'])
  // Nobody can open a folder as a file, as with one that another program has locked.
  rmSync(path('journal', 'rows.mdb-lock'))
  mkdirSync(path('journal', 'rows.mdb-lock'))
  // The start itself succeeds, because it leaves a failed connection for later calls to report.
  // The opening is what rejects.
  await expect((await start()).open(number)).rejects.toThrow()
  rmSync(path('journal', 'rows.mdb-lock'), { recursive: true })
  const host = await start()
  // Had the failure been taken for damage, the copy would have been replaced and `copied` would be
  // 0.
  expect(await host.open(number)).toMatchObject({ copied: number })
  expect(await host.rows()).toEqual([['entriesV1', 'a', 'A']])
})

test('nothing counts as saved while the folder has another name', async () => {
  const { start, path } = createInstallation()
  const host = await start()
  // Until the copy is open, its process may make the folder anew.
  await host.open(0)
  const hasRoom = () => host.invoke('renderer->main:hasRoomToSave', undefined)
  const renamed = `${path()}-renamed`
  renameSync(path(), renamed)
  expect(await hasRoom()).toBe(false)
  // A new folder under the old name must not pass either: the browser still writes to the renamed
  // one.
  mkdirSync(path())
  expect(await hasRoom()).toBe(false)
  rmSync(path(), { recursive: true })
  renameSync(renamed, path())
  expect(await hasRoom()).toBe(true)
})

test('after a reset nothing is copied until the database is new', async () => {
  const { start, copy, path } = createInstallation()
  const number = await copy(['entriesV1', 'a', 'A'])
  const host = await start()
  const { run } = (await host.open(number)) as OpenedCopy
  await host.reset()
  expect(readdirSync(path('journal'))).toEqual([])
  // Refused before anything is written, because the reset has set `isDeleted`.
  expect(await host.write(run, null, [['entriesV1', 'b', 'B']])).toBe(false)
  // A number above 0 means that the window still has its old database, whose rows must not return
  // to the copy.
  expect(await host.open(number)).toBeNull()
  // The 0 lifts the ban. The reset also took the `.begun` file, so an empty database is not
  // mistaken for a lost one.
  expect(await host.open(0)).toMatchObject({ copied: 0, lost: null })
  expect(await host.rows()).toEqual([])
})

test('files that another program has open hold up neither the journal nor a reset', async () => {
  const { start, copy, path } = createInstallation()
  await copy(['entriesV1', 'a', 'A'])
  const host = await start()
  const links = path('journal', 'links')
  // Fails for `links` alone. Other removals really happen, as the reset depends on them.
  vi.mocked(rm).mockImplementation(async (target, options) => {
    if (target === links) throw new Error('in use')
    rmSync(target, options)
  })
  onTestFinished(() => void vi.mocked(rm).mockReset())
  await host.invoke('renderer->main:copiesAreWhole', undefined)
  // Must follow the start, which renames the mark and would use up this one failure. Here it hits
  // the setting aside of the lost files: the loss is still reported, with an empty folder name.
  vi.mocked(rename).mockRejectedValueOnce(new Error('in use'))
  expect(await host.open(0)).toMatchObject({ lost: { folder: '' } })
  await host.reset()
  expect(readdirSync(path('journal'))).toEqual(['links'])
})
