/*
 * Runs the V1 save, favourite, copy and delete functions against a database in memory and checks
 * the rows, the JSON form and the requests to the host. Most of the cases turn on order or timing:
 * what another writer changed between reading and saving, what is committed together, and what
 * must not wait for files. Each test builds its own journal, and some write to the tables directly
 * to play the part of the sync.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { parseMediaFileV1Name } from '../ids'
import { emptyJournal, FULL_INPUT, input, ZERO_INPUT } from '../testing/fixture'
import { copyEntryV1ToAccount, deleteEntryV1, saveEntryV1, setFavouriteV1 } from './entries'
import { entryV1ToJson } from './json'
import { mediaFilesOfEntryV1 } from './media'

test('a saved entry gives the JSON form, keys in order and a repeated tag once', async () => {
  const { db, files } = emptyJournal()
  const jId = await saveEntryV1(db, '', null, FULL_INPUT, files, { added: ['editor/a.JPG'] })
  const row = await db.entriesV1.get(jId)
  const [photo] = await db.mediaFilesV1.toArray()
  // The id starts with the entry's date in milliseconds: 1709335800000 is 2024-03-01T23:30Z.
  expect(jId).toMatch(/^1709335800000-[A-Za-z0-9]{16}$/)
  // The tokens follow the entry's time zone: 23:30 UTC is 08:30 on the 2nd in Tokyo.
  expect(row).toMatchObject({ synced: 0, version: -1, dayToken: 2, hourToken: 8 })
  expect(photo).toMatchObject({ jId, ext: '.jpg', mimeType: 'image/jpeg', googleFId: '' })
  // Compared as text because object matchers ignore the order of keys.
  expect(JSON.stringify(await entryV1ToJson(db, '', jId))).toBe(
    JSON.stringify({
      id: jId,
      date_modified: row?.dateModified,
      date_journal: 1709335800000,
      timezone: 'Asia/Tokyo',
      text: '<p>Hello</p>',
      preview_text: '<p>Hello</p>',
      mood: 3,
      lat: 35,
      lon: 135.7,
      address: 'Kyoto',
      label: '',
      folder: '',
      sentiment: 1.25,
      favourite: false,
      music_title: 'Song',
      music_artist: 'Artist',
      photos: [`${photo?.mId}.jpg`],
      weather: { id: 500, degree_c: -2, description: 'Rain', icon: '10d', place: 'Gion' },
      tags: ['work', 'trip'],
      type: 'html',
    }),
  )
  // The lookup uses account and id together, so the right id under another account finds nothing.
  expect(await entryV1ToJson(db, 'drive-other', jId)).toBeNull()
})

test('zeros stay, in the row and in the JSON form', async () => {
  const { db, files } = emptyJournal()
  const jId = await saveEntryV1(db, '', null, ZERO_INPUT, files)
  expect(await db.entriesV1.get(jId)).toMatchObject({ lat: 0, lon: 0, weatherDegreeC: 0 })
  // The weather id is the exception: it is defaulted with `||`, which turns 0 into -1, while the
  // temperature uses `??` and keeps its 0.
  const weather = { id: -1, degree_c: 0 }
  expect(await entryV1ToJson(db, '', jId)).toMatchObject({ lat: 0, lon: 0, weather })
  // Earlier releases stored them as absent.
  await db.entriesV1.update(jId, { lat: 51.5, lon: 1.7976931348623157e308 })
  expect(await entryV1ToJson(db, '', jId)).toMatchObject({ lat: 51.5, lon: 0 })
})

test('an update keeps what the sync and the star wrote, and trashes removed media', async () => {
  const { db, files, requests } = emptyJournal()
  const jId = await saveEntryV1(db, '', null, FULL_INPUT, files, { added: ['a.png'] })
  // These rows are read before the upload below, so their `googleFId` is still empty. The save has
  // to read them again to put the uploaded id in the trash.
  const removed = await db.mediaFilesV1.toArray()
  await setFavouriteV1(db, '', jId, true)
  await db.entriesV1.update(jId, { googleFId: 'g', version: 4, synced: 1, label: 'kept' })
  await db.mediaFilesV1.toCollection().modify({ googleFId: 'uploaded meanwhile' })

  await saveEntryV1(db, '', jId, input({ text: 'New' }), files, { removed })

  expect(await db.entriesV1.toArray()).toMatchObject([
    { text: 'New', googleFId: 'g', version: 4, label: 'kept', favourite: true, synced: 0 },
  ])
  // The new input has no tags, yet both tag rows stay: a save does not clear unused tags, only a
  // deletion does.
  expect(await db.tagWordsV1.count()).toBe(2)
  expect(await db.mediaFilesV1.count()).toBe(0)
  expect(await db.trashesV1.toArray()).toMatchObject([{ jId: '', googleFId: 'uploaded meanwhile' }])
  // The first request is the one that moved a.png in, so it is skipped.
  expect(requests.slice(1)).toEqual([
    `deletePersistResource mediaFilesV1/default/${removed[0]?.name}`,
    `deletePersistedIncomingFile mediaFilesV1/default/${removed[0]?.name}`,
  ])
})

test('a file without an extension is stored', async () => {
  const { db, files } = emptyJournal()
  // The dot in the folder a.b must not be taken for the start of an extension.
  await saveEntryV1(db, '', null, input(), files, { added: ['rideva-files://a.b/editor/photo'] })
  expect(await db.mediaFilesV1.toArray()).toMatchObject([
    { name: expect.stringMatching(/^[\w-]+\.bin$/) },
  ])
})

test('an entry deleted while it was being edited is saved all the same', async () => {
  const { db, files } = emptyJournal()
  // An id without a row leads to an added entry under that same id.
  await saveEntryV1(db, '', '1-gone', input(), files)
  expect(await db.entriesV1.get('1-gone')).toMatchObject({ text: '<p>Hello</p>', googleFId: '' })
})

test('an invalid date is refused and writes nothing', async () => {
  const { db, files } = emptyJournal()
  const broken = input({ entryDate: new Date(NaN), tags: ['a'] })
  await expect(saveEntryV1(db, '', null, broken, files)).rejects.toThrow('date')
  // Tags are counted too, because a save adds missing ones before it writes the entry.
  expect([await db.entriesV1.count(), await db.tagWordsV1.count()]).toEqual([0, 0])
})

test('saves side by side share one new tag', async () => {
  const { db, files } = emptyJournal()
  // Both write transactions cover the tag table, so they run one after the other and the second
  // finds the tag of the first.
  await Promise.all([1, 2].map(() => saveEntryV1(db, '', null, input({ tags: ['a'] }), files)))
  expect(await db.tagWordsV1.count()).toBe(1)
})

test('media keep the order in which they were added, by one edit and by the next', async () => {
  const { db, files } = emptyJournal()
  // Registered before the clock is set, so that it is also restored when an expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  // Stored files get new names and only the extension survives, so the letter there marks each
  // file. The letters run backwards so that an alphabetical order would fail.
  const pick = (letters: string) => [...letters].map((letter) => `file.${letter}`)
  // The two batches need different upload dates, since that is what the media are sorted by.
  // Within one batch the order comes from the ids.
  vi.setSystemTime('2024-01-01')
  const jId = await saveEntryV1(db, '', null, input(), files, { added: pick('jihgf') })
  vi.setSystemTime('2024-01-02')
  await saveEntryV1(db, '', jId, input(), files, { added: pick('edcba') })
  const stored = await mediaFilesOfEntryV1(db, '', jId)
  expect(stored.map(({ ext }) => `file${ext}`)).toEqual(pick('jihgfedcba'))
})

// A date before 1970 is negative in milliseconds, so the id begins with a minus sign that the name
// parser has to accept.
test.each(['1969-07-20', '2024-01-01'])('a media name of %s tells its entry', async (day) => {
  const { db, files } = emptyJournal()
  const entry = input({ entryDate: new Date(day) })
  const jId = await saveEntryV1(db, '', null, entry, files, { added: ['a.png'] })
  const [file] = await db.mediaFilesV1.toArray()
  expect(parseMediaFileV1Name(file?.name ?? '')).toEqual({ jId, mId: file?.mId })
})

// The photo was never uploaded, so the single trash row of the first case is the entry's own. In
// the third case the entry was not uploaded either, and nothing is trashed although `trash` is
// set.
test.each([
  { googleFId: 'g', trash: true, media: true, trashRows: 1, mediaRows: 0 },
  { googleFId: 'g', trash: false, media: false, trashRows: 0, mediaRows: 1 },
  { googleFId: '', trash: true, media: true, trashRows: 0, mediaRows: 0 },
])('deleting with %j', async ({ googleFId, trashRows, mediaRows, ...options }) => {
  const { db, files } = emptyJournal()
  const jId = await saveEntryV1(db, 'drive-1', null, FULL_INPUT, files, { added: ['a.png'] })
  // This second entry still uses 'trip', so deleting the first may remove only 'work'.
  await saveEntryV1(db, 'drive-1', null, input({ tags: ['trip'] }), files)
  await db.entriesV1.update(jId, { googleFId })

  await deleteEntryV1(db, 'drive-1', jId, files, options)

  expect(await db.entriesV1.get(jId)).toBeUndefined()
  expect(await db.tagWordsV1.toArray()).toMatchObject([{ titleLower: 'trip' }])
  expect(await db.trashesV1.where({ linkedAccountId: 'drive-1' }).count()).toBe(trashRows)
  expect(await db.mediaFilesV1.count()).toBe(mediaRows)
})

test('an entry and its photos are gone at once, however long their files take', async () => {
  const { db, files } = emptyJournal()
  const jId = await saveEntryV1(db, '', null, input(), files, { added: ['a.png', 'b.png'] })
  // A promise that never settles stands for a file deletion without end. The call below therefore
  // cannot be awaited, and the test polls for its effect.
  const deleteStored = () => new Promise<boolean>(() => {})
  void deleteEntryV1(db, '', jId, { ...files, deleteStored }, { media: true })
  await expect.poll(() => db.entriesV1.count()).toBe(0)
  // Needs no polling: the media rows went in the same transaction as the entry.
  expect(await db.mediaFilesV1.count()).toBe(0)
})

test("a copy gets a new id and the target journal's own tags", async () => {
  const { db, files } = emptyJournal()
  await saveEntryV1(db, '', null, FULL_INPUT, files)
  // The source still lists the id of this deleted tag, and the copy has to leave it out.
  await db.tagWordsV1.where({ linkedAccountId: '', titleLower: 'work' }).delete()
  const [source] = await db.entriesV1.toArray()
  const before = Date.now()

  const jId = await copyEntryV1ToAccount(db, 'drive-1', { ...source!, googleFId: 'g', synced: 1 })

  const tag = await db.tagWordsV1.get({ linkedAccountId: 'drive-1', titleLower: 'trip' })
  // Parsing stops at the first hyphen and gives the time in the id, which is that of the copying
  // and not the entry's date.
  expect(Number.parseInt(jId)).toBeGreaterThanOrEqual(before)
  // `toEqual` ignores keys that are undefined, so the fields the copy clears do not count as
  // differences. The `googleFId` and `synced` passed in must be back at the values of an unsent
  // entry.
  expect(await db.entriesV1.get(jId)).toEqual({
    ...source,
    jId,
    linkedAccountId: 'drive-1',
    tagWordIds: [tag?.id],
  })
})
