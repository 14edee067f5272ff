/*
 * Runs `moveJournal` against an in-memory IndexedDB and a simulated host. Writes, copies and
 * deletions sent over the bridge change the path set `stored`, so a test can compare the files
 * with the rows that name them. `beforeFileMove` is awaited ahead of each copy, where a test can
 * change the database or halt the move midway. The setup before each test empties the tables and
 * paths and links one target of each kind.
 */
import 'fake-indexeddb/auto'
import type { JournalSource, LinkedAccount, MediaFileV2 } from '@shared/journal/records'
import { input } from '@shared/journal/testing/fixture'
import { addEntryV1, saveEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { journalIsCopied } from '@window/services/copy/keepCopies'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { moveJournal } from './moveJournal'

// Decides whether the old files may be deleted; true unless a test says otherwise.
vi.mock('@window/services/copy/keepCopies', () => ({ journalIsCopied: vi.fn() }))
// Whatever entry is asked for, its full text is 'one'. The test with the second computer counts on
// that.
vi.mock('../remote/fullEntry', () => ({
  fetchEntryInFull: (_: string, id: number) => db.entriesV2.update(id, { text: 'one' }),
}))

/** The paths of the host's files. */
const stored = new Set<string>()
const beforeFileMove = vi.fn()

vi.spyOn(bridge, 'invoke').mockImplementation(async (channel, json) => {
  const request = JSON.parse(json as string)
  // The argument picks the fields: 'From' reads `prefixesFrom` and `nameFrom`, while an empty one
  // reads `prefixes` and `name`.
  const path = (end: string) => [...request[`prefixes${end}`], request[`name${end}`]].join('/')
  if (channel.includes('moveFromEditor')) stored.add(`incomingFiles/${path('')}`)
  // The result tells whether the file was there; `moveJournal` looks among the stored files only
  // if it was not.
  if (channel.includes('deletePersistedIncoming')) return stored.delete(`incomingFiles/${path('')}`)
  // `endsWith` keeps this apart from `deletePersistResources`, which clears a whole folder,
  // carries no name and is merely answered with true here.
  if (channel.endsWith('deletePersistResource')) stored.delete(`files/${path('')}`)
  if (!channel.endsWith('copyPersistedFile')) return true
  await beforeFileMove()
  // Fails without adding anything when the source is absent, and otherwise leaves both paths, as a
  // copy does.
  return stored.has(path('From')) && Boolean(stored.add(path('To')))
})

const target = (src: JournalSource | '') => ({ src, linkedAccountId: `${src}-t` }) as LinkedAccount
const fileOf = ({ fileName }: MediaFileV2) => `incomingFiles/mediaFilesV2/sync-t/${fileName}`
const texts = async (table: string) => (await db.table(table).toArray()).map(({ text }) => text)

/**
 * The tag equals the text, so each differently worded entry has a tag of its own, and a leftover
 * tag shows which entry it came from.
 */
function write(text: string, day: number, photos = 0) {
  const entry = input({ text, tags: [text], entryDate: new Date(2024, 0, day) })
  return saveEntryV1(db, '', null, entry, hostMediaStore(), { added: Array(photos).fill('a.jpg') })
}

beforeEach(async () => {
  stored.clear()
  beforeFileMove.mockReset()
  vi.mocked(journalIsCopied).mockResolvedValue(true)
  await Promise.all(db.tables.map((table) => table.clear()))
  // The ids are plain kinds such as 'sync', while rows refer to 'sync-t'. The test that unlinks a
  // target deletes it by the former.
  const linked = ['drive', 'sync', 'self'].map((src) => ({ id: src, linkedAccountId: `${src}-t` }))
  await db.table('linkedAccounts').bulkAdd(linked)
})

test('into a sync drive: every file waits among the incoming ones, wherever it lay', async () => {
  await write('one', 1, 3)
  // One of the three photos is put among the stored files, so the copy has to fall back to that
  // folder for it.
  const [first = ''] = stored
  stored.delete(first)
  stored.add(first.replace('incomingFiles', 'files'))

  await moveJournal('', target('sync'))
  const rows = await db.mediaFilesV2.toArray()
  expect(rows).toMatchObject([0, 1, 2].map((position) => ({ position, uploaded: 0 })))
  // An exact match, so it also shows that the old files are gone from both folders.
  expect([...stored]).toEqual(rows.map(fileOf))
  expect(await texts('entriesV2')).toEqual(['one'])
  for (const table of [db.entriesV1, db.mediaFilesV1, db.tagWordsV1]) {
    expect(await table.count()).toBe(0)
  }
})

test('a second move of the same journal takes no photo from the first', async () => {
  for (const day of [1, 2, 3]) await write(`${day}`, day, 2)
  const moves = [moveJournal('', target('sync')), moveJournal('', target('sync'))]
  // Either move may reject when the other has taken its entries; only the outcome counts: three
  // entries with two photos each, and a file for every row.
  await Promise.allSettled(moves)
  const rows = await db.mediaFilesV2.toArray()
  expect(rows).toHaveLength(6)
  expect([...stored]).toEqual(expect.arrayContaining(rows.map(fileOf)))
  expect(await texts('entriesV2')).toHaveLength(3)
})

test('the old files stay until the copy has the moved rows: the journal may come back from it', async () => {
  await write('one', 1, 2)
  const old = [...stored]
  vi.mocked(journalIsCopied).mockResolvedValue(false)
  await moveJournal('', target('sync'))
  expect(await texts('entriesV2')).toEqual(['one'])
  // The new files are there as well, so only the presence of the old ones is checked.
  expect([...stored]).toEqual(expect.arrayContaining(old))
})

test('into a Google Drive journal: the files are named after the new entry', async () => {
  await write('one', 1, 1)
  await moveJournal('', target('drive'))
  const [entry] = await db.entriesV1.toArray()
  const [file] = await db.mediaFilesV1.toArray()
  expect(entry).toMatchObject({ linkedAccountId: 'drive-t', jId: file?.jId })
  expect(file?.name).toMatch(new RegExp(`^${entry?.jId}-\\w{16}\\.jpg$`))
  expect([...stored]).toEqual([`incomingFiles/mediaFilesV1/drive-t/${file?.name}`])
})

test('a file that cannot be moved undoes its entry and stops the move', async () => {
  await write('one', 1)
  await write('two', 2, 3)
  await write('three', 3)
  // Only 'two' has photos, so the last row is one of its three.
  const last = (await db.mediaFilesV1.toArray()).at(-1)
  stored.delete(`incomingFiles/mediaFilesV1/default/${last?.name}`)
  const before = new Set(stored)

  // The three entries fail together and are then tried one by one: 'one' moves, 'two' fails and is
  // named, and 'three' is not tried.
  await expect(moveJournal('', target('self'))).rejects.toMatchObject({
    message: expect.stringContaining('could not be moved'),
    entry: { text: 'two' },
  })
  expect(await texts('entriesV1')).toEqual(['two', 'three'])
  expect(await texts('entriesV2')).toEqual(['one'])
  expect([await db.mediaFilesV1.count(), await db.mediaFilesV2.count()]).toEqual([3, 0])
  // 'one' has no files, so the paths are unchanged only if the copies already made for 'two' were
  // deleted again.
  expect(stored).toEqual(before)
})

test('entries share transactions, and their tags', async () => {
  const days = Array.from({ length: 30 }, (_, day) => day + 1)
  for (const day of days) {
    const entry = input({ text: `${day}`, tags: ['daily'], entryDate: new Date(2024, 0, day) })
    await saveEntryV1(db, '', null, entry, hostMediaStore(), { added: day % 2 ? ['a.jpg'] : [] })
  }
  // Watched only from here, so that writing the 30 entries is not counted.
  const transactions = vi.spyOn(db.storage, 'transaction')
  await moveJournal('', target('sync'))
  const writing = transactions.mock.calls.filter(([, mode]) => mode === 'readwrite')
  transactions.mockRestore()
  expect(writing.length).toBeGreaterThan(0)
  // Batches of 25 and 5 take a transaction each, and clearing the empty journal one more. One for
  // each entry would far exceed the limit.
  expect(writing.length).toBeLessThan(5)

  expect((await texts('entriesV2')).sort()).toEqual(days.map(String).sort())
  expect(await db.tagWordsV2.toArray()).toMatchObject([{ title: 'daily' }])
  expect([await db.entriesV1.count(), await db.tagWordsV1.count()]).toEqual([0, 0])
})

test('an entry whose photo is still only on Google Drive does not move without it', async () => {
  const linkedAccountId = 'drive-s'
  const jId = await saveEntryV1(db, linkedAccountId, null, input({ text: 'one' }), hostMediaStore())
  // The name begins with the entry's id, which is how a pending file is matched to its entry.
  await db.table('filesToDownloadV1').add({ linkedAccountId, name: `${jId}-photo.jpg` })

  await expect(moveJournal(linkedAccountId, target('sync'))).rejects.toThrow('not here yet')
  expect([await texts('entriesV1'), await texts('entriesV2')]).toEqual([['one'], []])
})

describe('from Google Drive, which keeps its files', () => {
  const source = 'drive-s'
  const jId = '1704067200000-abcdefghijklmnop'
  const mId = `${jId}-qrstuvwxyzabcdef`
  // Having a `googleFId` is what gets the photo queued for download again once its row is removed.
  const photo = { linkedAccountId: source, googleFId: 'photo', name: `${mId}.jpg` }

  /** As the sync of each computer does. */
  async function fetchEntry(text: string) {
    // The previous move queued this photo for download. Left there, it would make the next move
    // refuse the entry as not fully fetched.
    await db.filesToDownloadV1.clear()
    await addEntryV1(db, source, jId, input({ text, tags: ['b', 'a'] }))
    await db.table('mediaFilesV1').add({ ...photo, mId, jId, ext: '.jpg', version: 1 })
    stored.add(`files/mediaFilesV1/${source}/${photo.name}`)
  }

  test('what a second computer moves too is there once, unless it has changed', async () => {
    // The first round adds the entry, the second finds it equal and adds nothing, and the third
    // differs and becomes an entry of its own. The text is blanked before each move, so the
    // comparison must fetch it first.
    for (const text of ['one', 'one', 'other']) {
      await fetchEntry(text)
      // Of a long text, the drive's sync brings only the preview.
      await db.entriesV2.toCollection().modify({ text: null })
      await moveJournal(source, target('sync'))
      expect(await db.entriesV1.count()).toBe(0)
    }
    expect(await texts('entriesV2')).toEqual(['one', 'other'])
    const files = await db.mediaFilesV2.toArray()
    // The first photo keeps its old name as alias. The second belongs to the entry without an
    // alias, so it goes by its new name.
    expect(files).toMatchObject([
      { alias: photo.name },
      { alias: expect.not.stringContaining(jId) },
    ])
    expect([...stored]).toEqual(files.map(fileOf))
  })

  test('deletions are still sent, and the photos fetched if the entry comes back', async () => {
    await fetchEntry('one')
    await db.table('trashesV1').add({ linkedAccountId: source, jId: 'deleted', googleFId: 'gone' })
    await moveJournal(source, target('sync'))
    // Clearing the emptied journal must leave this table alone, or the deletion would never reach
    // Google Drive.
    expect(await db.trashesV1.toArray()).toMatchObject([{ jId: 'deleted' }])
    expect(await db.filesToDownloadV1.toArray()).toMatchObject([photo])
  })
})

test('a move that a crash cuts short among the files leaves the entry whole, to move again', async () => {
  await write('one', 1, 2)
  await new Promise((crash) => {
    // The first copy goes through. The second waits on a promise that never settles, and creating
    // it calls `crash`, which lets the test go on while that move hangs.
    beforeFileMove.mockReturnValueOnce(null).mockImplementationOnce(() => new Promise(crash))
    void moveJournal('', target('sync'))
  })
  expect(await texts('entriesV2')).toEqual([])

  await moveJournal('', target('sync'))
  expect(await texts('entriesV2')).toEqual(['one'])
  // The second attempt plans new names, and the abandoned one has added no rows, so there are two
  // and not four.
  expect(await db.mediaFilesV2.count()).toBe(2)
})

test('an entry written meanwhile stays, with its tags', async () => {
  await write('one', 1, 1)
  // Written after the ids were listed, so the move does not include it. Finding it there also
  // keeps the final clearing from deleting its tag.
  beforeFileMove.mockImplementationOnce(() => write('late', 2))
  await moveJournal('', target('sync'))
  expect(await texts('entriesV1')).toEqual(['late'])
  expect(await db.tagWordsV1.toArray()).toMatchObject([{ titleLower: 'late' }])
})

test('a change made to the entry in flight is not lost', async () => {
  const jId = await write('one', 1, 1)
  beforeFileMove.mockImplementationOnce(() => setFavouriteV1(db, '', jId, true))
  // The originals are compared again after the copies' rows were added, so the rejection has to
  // roll those rows back too.
  await expect(moveJournal('', target('sync'))).rejects.toThrow('changed')
  expect(await db.entriesV1.toArray()).toMatchObject([{ favourite: true }])
  expect(await texts('entriesV2')).toEqual([])
})

test('a target of no known kind takes nothing, nor does one that is unlinked meanwhile', async () => {
  await write('one', 1, 1)
  await expect(moveJournal('', target(''))).rejects.toThrow()
  // Unlinked once the files are being copied, which only the check inside the transaction can
  // notice.
  beforeFileMove.mockImplementationOnce(() => db.linkedAccounts.delete('sync'))
  await expect(moveJournal('', target('sync'))).rejects.toThrow('linked')
  expect(await texts('entriesV1')).toEqual(['one'])
})
