/*
 * Drives JournalCopies over real files in a temporary folder, with two fixture runs in place of
 * the browser. A test lays down a run, lets settle or renew make a spare of it, then spoils or
 * removes files and compares what comes back byte for byte. The calls keep the host's order:
 * settle before the browser would open the journal, renew after it has closed.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import { expect, test, vi } from 'vitest'
import { JournalCopies } from './journalCopies'

// Between its four looks at a damaged journal, lookRepeatedly waits 300, 600 and 900 ms. Without
// this mock, that adds 1.8 seconds each time.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

type Run = 'earlier' | 'later'

/** The fixtures are what the browser left of one journal after two runs. */
const filesAfter = (run: Run) => contentOf(new URL(`fixtures/${run}`, import.meta.url).pathname)

/**
 * Latin1 turns each byte into one character and back, so binary files survive the round trip and
 * can be compared as strings.
 */
function contentOf(folder: string): Record<string, string> {
  return Object.fromEntries(
    readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'latin1')]),
  )
}

function createJournal() {
  const root = temporaryFolder()
  const databases = join(root, 'IndexedDB')
  const journal = join(databases, 'app_window_0.indexeddb.leveldb')
  const copiesFolder = join(root, 'copies')
  const copies = new JournalCopies(databases, 'app://window', copiesFolder)
  return {
    copies,
    databases,
    copiesFolder,
    path: (name: string) => join(journal, name),
    content: () => contentOf(journal),
    named: (kind: string) => readdirSync(copiesFolder).filter((name) => name.startsWith(kind)),
    /** Leaves the files as a run of the browser would, which keeps what need not change. */
    run(run: Run) {
      mkdirSync(journal, { recursive: true })
      const [before, after] = [contentOf(journal), filesAfter(run)]
      for (const name of Object.keys({ ...before, ...after })) {
        if (before[name] === after[name]) continue
        // A spare may share this file through a link. Writing in place would change the spare too,
        // while removing the name first leaves its content alone.
        rmSync(join(journal, name), { force: true })
        if (name in after) writeFileSync(join(journal, name), after[name]!, 'latin1')
      }
    },
    // Changes one bit of the middle byte and keeps the length, so a check of sizes alone does not
    // notice. It writes in place, so linked names change as well.
    flipBit(name: string) {
      const bytes = readFileSync(join(journal, name))
      bytes[bytes.length >> 1]! ^= 1
      writeFileSync(join(journal, name), bytes)
    },
  }
}

type Journal = ReturnType<typeof createJournal>

// The cases fail at different points. A missing or short table contradicts the manifest, but a
// flipped bit in a table shows only in the comparison with the spare, as readDatabase looks no
// further than a table's size.
test.each<[string, (journal: Journal) => void]>([
  ['a bit of the log', (journal) => journal.flipBit('000009.log')],
  ['a bit of the manifest', (journal) => journal.flipBit('MANIFEST-000007')],
  ['a bit of a table', (journal) => journal.flipBit('000008.ldb')],
  ['the end of the log', ({ path }) => writeFileSync(path('000009.log'), '')],
  ['the end of a table', ({ path }) => writeFileSync(path('000005.ldb'), '')],
  ['a table', ({ path }) => rmSync(path('000005.ldb'))],
  ['the content of the pointer', ({ path }) => writeFileSync(path('CURRENT'), '')],
  ['the pointer', ({ path }) => rmSync(path('CURRENT'))],
  ['everything', ({ databases }) => rmSync(databases, { recursive: true })],
  ['its place to an older journal', (journal) => journal.run('earlier')],
])('a journal that has lost %s is as the last run left it', async (_, lose) => {
  const journal = createJournal()
  expect(await journal.copies.settle()).toBeNull()
  journal.run('earlier')
  await journal.copies.renew()
  journal.run('later')
  await journal.copies.renew()
  expect(await journal.copies.settle()).toBeNull()

  expect(await journal.copies.isJournalLost()).toBe(false)
  lose(journal)
  expect(await journal.copies.isJournalLost()).toBe(true)
  // Had renew accepted the damaged journal, it would have replaced the only good spare, and the
  // next settle would have nothing to put back.
  await expect(journal.copies.renew()).rejects.toThrow()
  expect(await journal.copies.settle()).toMatchObject({
    folder: expect.stringContaining('damaged'),
  })
  expect(journal.content()).toEqual(filesAfter('later'))
  expect(await journal.copies.settle()).toBeNull()
  // The spare stays after it was put back, because restore removes it only when an earlier one is
  // left.
  expect([journal.named('spare'), journal.named('damaged')]).toMatchObject([[{}], [{}]])
})

test('a log is missed although the manifest already counts its changes', async () => {
  const journal = createJournal()
  journal.run('later')
  writeFileSync(journal.path('000009.log'), filesAfter('earlier')['000006.log']!, 'latin1')
  const content = journal.content()
  await journal.copies.renew()
  // The count of changes does not fall here, so only the file list can tell. The manifest's first
  // log, 9, is listed as 000009.log even when missing, and is then compared with the spare.
  rmSync(journal.path('000009.log'))
  await journal.copies.settle()
  expect(journal.content()).toEqual(content)
})

test('without a spare, a damaged journal is left as it is', async () => {
  const journal = createJournal()
  journal.run('later')
  journal.flipBit('000009.log')
  const damaged = journal.content()
  await expect(journal.copies.settle()).rejects.toThrow('Nothing was changed')
  expect(journal.content()).toEqual(damaged)
})

test('a journal that the system does not let the host read is no damaged one', async () => {
  const journal = createJournal()
  journal.run('later')
  await journal.copies.renew()
  // Reading fails for everyone, as it does for a file that another program has locked.
  rmSync(journal.path('000009.log'))
  // A folder under the log's name makes reading fail with EISDIR, which isRefusal takes for a
  // refusal by the system, so nothing is restored.
  mkdirSync(journal.path('000009.log'))
  await expect(journal.copies.settle()).rejects.toThrow('EISDIR')
  expect(journal.named('damaged')).toEqual([])
})

test('what a crash cuts short at the end of the log is no damage', async () => {
  const journal = createJournal()
  journal.run('earlier')
  await journal.copies.renew()
  journal.run('later')
  const log = readFileSync(journal.path('000009.log'))
  // The spare is still that of the earlier run, so the shortened log is not measured against a
  // longer copy of itself.
  writeFileSync(journal.path('000009.log'), log.subarray(0, -5))
  expect(await journal.copies.settle()).toBeNull()
})

test('if a spare turns out to be damaged itself, the one before it follows', async () => {
  const journal = createJournal()
  journal.run('earlier')
  await journal.copies.renew()
  // After a crash, nothing has read this journal as a whole yet.
  journal.run('later')
  // Unlike renew, settle keeps the previous spare beside the new one.
  await journal.copies.settle()
  expect(journal.named('spare')).toHaveLength(2)

  // Newest first: restoring the later spare also uses it up, so the second loss falls back to the
  // earlier one.
  for (const run of ['later', 'earlier'] as const) {
    rmSync(journal.databases, { recursive: true })
    await journal.copies.settle()
    expect(journal.content()).toEqual(filesAfter(run))
  }
})

test('a table that was only linked after a crash is copied at the next clean quit', async () => {
  const journal = createJournal()
  journal.run('earlier')
  // This spare shares its tables with the journal, as settle passes the database folder as a
  // source to link from.
  await journal.copies.settle()
  journal.run('later')
  await journal.copies.renew()
  // If the table were still linked, this would damage the spare too, and no intact one would be
  // left.
  journal.flipBit('000005.ldb')
  await journal.copies.settle()
  expect(journal.content()).toEqual(filesAfter('later'))
})

test('a journal that the browser has moved to other files is left alone', async () => {
  const journal = createJournal()
  journal.run('later')
  await journal.copies.renew()
  rmSync(journal.databases, { recursive: true })
  const moved = join(journal.databases, 'app_window_0', 'main')
  cpSync(new URL('fixtures/later/CURRENT', import.meta.url).pathname, moved)
  // Only settle looks for unknown files, and the two calls below rely on what it found. Otherwise
  // they would take the journal for lost.
  expect(await journal.copies.settle()).toBeNull()
  expect(await journal.copies.isJournalLost()).toBe(false)
  await journal.copies.renew()
  expect(readdirSync(journal.databases)).toEqual(['app_window_0'])

  // Once that one is gone as well, the spare is all there is.
  rmSync(moved)
  // The empty folder that remains no longer counts as a moved journal, so settle restores again.
  await journal.copies.settle()
  expect(journal.content()).toEqual(filesAfter('later'))
})

test('long texts come back too; a reset leaves nothing to come back', async () => {
  const journal = createJournal()
  journal.run('later')
  const longText = join(journal.databases, 'app_window_0.indexeddb.blob', '1', '00', '2')
  cpSync(journal.path('CURRENT'), longText)
  await journal.copies.renew()
  // The first loss leaves the database's counters equal to the spare's. Only then are long texts
  // compared, which is how the missing one is noticed.
  for (const lost of [longText, journal.databases]) {
    rmSync(lost, { recursive: true })
    await journal.copies.settle()
    expect(readFileSync(longText, 'utf8')).toBe(filesAfter('later').CURRENT)
  }

  await journal.copies.delete()
  rmSync(journal.databases, { recursive: true })
  // With neither spare nor database, settle sees a journal that was never begun, not a lost one.
  expect(await journal.copies.settle()).toBeNull()
})
