/*
 * Checks how second-generation entries are saved, converted, starred and deleted, using the
 * journal that `emptyJournal` provides. Rows go in through `saveEntryV2` or the conversion and are
 * read back as a payload or straight from the tables. What a sync would have written, such as an
 * `externalId`, a version or a sync state, is set by direct table updates. The `files` object
 * takes the place of real storage and lets the tests see which moves failed and which deletions
 * were requested.
 */
import { expect, test } from 'vitest'
import { emptyJournal, FULL_INPUT, input, ZERO_INPUT } from '../testing/fixture'
import { saveEntryV1 } from '../v1/entries'
import { convertEntriesV1ToV2, deleteEntryV2, saveEntryV2, setFavouriteV2 } from './entries'
import { mediaFilesOfEntryV2 } from './media'
import { entryV2ToPayload } from './payload'

const DRIVE = 'sync-1'

/**
 * The keys stand in the order in which `entryV2ToPayload` writes them, because the payload cases
 * compare JSON strings. Spreading a case's differences over this object replaces values without
 * moving their keys.
 */
const FULL_PAYLOAD = {
  activity: 3,
  address: 'Kyoto',
  dateOfJournal: '2024-03-01T23:30:00.000Z',
  favourite: false,
  location: { lat: 35, lng: 135.7 },
  music: { artist: 'Artist', title: 'Song' },
  sentiment: 1.25,
  tags: ['Work', 'trip', 'work'],
  text: '<p>Hello</p>',
  timezone: 'Asia/Tokyo',
  type: 'html',
  weather: { degreeC: -2, description: 'Rain', icon: '10d', id: 500, place: 'Gion' },
}

const NO_WEATHER = { degreeC: null, description: '', icon: '', id: -1, place: '' }
const ICON_ONLY = { ...NO_WEATHER, icon: '10d' }
/**
 * Zero is a real place and a real temperature: latitude 0 and 0 degrees must come out as they went
 * in, while the absent weather id still reads -1.
 */
const ZERO_PAYLOAD = { location: { lat: 0, lng: 0 }, weather: { ...NO_WEATHER, degreeC: 0 } }
const BLANK_PAYLOAD = {
  ...{ activity: 0, address: '', location: null, music: null, sentiment: 0 },
  ...{ tags: [], timezone: '', weather: null },
}

test.each([
  ['every field', FULL_INPUT, {}],
  ['a repeated tag', { ...FULL_INPUT, tags: ['a', 'b', 'a'] }, { tags: ['a', 'b'] }],
  ['half a song', { ...FULL_INPUT, music: { artist: 'A' } }, { music: { artist: 'A', title: '' } }],
  ['no type', { ...FULL_INPUT, type: undefined }, { type: '' }],
  ['zeros', { ...FULL_INPUT, ...ZERO_INPUT }, { ...ZERO_PAYLOAD, tags: [] }],
  ['no temperature', { ...FULL_INPUT, weather: { icon: '10d' } }, { weather: ICON_ONLY }],
  ['nothing', input(), BLANK_PAYLOAD],
])('the payload of an entry with %s', async (_, entry, differences) => {
  const { db, files } = emptyJournal()
  const id = await saveEntryV2(db, DRIVE, null, entry, files)
  expect(JSON.stringify(await entryV2ToPayload(db, DRIVE, id))).toBe(
    JSON.stringify({ ...FULL_PAYLOAD, ...differences }),
  )
})

test('a converted entry keeps its fields and loses the sentinels', async () => {
  const { db, files } = emptyJournal()
  async function convert(entry: typeof FULL_INPUT) {
    const source = await db.entriesV1.get(await saveEntryV1(db, '', null, entry, files))
    const [id] = await convertEntriesV1ToV2(db, DRIVE, [source!])
    return id!
  }
  // The detour through the first generation merges tags that differ only in case: `Work`, `trip`,
  // `work` arrive as `work`, `trip`, whereas a direct save keeps all three.
  expect(await entryV2ToPayload(db, DRIVE, await convert(FULL_INPUT))).toEqual({
    ...FULL_PAYLOAD,
    tags: ['work', 'trip'],
  })
  const absent = { lat: null, lng: null, weatherDegreeC: null, musicTitle: null, synced: 0 }
  expect(await db.entriesV2.get(await convert(input()))).toMatchObject(absent)
  // A conversion that tested these values for truthiness would satisfy the check above, yet turn
  // the zeros into null.
  const zeros = { lat: 0, lng: 0, weatherDegreeC: 0 }
  expect(await db.entriesV2.get(await convert(ZERO_INPUT))).toMatchObject(zeros)
})

test("an update keeps the server's fields; a vanished entry is saved as a new one", async () => {
  const { db, files } = emptyJournal()
  const id = await saveEntryV2(db, DRIVE, null, input(), files)
  const kept = { externalId: 'e', version: 3, favourite: true, alias: 'alias' }
  // Gives the row a server identity and marks it as in step. The next save may replace only what
  // the input holds, and has to set `synced` back to 0.
  await db.entriesV2.update(id, { ...kept, synced: 1 })
  await saveEntryV2(db, DRIVE, id, input({ text: 'New' }), files)
  expect(await db.entriesV2.toArray()).toMatchObject([{ ...kept, id, text: 'New', synced: 0 }])

  await deleteEntryV2(db, DRIVE, id, files)
  // The id finds no row now, so the save starts from `newEntry()`. Version -1 instead of 3 shows
  // that nothing of the deleted row returned.
  await saveEntryV2(db, DRIVE, id, input({ text: 'Saved' }), files)
  expect(await db.entriesV2.toArray()).toMatchObject([{ text: 'Saved', version: -1 }])
})

test('new files follow the highest position, and a failed move is reported', async () => {
  const { db, files, failedMoves } = emptyJournal()
  const id = await saveEntryV2(db, DRIVE, null, input(), files, { added: ['e/a.png', 'e/b.png'] })
  const removed = (await mediaFilesOfEntryV2(db, DRIVE, id)).slice(0, 1)
  const added = ['e/c.png', 'e/lost.png', 'e/d.png']
  await saveEntryV2(db, DRIVE, id, input(), files, { removed, added })
  const media = await mediaFilesOfEntryV2(db, DRIVE, id)
  // New rows are added before the removed one goes, so `b.png` at 1 is the highest and counting
  // starts at 2. The offsets 0, 1 and 2 give `c.png` 2 and `d.png` 4; position 3 stays empty
  // because `lost.png` never arrived.
  expect(media.map((it) => `${it.position} ${it.alias}`)).toEqual(['1 b.png', '2 c.png', '4 d.png'])
  expect(failedMoves).toEqual(['e/lost.png'])
  // A save asks for a trash row for each removed file, but `a.png` has no `externalId` and was
  // never offered, so the server has nothing to delete.
  expect(await db.trashesV2.count()).toBe(0)
})

test('an entry and its photos are gone at once, however long their files take', async () => {
  const { db, files } = emptyJournal()
  const id = await saveEntryV2(db, DRIVE, null, input(), files, { added: ['a.png', 'b.png'] })
  const findVariant = () => new Promise<undefined>(() => {})
  // `findVariant` never settles, so this promise does not either, and awaiting it would hang the
  // test. Polling sees the rows vanish, as their transaction ends before any file is touched.
  void deleteEntryV2(db, DRIVE, id, { ...files, findVariant }, { media: true })
  await expect.poll(() => db.entriesV2.count()).toBe(0)
  expect(await db.mediaFilesV2.count()).toBe(0)
})

test('deleting leaves trash rows for what the server knows, and no files or tags', async () => {
  const { db, files, requests } = emptyJournal()
  const id = await saveEntryV2(db, DRIVE, null, FULL_INPUT, files, { added: ['a.png'] })
  await db.entriesV2.update(id, { externalId: 'e' })
  await db.mediaFilesV2.update(1, { externalId: 'f' })
  // The id exists, but under another account. The lookup needs both to match, so nothing may be
  // deleted.
  await deleteEntryV2(db, 'sync-other', id, files, { trash: true, media: true })
  expect(await db.entriesV2.count()).toBe(1)

  await deleteEntryV2(db, DRIVE, id, files, { trash: true, media: true })

  // Attached files are trashed before their entry, hence this order.
  expect(await db.trashesV2.toArray()).toMatchObject([
    { jId: id, externalId: 'f', type: 'file' },
    { jId: id, externalId: 'e', type: 'entry' },
  ])
  expect(requests.slice(1)).toEqual([
    'deletePersistedThumbnailFile mediaFilesV2/sync-1/small/1.webp',
    'deletePersistedIncomingFile mediaFilesV2/sync-1/a.png',
  ])
  for (const rows of [db.entriesV2, db.mediaFilesV2, db.tagWordsV2]) {
    expect(await rows.count()).toBe(0)
  }
})

// State -1 marks a partially synced entry, which `setFavouriteV2` must leave untouched; from state
// 1, the star also makes the entry due for upload.
test.each([
  [1, { favourite: true, synced: 0 }],
  [-1, { favourite: false, synced: -1 }],
] as const)('starring an entry in sync state %i', async (synced, expected) => {
  const { db, files } = emptyJournal()
  const id = await saveEntryV2(db, DRIVE, null, input(), files)
  await db.entriesV2.update(id, { synced })
  await setFavouriteV2(db, DRIVE, id, true)
  expect(await db.entriesV2.get(id)).toMatchObject(expected)
})
