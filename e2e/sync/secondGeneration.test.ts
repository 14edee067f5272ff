/*
 * Runs linked devices against a test server and checks that entries, tags and photos survive
 * encryption, storage limits, odd data, lost answers and deletions made elsewhere. A test writes
 * on a device, which sends and fetches when it syncs, so the order of the arguments of
 * `syncInTurn` is part of the case. Changes made straight on `drive` play what happens on the
 * server meanwhile, and `faults` bends or holds back its answers. What `stored()` finds on the
 * server is then compared with what the devices show. `sync()` gives a code when something stays
 * undone and an empty string otherwise.
 */
import { SyncState } from '@shared/journal/enums'
import type { Change } from '@shared/journal/followedDatabase'
import { createMediaStore } from '@shared/journal/mediaStore'
import type { EntryV2, MediaFileV2 } from '@shared/journal/records'
import { saveEntryV2 } from '@shared/journal/v2/entries'
import { describe, expect, test } from 'vitest'
import { Device, syncInTurn } from './device'
import { opensslKeys, PASSPHRASE } from './opensslKeys'
import { twoDevices } from './setUp'

/**
 * Made once for the file, so that a test can compare a device's account with the same keys that
 * its drive was given.
 */
const KEYS = opensslKeys()

/**
 * Called without keys and passphrase for the tests of a plain drive.
 */
async function syncDrive(keys?: typeof KEYS, passphrase?: string) {
  const { drive, ...setting } = await twoDevices('sync', keys, passphrase)
  if (!drive) throw new Error('No drive')
  return { ...setting, drive }
}

describe('an encrypted drive', () => {
  test('gets no plain text, preview, address, place or media', async () => {
    const { here, there, server } = await syncDrive(KEYS, PASSPHRASE)
    const weather = { degreeC: 20, place: 'secret place' }
    // Gives the picked file a content with the word that is searched for below, so that an
    // unencrypted upload would show.
    here.media.picked.set('a.jpg', Buffer.from('secret photo'))
    const place = { address: 'secret address', location: { lat: 51.503364, lng: -0.127625 } }
    await here.write('secret text', { ...place, weather, added: ['a.jpg'] })
    await syncInTurn(here, there)

    const received = server.requests.map(({ url, body }) => `${url} ${body}`).join()
    // The coordinates are cut short, so that 51.503364 is also found when it is sent with fewer
    // digits, as 51.5033.
    expect(received).not.toMatch(/secret|ouvre|51\.5033|0\.1276/)
    expect(await there.only()).toMatchObject({
      text: 'secret text',
      previewText: 'secret text',
      address: 'secret address',
      weatherPlace: 'secret place',
      ...place.location,
    })
  })

  test('is sent nothing while it is locked or known here as a plain one', async () => {
    const { journal, server, cloud } = await syncDrive(KEYS, PASSPHRASE)
    // Same journal and server, but this device's own record of the cloud says that nothing is
    // encrypted.
    const unaware = await Device.link({ ...journal, cloud: { ...cloud, encryption: null } })
    const statuses = []
    for (const device of [
      await Device.link(journal),
      await Device.link(journal, 'wrong'),
      unaware,
    ]) {
      await device.write('secret')
      statuses.push(await device.sync())
    }
    // The missing and the wrong passphrase give the same code, the mistaken record another one. In
    // all three cases the entry stays on its device.
    expect(statuses).toEqual(['LCS-DS0002', 'LCS-DS0002', 'LCS-DS0003'])
    expect(server.received(/entries/)).toEqual([])
  })

  test('that is said to be plain gets nothing until its deletions have left nothing here', async () => {
    const { here, there, drive, server } = await syncDrive(KEYS, PASSPHRASE)
    await here.write('secret first', { added: ['a.jpg'] })
    await syncInTurn(here, there)
    // From here on the server calls itself plain, while both devices still hold the keys and the
    // entry that was sent encrypted.
    drive.encryption = null
    await here.star(await here.only())
    await here.write('secret second')
    // Synced twice, since a first refusal must not make the second run accept the change. The star
    // and the new entry both stay unsent, and the keys are kept.
    expect([await here.sync(), await here.sync()]).toEqual(['LCS-DS0003', 'LCS-DS0003'])
    expect(server.received(({ body }) => body.includes('secret'))).toEqual([])
    expect(await here.account()).toMatchObject(KEYS)

    for (const { id } of drive.entries.all()) drive.deleteEntry(id)
    // `there` has nothing unsent, so taking in the deletions leaves it empty. Only then may it
    // give up its keys and send plain text, as the next lines check.
    await there.sync()
    await there.write('no secret')
    await syncInTurn(there)
    expect(await there.account()).toMatchObject({ publicKey: '', encryptedPrivateKey: '' })
    expect(drive.entries.all()).toMatchObject([{ text: 'no secret' }])
  })

  test('an entry that cannot be read holds up no other, and is asked for again', async () => {
    const { here, there, drive } = await syncDrive(KEYS, PASSPHRASE)
    // One entry to a page puts the unreadable one on a page of its own, so the readable one is
    // found only if the run goes on past it.
    drive.pageSize = 1
    const { id } = drive.add({ text: 'AAAA', encrypted: true })
    await there.write('readable')
    await there.sync()
    // The second run gives the same code, which shows that the first did not pass over the entry
    // for good.
    expect([await here.sync(), await here.sync()]).toEqual(['LCS-DS0031', 'LCS-DS0031'])
    expect(await here.texts()).toEqual(['readable'])

    drive.deleteEntry(id)
    await syncInTurn(here)
  })

  test('a detail that cannot be read costs an entry no more than itself', async () => {
    const { here, there, drive } = await syncDrive(KEYS, PASSPHRASE)
    const location = { lat: 1, lng: 2 }
    // Sent together, they may arrive in either order.
    for (const text of ['first', 'second']) {
      await there.write(text, { address: 'Lake', location })
      await there.sync()
    }
    const [first, second] = drive.entries.all()
    // The degrees are not encrypted and have to arrive although the place beside them cannot be
    // read.
    const weather = { degreeC: 4, place: 'AAAA' }
    Object.assign(first!, { previewText: 'AAAA', address: 'AAAA', weather })
    // The address decrypts well, but 'Lake' is no location. So the second entry loses `lat` and
    // `lng` and keeps its address.
    Object.assign(second!, { encryptedLocation: second!.address })
    await syncInTurn(here)
    expect(await here.db.entriesV2.toArray()).toMatchObject([
      { text: 'first', previewText: 'first', address: '', ...location, weatherDegreeC: 4 },
      { text: 'second', address: 'Lake', lat: null, lng: null },
    ])
  })
})

test('an odd field costs an entry no more than itself', async () => {
  const { here, drive } = await syncDrive()
  drive.pageSize = 1
  Object.assign(drive, { legacy: 'none' })
  // `add()` returns the drive's own record, so these values go to the device as they are. A value
  // that can be converted is kept, such as 2024 as '2024' and '46.2' as 46.2. The others fall
  // back: 'rain' to a `weatherId` of -1, 'glad' to a `sentiment` of 0, the time zone to an empty
  // string.
  Object.assign(drive.add({}), {
    encrypted: null,
    text: 2024,
    previewText: 2024,
    type: 'markdown',
    location: { lat: '46.2', lng: '13.8' },
    weather: 'rain',
    music: { artist: 7, title: null },
    timezone: {},
    sentiment: 'glad',
  })
  await here.sync()
  expect(await here.only()).toMatchObject({
    ...{ text: '2024', previewText: '2024', type: 'markdown', synced: SyncState.SYNCED },
    ...{ lat: 46.2, lng: 13.8, weatherId: -1, musicArtist: '7', timezone: '', sentiment: 0 },
  })

  // An object cannot be turned into a text, so this entry is reported and left out, while the
  // others stay and 'mine' is still written.
  Object.assign(drive.add({}), { text: { html: 'later' } })
  await here.write('mine')
  expect(await here.sync()).toBe('LCS-DS0031')
  expect(await here.texts()).toEqual(['2024', 'mine'])
})

test('an entry without a readable date keeps the one it had, or stands at its last change', async () => {
  const { here, drive } = await syncDrive()
  await here.write('known')
  await syncInTurn(here)
  const { dateOfJournal } = await here.only()
  // The device already has a good date for this entry, which the unreadable one must not replace.
  for (const entry of drive.entries.all()) {
    drive.updateEntry(entry.id, entry.version, { ...entry, tags: [], dateOfJournal: 'yesterday' })
  }
  // The second is the last moment that a JavaScript `Date` can hold. It can be parsed, yet counts
  // as unreadable here, just like the word and the null.
  const dates = ['yesterday', '+275760-09-13T00:00:00.000Z', null]
  const undated = dates.map((date) => Object.assign(drive.add({}), { dateOfJournal: date }))
  const counted = new Date('2017-07-14T02:40:00.000Z')
  // A date given as a number is read as milliseconds: 1500000000000 becomes
  // 2017-07-14T02:40:00.000Z.
  Object.assign(drive.add({}), { dateOfJournal: counted.getTime() })
  await syncInTurn(here)
  const rows = await here.db.entriesV2.toArray()
  const lastChanges = undated.map(({ updatedAt }) => updatedAt)
  const expected = [dateOfJournal, ...lastChanges, counted.toISOString()]
  expect(rows.map((row) => row.dateOfJournal)).toEqual(expected)
})

test('a full drive still takes edits, and the rest waits', async () => {
  const { here, drive, stored } = await syncDrive()
  await here.write('first')
  await syncInTurn(here)
  drive.entriesCountLimit = 1
  await here.save(await here.only(), 'edited')
  await here.write('one too many')
  // The elements are evaluated from left to right, so `stored()` is read after the sync has ended.
  // The edit fits because it adds no entry to the one allowed.
  expect([await here.sync(), stored()]).toMatchObject(['LCS-B0001', [{ text: 'edited' }]])

  // 0 lifts the limit, as it does for the size of files in the tests below.
  drive.entriesCountLimit = 0
  await syncInTurn(here)
  expect(stored()).toHaveLength(2)
})

test('an edit elsewhere doubles no entry whose photo an earlier release left waiting', async () => {
  const { here, there, drive, stored } = await syncDrive()
  // Too small for the photo, so the text is stored and the photo is left waiting on `here`.
  drive.filesStorageSizeLimit = 2
  await here.write('first', { added: ['a.jpg'] })
  await here.sync()
  // Rewrites the row so that `sent` holds nothing but the date of its present state and `seen` is
  // gone. The next sync has to tell without them that the text on the server is a newer state of
  // this entry, not a second one.
  await here.db.entriesV2.toCollection().modify((row) => {
    row.sent = { dateModified: row.dateModified }
    delete row.seen
  })
  await syncInTurn(there)
  await there.save(await there.only(), 'second')
  drive.filesStorageSizeLimit = 0
  await syncInTurn(there, here)
  expect(stored()).toMatchObject([{ text: 'second', files: ['a.jpg'] }])
})

test('a photo that does not fit keeps its entry unsynced without undoing later edits', async () => {
  const { here, there, drive, stored } = await syncDrive()
  drive.filesStorageSizeLimit = 2
  await here.write('first', { added: ['a.jpg'] })
  expect(await here.sync()).toBe('LCS-B0002')
  await syncInTurn(there)
  await there.save(await there.only(), 'second')
  await syncInTurn(there)
  // This run fetches 'second' and fails again to send the photo. The waiting entry must not send
  // its old 'first' over the newer text.
  await here.sync()
  expect(await here.only()).toMatchObject({ text: 'second', synced: SyncState.NOT_SYNCED })

  drive.filesStorageSizeLimit = 0
  await syncInTurn(here)
  expect((await here.only()).synced).toBe(SyncState.SYNCED)
  expect(stored()).toMatchObject([{ text: 'second', files: ['a.jpg'] }])
})

test('a new entry waits for none of those that only lack their photos', async () => {
  const { here, drive } = await syncDrive()
  drive.filesStorageSizeLimit = 2
  for (const name of ['a.jpg', 'b.jpg']) await here.write(name, { added: [name] })
  await here.sync()
  // Now three entries are unsynced, two of which lack nothing but a photo that does not fit.
  await here.write('new')
  // Empties the array in place, because the device goes on adding to this same one.
  here.progress.length = 0
  await here.sync()
  const found = here.progress.flatMap((journals) => Object.values(journals))
  // The first total above zero has to be 1, for the new entry. Counting the two waiting ones as
  // well would give 3.
  expect(found.find(({ total }) => total > 0)).toMatchObject({ total: 1 })
})

test.each([
  ['star', 'a long text', ['a long text, continued']],
  ['text', 'a changed text', ['a changed text', 'a long text, continued']],
])(
  'an edit of an entry keeps its place when only the preview of another %s has come',
  async (...given) => {
    const [, theirs, texts] = given
    const { here, there, drive, cloud, stored } = await syncDrive()
    await here.write('a long text')
    await syncInTurn(here, there)
    const { id, alias } = (await here.only()) as EntryV2
    // Lowered after both devices have the full text, so that the next change reaches `here` as a
    // preview.
    drive.listedTextLimit = 3
    await there.save(await there.only(), theirs, { sentiment: 1 })
    await syncInTurn(there, here)
    expect(await here.only()).toMatchObject({ synced: SyncState.PARTIALLY_SYNCED })

    // The state from which the edit sets out: the text as it was before the other device's change
    // came.
    const base = { text: 'a long text', type: 'html', entryDate: new Date(0), tags: [] } as const
    const edited = { ...base, text: 'a long text, continued' }
    const files = createMediaStore(here.media.store)
    // Saves directly in order to pass that older `base`, as an editor would that was open during
    // the sync. If the other device left the text alone, the edit joins its entry and the
    // sentiment of 1 stays. If it changed the text, its words keep the entry and the edit becomes
    // a second one.
    await saveEntryV2(here.db, cloud.linkedAccountId, id, edited, files, { base, alias })
    await syncInTurn(here)
    expect(
      stored()
        .map(({ text }) => text)
        .sort(),
    ).toEqual(texts)
    expect(await here.db.entriesV2.get(id)).toMatchObject({
      text: theirs === 'a long text' ? texts[0] : theirs,
      sentiment: 1,
    })
  },
)

test('an entry that two devices bring back is brought back once', async () => {
  const { here, there, drive, stored } = await syncDrive()
  const { id } = drive.add({ text: 'first' })
  await syncInTurn(here, there)
  drive.deleteEntry(id)
  // Neither device has heard of the deletion when it saves. `here` then brings the entry back
  // first, and `there` has to find that one instead of making another.
  for (const device of [here, there]) await device.save(await device.only(), 'back')
  await syncInTurn(here, there, here)
  expect([stored().length, await here.texts()]).toEqual([1, ['back']])
})

test('a photo that was fetched comes back once with an entry that two devices bring back', async () => {
  const { here, there, drive, stored, cloud } = await syncDrive()
  await here.write('first', { added: ['a.jpg'] })
  await syncInTurn(here, there)
  drive.deleteEntry(drive.entries.all()[0]!.id)
  // The deletion took the photo from the server too, so it has to come from a copy that a device
  // fetched. The two copies differ in extension, and must still count as one photo.
  for (const [device, ext] of [
    [here, 'jpg'],
    [there, 'webp'],
  ] as const) {
    const entry = await device.only()
    const [photo] = (await device.filesOf(entry)) as MediaFileV2[]
    // The path uses the id that the photo has on this device, so it is built for each device from
    // its own row.
    const path = `thumbnailFiles/mediaFilesV2/${cloud.linkedAccountId}/large/${photo!.id}.${ext}`
    device.media.files.set(path, Buffer.from('a.jpg'))
    await device.save(entry, 'back')
  }
  await syncInTurn(here, there, here)
  expect(stored()).toMatchObject([{ text: 'back', files: ['a.jpg'] }])
  for (const device of [here, there])
    expect(await device.filesOf(await device.only())).toHaveLength(1)
})

test('a text that follows an unanswered create outlives a deletion and a return', async () => {
  const { here, there, drive, stored, faults, calls } = await syncDrive()
  await here.write('first')
  // The server stores the entry, but `here` does not get the answer that would have told it so.
  faults.loseAnswer(calls.writeEntry)
  faults.drop('tags/changes')
  await here.sync()
  await syncInTurn(there)
  drive.deleteEntry(drive.entries.all()[0]?.id ?? '')
  // Brings the entry back with a tag, while `here` has heard neither of the deletion nor of the
  // return. Its later text has to join this entry and leave the tag alone.
  await there.save(await there.only(), 'first', { tags: ['back'] })
  await syncInTurn(there)
  await here.save(await here.only(), 'second')
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ text: 'second', tags: ['back'] }])
})

test('a photo that arrives while its entry is being deleted keeps both', async () => {
  const { here, there, faults, stored } = await syncDrive()
  await here.write('first')
  await syncInTurn(here, there)
  await here.delete(await here.only())
  const deletion = faults.stall('entries/delete')
  // Not awaited yet: the run hangs at the stalled request until `release()`, so awaiting it here
  // would never end.
  const run = here.sync()
  await deletion.reached
  await there.save(await there.only(), 'first', { added: ['a.jpg'] })
  // Only the photo is new to the server.
  faults.refuse('entries/update', 'forbidden')
  // The photo reaches the server while the deletion is held up. The deletion that follows must not
  // take the entry, as it was decided without knowing of the photo.
  await there.sync()
  deletion.release()
  await run
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ text: 'first', files: ['a.jpg'] }])
  expect(await here.filesOf(await here.only())).toHaveLength(1)
})

test('tags that are renamed or deleted on the server change here', async () => {
  const { here, drive } = await syncDrive()
  await here.write('first', { tags: ['a', 'b'] })
  await syncInTurn(here)
  // Relies on the drive listing its tags in the order in which they were made. The defaults are
  // there for the types.
  const [a = '', b = ''] = drive.tags.all().map((tag) => tag.id)
  drive.renameTag(a, 'renamed')
  drive.deleteTag(b)
  await syncInTurn(here)
  expect(await here.tagsOf(await here.only())).toEqual(['renamed'])
  // The word of the deleted tag must be gone from the table as well, not just from the entry.
  expect(await here.db.tagWordsV2.count()).toBe(1)
})

test('a deleted tag is taken from its many entries few at a time', async () => {
  const { here, drive } = await syncDrive()
  for (let count = 0; count < 60; count++) drive.add({ text: 'Words', tags: ['common'] })
  await here.sync()
  const changes = here.db.table<Change, number>('changes')
  // Marks where the log of changes stands, so that the writes by which the 60 entries arrived are
  // not counted.
  const before = (await changes.toCollection().last())!.id
  drive.deleteTag(drive.tags.all()[0]!.id)
  await here.sync()
  // `:id` is Dexie's name for the primary key.
  const later = await changes.where(':id').above(before).toArray()
  const writes = later.filter(({ table }) => table === 'entriesV2').map(({ keys }) => keys.length)
  // 60 entries in batches of 25 leave 10 for the last. A single write of 60 would fail here.
  expect(writes).toEqual([25, 25, 10])
  expect(await here.db.tagWordsV2.count()).toBe(0)
})

test('the many files of an entry do not read each other when they come or go', async () => {
  const { here, drive } = await syncDrive()
  const photo = { mimeType: 'image/png', ext: '.png', fileMetadataDate: '', createdAt: '' }
  const { id } = drive.add({ text: 'Album' })
  await here.sync()
  let reads = 0
  // Dexie runs this hook for each row it reads and passes on what it returns, so the row has to be
  // given back.
  here.db.mediaFilesV2.hook('reading', (row) => {
    reads++
    return row
  })
  const add = (at: number) =>
    drive.addFile(id, Buffer.from('photo'), { ...photo, alias: `${at}`, position: `${at}` })
  const files = Array.from({ length: 100 }, (_, at) => add(at))
  const { tagIds: _, uploadIds: __, ...entry } = drive.entry(id)
  drive.updateEntry(id, entry.version, { ...entry, tags: [], text: 'Album again' })
  await here.sync()
  expect(await here.texts()).toEqual(['Album again'])
  expect(await here.db.mediaFilesV2.count()).toBe(100)

  for (const file of files) drive.deleteFile(file.id)
  await here.sync()
  expect(await here.db.mediaFilesV2.count()).toBe(0)
  // Allows about five reads for each of the 100 files coming and going. If each file read all the
  // others, the arrival alone would take some 10,000.
  expect(reads).toBeLessThan(1000)
})

test('a change by someone who has not heard of it brings no old tag back', async () => {
  const { here, there, drive, stored } = await syncDrive()
  for (const text of ['starred', 'edited']) await here.write(text, { tags: ['work', 'old'] })
  await syncInTurn(here, there)
  const [work = '', old = ''] = drive.tags.all().map((tag) => tag.id)
  drive.renameTag(work, 'job')
  drive.deleteTag(old)
  const [starred, edited] = await there.entries()
  if (!starred || !edited) throw new Error('No entries')
  await there.star(starred)
  // Names the tags by their old words, one renamed and one deleted by now. 'work' has to end as
  // 'job', 'old' has to vanish, and 'new' has to be made.
  await there.save(edited, 'edited again', { tags: ['work', 'old', 'new'] })
  // `there` goes first, so that it syncs its change before `here` has passed anything on.
  await syncInTurn(there, here)
  expect(stored()).toMatchObject([{ tags: ['job'] }, { tags: ['job', 'new'] }])
  for (const device of [here, there]) {
    const tags = await Promise.all((await device.entries()).map((entry) => device.tagsOf(entry)))
    expect(tags).toEqual([['job'], ['job', 'new']])
  }
})

test.each([
  ['answered', true],
  ['not answered', false],
])(
  'no tag that is renamed or deleted during an upload that is %s comes back',
  async (_, isAnswered) => {
    const { here, there, drive, stored, faults, calls } = await syncDrive()
    await here.write('first', { tags: ['work', 'old'] })
    await syncInTurn(here, there)
    const [work = '', old = ''] = drive.tags.all().map((tag) => tag.id)
    await here.save(await here.only(), 'second', { tags: ['work', 'old', 'new'] })
    faults.answerOddly(calls.writeEntry, async (served) => {
      // Changes the tags when the upload has left the device but is not yet served. The condition
      // keeps a repeated upload from doing it again.
      if (drive.tags.get(old)) {
        drive.renameTag(work, 'job')
        drive.deleteTag(old)
      }
      const reply = await served()
      // Without an answer the server has stored the upload all the same, and the device gets an
      // empty object that tells it nothing.
      return isAnswered ? reply : {}
    })
    await here.sync()
    faults.clear()
    await syncInTurn(here, there)
    expect(stored()).toMatchObject([{ text: 'second', tags: ['job', 'new'] }])
    for (const device of [here, there]) {
      expect(await device.tagsOf(await device.only())).toEqual(['job', 'new'])
    }
  },
)

test('a tag that the server has lost is made again', async () => {
  const { here, there, drive, stored } = await syncDrive()
  await here.write('first', { tags: ['work', 'new'] })
  await syncInTurn(here)
  // Takes the record out directly instead of calling `deleteTag()`, after which the devices would
  // drop the word. Here the entries have to keep it.
  drive.tags.delete(drive.tags.all()[0]?.id ?? '')
  await here.star(await here.only())
  await here.write('second', { tags: ['work'] })
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ tags: ['work', 'new'] }, { tags: ['work'] }])
  // 'work' is made again under its old row: a second one for the same word would give 3.
  expect(await here.db.tagWordsV2.count()).toBe(2)
})

test('a tag that is renamed before its sender knows its id is renamed there too', async () => {
  const { here, there, drive, stored, faults, calls } = await syncDrive()
  await here.write('first', { tags: ['work', 'new'] })
  // The tags now exist on the server, but the answer that would have given `here` their ids is
  // lost.
  faults.loseAnswer(calls.writeEntry)
  faults.drop('tags/changes')
  await here.sync()
  drive.renameTag(drive.tags.all()[0]?.id ?? '', 'job')
  await here.save(await here.only(), 'first', { tags: ['new'] })
  // Uses the old word after the rename. It has to end as 'job' rather than as a new tag 'work',
  // although the first entry no longer carries it.
  await here.write('second', { tags: ['work'] })
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ tags: ['new'] }, { tags: ['job'] }])
})

test('a photo that the service missed is sent again, and its entry waits for it', async () => {
  const { here, drive, stored, server, calls } = await syncDrive()
  await here.write('first', { added: ['a.jpg'] })
  const { addFile } = drive
  // The upload is accepted, but no file is recorded, so the device has to notice from what the
  // server shows later.
  drive.addFile = () => undefined as never
  await syncInTurn(here)
  expect(await here.only()).toMatchObject({ synced: SyncState.NOT_SYNCED })
  drive.addFile = addFile
  await syncInTurn(here, here)
  expect(stored()).toMatchObject([{ text: 'first', files: ['a.jpg'] }])
  expect(await here.only()).toMatchObject({ synced: SyncState.SYNCED })
  // The photo alone is sent again. Its entry was written once and needs no second request.
  expect(server.received(calls.writeEntry)).toHaveLength(1)
})

test('a reply that names no tags takes none away', async () => {
  const { here, faults, calls } = await syncDrive()
  faults.answerOddly(calls.writeEntry, async (served) => {
    const { data, ...reply } = (await served()) as { data: object }
    // The entry and its tags are stored as usual, and just the reply lacks them. A missing list
    // must not be read as an empty one.
    return { ...reply, data: { ...data, tags: undefined } }
  })
  await here.write('first', { tags: ['work'] })
  await syncInTurn(here)
  expect(await here.tagsOf(await here.only())).toEqual(['work'])
})

test('a new entry that the server takes for another one keeps its words, and is sent again', async () => {
  const { here, faults, calls, stored } = await syncDrive()
  await here.write('first')
  await syncInTurn(here)
  const { externalId: id } = (await here.only()) as EntryV2
  for (const existed of [true, false]) {
    await here.write(`new ${existed}`)
    // Does not call `served`, so the server stores nothing and the answer names the id of 'first'.
    // Believing it would tie two entries of this device to one on the server, whether `existed` is
    // true or false.
    faults.answerOddly(calls.writeEntry, () => ({
      status: 'ok',
      data: { id, version: 1, existed },
    }))
    await here.sync()
    expect(await here.texts()).toContain(`new ${existed}`)
    faults.clear()
    await here.sync()
  }
  // 'first' and the two new ones, each sent once more after the fault was cleared.
  expect(await here.texts()).toHaveLength(3)
  expect(stored()).toHaveLength(3)
})

test('an entry whose id the server gives to another one keeps its words, here and there', async () => {
  const { here, there, drive, faults } = await syncDrive()
  await here.write('first')
  await here.write('second')
  await syncInTurn(here, there)
  const [first, second] = drive.entries.all()
  const edited = (await there.entries()).find(({ text }) => text === 'second')!
  await there.save(edited, 'second, edited')
  await there.sync()
  faults.answerOddly('/entries/changes', async (served) => {
    const reply = (await served()) as { data: { id: string }[] }
    // For this one run `here` is shown the words of the second entry under the id of the first.
    // Neither text may be lost by it, and the next ordinary run has to set both right.
    for (const entry of reply.data) if (entry.id === second!.id) entry.id = first!.id
    return reply
  })
  await here.sync()
  faults.clear()
  await syncInTurn(here, there)
  expect(await here.texts()).toEqual(['first', 'second, edited'])
})

test('a change list that goes on without news ends the run, for which other journals wait', async () => {
  const { here, drive, faults } = await syncDrive()
  drive.add({ text: 'from elsewhere' })
  await here.write('mine')
  let pages = 0
  faults.answerOddly('/entries/changes', async (served) => {
    // Each answer names another `lastId`, so the list seems to go on though it brings nothing new.
    // A run that trusted this alone would not end.
    return { ...((await served()) as object), lastId: `page ${++pages}` }
  })
  // The run reports that it broke off, but what it had fetched and written by then counts.
  expect(await here.sync()).not.toBe('')
  expect(await here.texts()).toEqual(['from elsewhere', 'mine'])
  expect(drive.entries.size).toBe(2)

  faults.clear()
  drive.add({ text: 'later' })
  expect(await here.sync()).toBe('')
  expect(await here.texts()).toEqual(['from elsewhere', 'later', 'mine'])
})

test('a dead server is not asked about every entry, but a refused entry stops no other', async () => {
  const { here, faults, calls, server, stored } = await syncDrive()
  for (let count = 0; count < 20; count++) await here.write(`entry ${count}`)
  faults.drop(calls.writeEntry, { times: 20 })
  await here.sync()
  // The fault would last for all 20 entries, so fewer than 10 requests show that the run gave up
  // early.
  expect(server.received(calls.writeEntry).length).toBeLessThan(10)

  // Removes the drops that were not used up, which would otherwise hit the next run.
  faults.clear()
  faults.refuse(calls.writeEntry, 'invalid', { times: 12 })
  // 12 of the 20 entries are refused, and the 8 others have to arrive in the same run.
  await here.sync()
  expect(stored()).toHaveLength(8)
})
