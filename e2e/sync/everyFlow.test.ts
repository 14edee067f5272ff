import { SyncState } from '@shared/journal/enums'
import { FULL_INPUT } from '@shared/journal/testing/fixture'
import { describe, expect, test } from 'vitest'
import type { StandIns } from '../standins/standIns'
import { syncInTurn, type Device, type Entry } from './device'
import { KINDS } from './journal'
import { twoDevices } from './setUp'

/**
 * Stands before the code that a failed run resolves to, so DS0020 reads LCS-DS0020 for sync and
 * LSH-DS0020 for self.
 */
const PREFIXES = { sync: 'LCS-', self: 'LSH-', drive: '' }

/**
 * Sets the row id, the alias and the tag word ids to fixed values, so that two devices' rows can
 * be compared in all their other fields. Tags therefore need a check of their own, by name through
 * tagsOf.
 */
function withoutLocalFields(entry: Entry) {
  return { ...entry, id: 0, alias: null, tagWordIds: [] }
}

describe.each(KINDS)('a journal of the kind %s', (kind) => {
  // Gives both devices the same synced entry, 'first' with the tag 'old', as the common base of
  // later edits. Here must sync before there, or there would find nothing to pull.
  async function sharedEntry() {
    const setting = await twoDevices(kind)
    await setting.here.write('first', { tags: ['old'] })
    await syncInTurn(setting.here, setting.there)
    return setting
  }

  /** A second-generation run ends with a pull, which would learn the ids of its uploads. */
  async function syncWithoutPull(device: Device, faults: StandIns['faults']) {
    // The pull fails on this request, so a device whose upload got no answer stays ignorant of it
    // until its next run. A fault on the upload itself has to be armed before this helper is
    // called, because the run starts here.
    faults.drop('tags/changes')
    await device.sync()
    faults.clear()
  }

  test('carries an entry, its edits and its deletion to another device', async () => {
    const { here, there, stored } = await twoDevices(kind)
    // The accent and the markup have to arrive unaltered, since the two rows are compared in full
    // below.
    const draft = { ...FULL_INPUT, text: 'é <p>first</p>', tags: ['work', 'trip'] }
    await here.write('', { ...draft, added: ['a.jpg', 'b.mp3'] })
    await syncInTurn(here, there)

    const arrived = await there.only()
    expect(arrived.synced).toBe(SyncState.SYNCED)
    expect(withoutLocalFields(arrived)).toEqual(withoutLocalFields(await here.only()))
    expect(await there.tagsOf(arrived)).toEqual(['work', 'trip'])
    const files = await there.filesOf(arrived)
    expect(files.map((file) => file.mimeType).sort()).toEqual(['audio/mpeg', 'image/jpeg'])
    expect([...here.media.files.keys()].filter((path) => path.startsWith('incoming'))).toEqual([])

    const removed = files.filter((file) => file.ext === '.jpg')
    await there.save(arrived, 'second', { tags: ['trip', 'home'], removed })
    await syncInTurn(there, here)
    // toMatchObject ignores further fields of an object but not further items of an array, so this
    // also proves that there is one entry and that the photo is gone from it.
    expect(stored()).toMatchObject([{ text: 'second', tags: ['trip', 'home'], files: ['b.mp3'] }])
    expect(await here.tagsOf(await here.only())).toEqual(['trip', 'home'])
    expect(await here.filesOf(await here.only())).toMatchObject([{ ext: '.mp3' }])

    await here.delete(await here.only())
    await syncInTurn(here, there)
    expect([stored(), await there.entries(), [...there.media.files]]).toEqual([[], [], []])
    // Adding up the tables of both generations makes the check hold whichever of them the kind
    // fills.
    expect((await there.db.tagWordsV1.count()) + (await there.db.tagWordsV2.count())).toBe(1)
  })

  test('what was deleted elsewhere goes once no entry is open', async () => {
    const { here, there } = await twoDevices(kind)
    await here.write('first', { added: ['a.jpg'] })
    await syncInTurn(here, there)
    await there.delete(await there.only())
    // Only there syncs, so the deletion is on the server before here, with its entry open, hears
    // of it.
    await syncInTurn(there)
    here.isEntryOpen = true
    await here.sync()
    // The photo has to stay as well as the row, because somebody may still be looking at it.
    expect(await here.filesOf(await here.only())).toHaveLength(1)
    here.isEntryOpen = false
    await syncInTurn(here)
    expect(await here.entries()).toEqual([])
  })

  test('where both changed the text, both texts are kept', async () => {
    const { here, there, stored } = await sharedEntry()
    await here.save(await here.only(), 'mine', { tags: ['old', 'mine'] })
    await there.save(await there.only(), 'theirs', { tags: ['theirs'], added: ['a.jpg'] })
    // There goes first, so its text is on the server when here finds the conflict. The third run
    // brings the outcome back to there.
    await syncInTurn(there, here, there)
    const [mine, theirs] = stored().sort((a, b) => a.text.localeCompare(b.text))
    // Tags are merged although the texts are split: there replaced 'old' by 'theirs' and here
    // added 'mine', which makes ['theirs', 'mine']. 'old' must not return from the side that
    // merely kept it.
    expect([mine, theirs]).toMatchObject([
      { text: 'mine', files: [] },
      { text: 'theirs', tags: ['theirs', 'mine'], files: ['a.jpg'] },
    ])
    for (const device of [here, there]) expect(await device.texts()).toEqual(['mine', 'theirs'])
  })

  test('what was changed here lands on the newer text, and nothing else does', async () => {
    const { here, there, stored } = await sharedEntry()
    await there.save(await there.only(), 'first, continued', { tags: ['old', 'new'], sentiment: 1 })
    await syncInTurn(there)
    // Here has not pulled yet, so it stars a row that still has the old text and tags. Only the
    // star may be applied to the newer version.
    await here.star(await here.only())
    await syncInTurn(here, there)
    expect(stored()).toMatchObject([{ text: 'first, continued', tags: ['old', 'new'], files: [] }])
    for (const device of [here, there]) {
      expect(await device.only()).toMatchObject({ favourite: true, sentiment: 1 })
    }

    // Each side now changes something different, the star there and the tags here, and both
    // changes have to survive.
    await there.star(await there.only(), false)
    await here.save(await here.only(), 'first, continued', { tags: ['new'], sentiment: 1 })
    await syncInTurn(there, here, there)
    expect(stored()).toMatchObject([{ text: 'first, continued', tags: ['new'], files: [] }])
    expect(await there.only()).toMatchObject({ favourite: false })
  })

  test.each(['create', 'update'])('a lost answer to an %s undoes nothing', async (call) => {
    const { here, there, faults, calls, stored } = await twoDevices(kind)
    await here.write('first')
    if (call === 'update') {
      await syncInTurn(here)
      await here.save(await here.only(), 'second')
    }
    // Armed after the first sync of the update case, so that it hits the write of 'second' and not
    // the create. The server has the change, but here does not know it.
    faults.loseAnswer(calls.writeEntry)
    await syncWithoutPull(here, faults)
    await syncInTurn(there)
    // After a lost create the other device goes on with the entry, after a lost update the sender
    // does. In both cases the retry has to recognise its own earlier write, or the result would be
    // a second entry or an older text.
    if (call === 'create') await there.save(await there.only(), 'first, continued')
    else await here.save(await here.only(), 'third')
    await syncInTurn(there, here, there)
    const text = call === 'create' ? 'first, continued' : 'third'
    expect([stored().length, await here.texts(), await there.texts()]).toEqual([1, [text], [text]])
  })

  test('another device outlives a lost answer with what it made of the change', async () => {
    const { here, there, faults, calls, stored } = await sharedEntry()
    await here.save(await here.only(), 'first', { tags: ['old', 'mine'], sentiment: 1 })
    await here.star(await here.only())
    faults.loseAnswer(calls.writeEntry)
    await syncWithoutPull(here, faults)
    await syncInTurn(there)
    // There has seen the change that here believes unsent, and alters it again. It takes away
    // 'mine', sets the sentiment from 1 to 2 and removes the star, so a blind retry by here would
    // show in each of them.
    await there.save(await there.only(), 'first', { tags: ['old', 'theirs'], sentiment: 2 })
    await there.star(await there.only(), false)
    await syncInTurn(there)
    here.restart()
    await syncInTurn(here, there)
    expect(stored()).toMatchObject([{ tags: ['old', 'theirs'], favourite: false }])
    for (const device of [here, there]) expect(await device.only()).toMatchObject({ sentiment: 2 })
  })

  test('a change that never arrived is laid over what another device has made since', async () => {
    const { here, there, faults, calls, stored } = await sharedEntry()
    await here.save(await here.only(), 'first', { tags: ['old', 'mine'], sentiment: 1 })
    // Unlike a lost answer, the dropped request never reaches the server, so there edits the entry
    // without having seen 'mine'.
    faults.drop(calls.writeEntry)
    await syncWithoutPull(here, faults)
    await there.save(await there.only(), 'first', { tags: ['old', 'theirs'], activity: 2 })
    await syncInTurn(there, here, there)
    // Both devices started from ['old']. There made it ['old', 'theirs'], and the late change of
    // here adds 'mine' to that instead of replacing the list.
    expect(stored()).toMatchObject([{ tags: ['old', 'theirs', 'mine'] }])
    for (const device of [here, there]) expect(await device.only()).toMatchObject({ sentiment: 1 })
  })

  test.each([
    ['nothing', {}, ['first']],
    ['the text', { text: 'first, continued' }, ['first, continued']],
    ['a mood', { sentiment: 1 }, ['first']],
  ])('a restored journal that does not know of an upload keeps %s', async (_, change, texts) => {
    const { here, there, faults, calls, stored } = await twoDevices(kind)
    await here.write('first')
    // Taken before the upload, so the restored row counts as never sent although the server has
    // the entry.
    const restore = await here.backUp()
    await syncInTurn(here, there)
    await restore()
    // The mood case falls back to the text 'first' and leaves { sentiment: 1 } in details. The
    // text case leaves details empty, so only its text is compared at the end.
    const { text = 'first', ...details } = { text: undefined, ...change }
    if (Object.keys(change).length > 0) await here.save(await here.only(), text, details)
    faults.drop(calls.writeEntry)
    await syncWithoutPull(here, faults)
    await syncInTurn(here, there)
    // Comparing the whole list also rules out a second entry, which is what an upload taken for
    // new would create.
    expect(stored().map((entry) => entry.text)).toEqual(texts)
    for (const device of [here, there]) {
      expect(await device.only()).toMatchObject({ text: texts[0], ...details })
    }
  })

  test('a restored journal does not repeat a change in place of a later one', async () => {
    const { here, there } = await sharedEntry()
    await here.save(await here.only(), 'first', { sentiment: 1, address: 'Pier' })
    // The backup holds the edit to 1 and 'Pier' as still unsent, though it is sent right
    // afterwards and then replaced by there with 2 and 'Harbour'.
    const restore = await here.backUp()
    await syncInTurn(here, there)
    await there.save(await there.only(), 'first', { sentiment: 2, address: 'Harbour' })
    await syncInTurn(there, here)
    await restore()
    // The star is made after the restore and is really new, so it must go up while the older edit
    // beside it must not.
    await here.star(await here.only())
    await syncInTurn(here, there)
    for (const device of [here, there]) {
      const details = { sentiment: 2, address: 'Harbour', favourite: true }
      expect(await device.only()).toMatchObject(details)
    }
  })

  // The second column is what there does in the meantime: a text is saved over the entry, null
  // deletes it. The third lists the texts that must remain, in sorted order.
  test.each([
    ['as it was', '', ['first, continued']],
    ['with another text', 'first, changed', ['first, changed', 'first, continued']],
    ['deleted', null, ['first, continued']],
  ])('an edit of an entry that a restored journal lacks finds it %s', async (...given) => {
    const [, theirs, texts] = given
    const { here, there, stored } = await twoDevices(kind)
    // This backup is older than the entry, so restoring it removes the row altogether, and the
    // edit below starts from a copy read before that.
    const restore = await here.backUp()
    await here.write('first', { tags: ['old'], added: ['a.jpg'] })
    await syncInTurn(here, there)
    const entry = await here.only()
    if (theirs) await there.save(await there.only(), theirs, { tags: ['old'] })
    if (theirs === null) await there.delete(await there.only())
    await syncInTurn(there)
    await restore()
    // The row is gone, so seenTags has to say which tags the editor started from. That way 'mine'
    // can be told apart as the only addition.
    await here.save(entry, 'first, continued', { seenTags: ['old'], tags: ['old', 'mine'] })
    await syncInTurn(here, there, here)
    expect(
      stored()
        .map(({ text }) => text)
        .sort(),
    ).toEqual(texts)
    // One photo in total, even where a conflict leaves two entries, so the copy must not take the
    // photo along. If there deleted the entry, its photo is gone too and only the text comes back.
    expect(stored().flatMap(({ files }) => files)).toHaveLength(theirs === null ? 0 : 1)
    for (const device of [here, there]) expect(await device.texts()).toEqual(texts)
  })

  test('a star changes nothing else, however little of a detail there is', async () => {
    const { here, there, stored } = await twoDevices(kind)
    // Values that a check for truthiness would lose: a longitude and a temperature of 0, and music
    // with a title but no artist.
    const details = {
      location: { lat: 51.5, lng: 0 },
      music: { title: 'Song' },
      weather: { degreeC: 0, description: 'Frost' },
      type: '' as const,
    }
    await here.write('first', details)
    await syncInTurn(here, there)
    await there.star(await there.only())
    await syncInTurn(there, here)
    expect(stored()).toMatchObject([{ favourite: true }])
    for (const device of [here, there]) {
      const entry = await device.only()
      expect(entry).toMatchObject({ lat: 51.5, weatherDegreeC: 0, musicTitle: 'Song', type: '' })
      // The generations name the longitude differently. It has to be 0 itself, not null or
      // undefined.
      expect('lon' in entry ? entry.lon : entry.lng).toBe(0)
    }
  })

  test('an entry that was changed since its deletion comes back with its media', async () => {
    const { here, there, stored } = await sharedEntry()
    await here.save(await here.only(), 'first', { added: ['a.jpg'] })
    await syncInTurn(here, there)
    await here.delete(await here.only())
    await there.save(await there.only(), 'first, continued', { added: ['b.jpg'] })
    // The edit goes up first, so here sends its deletion for a version that it has not seen. The
    // entry then returns to here with the photo that here had deleted as well as the new one.
    await syncInTurn(there, here, there)
    const files = ['a.jpg', 'b.jpg']
    expect(stored()).toMatchObject([{ text: 'first, continued', files }])
    for (const device of [here, there]) {
      expect(await device.texts()).toEqual(['first, continued'])
      const found = await device.filesOf(await device.only())
      expect(found.map((file) => device.photoOf(file)).sort()).toEqual(files)
    }
  })

  test('a photo outlives the deletion of its entry by someone who had not seen it', async () => {
    const { here, there, faults, calls, stored } = await sharedEntry()
    await there.save(await there.only(), 'second', { added: ['a.jpg'] })
    // The text goes up without its photo. As here syncs first in the next round, it gets 'second'
    // before there sends the photo, and so deletes an entry whose photo it has not seen.
    faults.refuse(calls.writeFile, 'forbidden')
    await there.sync()
    await syncInTurn(here, there)
    expect(await here.texts()).toEqual(['second'])
    await here.delete(await here.only())
    await syncInTurn(here, there)
    expect(stored()).toMatchObject([{ text: 'second', files: ['a.jpg'] }])
    for (const device of [here, there]) {
      expect(await device.filesOf(await device.only())).toHaveLength(1)
    }
  })

  test('a deletion after an unanswered change of its own goes through', async () => {
    const { here, there, faults, calls, stored } = await sharedEntry()
    await here.save(await here.only(), 'second')
    faults.loseAnswer(calls.writeEntry)
    await syncWithoutPull(here, faults)
    // The server has a later version than here knows of, but it is here's own. It must not be
    // mistaken for another device's edit, which would bring the entry back.
    await here.delete(await here.only())
    await syncInTurn(here, there)
    expect([stored(), await here.entries(), await there.entries()]).toEqual([[], [], []])
  })

  test('what an earlier release left unsynced goes on syncing', async () => {
    const { here, there, stored } = await sharedEntry()
    // Clears seen in the entries and trashes of both generations, and the version of the trashes
    // too. The next sync then has no record of what a change was based on. It has to run after the
    // edits and before the sync, as saving may write these fields anew.
    const forgetBases = async () => {
      for (const name of ['entriesV1', 'entriesV2', 'trashesV1', 'trashesV2']) {
        const version = name.startsWith('trashes') ? { version: undefined } : {}
        await here.db
          .table(name)
          .toCollection()
          .modify({ seen: undefined, ...version })
      }
    }
    await here.save(await here.only(), 'second')
    await here.write('new')
    await forgetBases()
    await syncInTurn(here, there)
    expect(await there.texts()).toEqual(['new', 'second'])

    for (const entry of await here.entries()) await here.star(entry)
    for (const entry of await there.entries()) {
      await there.save(entry, String(entry.text), { tags: ['trip'] })
    }
    // Only here loses its bases. The star from here and the tag from there touch different things,
    // so neither may undo the other or cause a copy.
    await forgetBases()
    await syncInTurn(there, here, there)
    expect(await there.entries()).toMatchObject([{ favourite: true }, { favourite: true }])

    const [entry] = await here.entries()
    await here.save(entry, 'mine')
    // Both devices edit their first row, which has to be the same entry. 'second' then splits into
    // 'mine' and 'theirs' while 'new' stays, which makes three texts.
    await there.save((await there.entries())[0], 'theirs')
    await forgetBases()
    await syncInTurn(there, here, there)
    expect(await there.texts()).toEqual(['mine', 'new', 'theirs'])

    for (const entry of await here.entries()) await here.delete(entry)
    await forgetBases()
    await syncInTurn(here, there)
    expect([stored(), await there.entries()]).toEqual([[], []])
  })

  test.each([
    ['heard of it', false],
    ['not heard of it', true],
  ])('an edit outlives a deletion elsewhere, having %s', async (_, isDeaf) => {
    const { here, there, faults } = await sharedEntry()
    await here.save(await here.only(), 'kept', { added: ['a.jpg'] })
    await there.delete(await there.only())
    await syncInTurn(there)

    // Matches the change lists of both generations that would report the deletion, so here sends
    // its edit without knowing that the entry is gone.
    if (isDeaf) faults.drop(/(trashes|v3)\/changes$/)
    await here.sync()
    await syncInTurn(there, here)
    expect([await here.texts(), await there.texts()]).toEqual([['kept'], ['kept']])
    expect(await there.filesOf(await there.only())).toHaveLength(1)
  })

  test('an entry that is edited during its upload stays unsynced', async () => {
    const { here, faults, calls, stored } = await twoDevices(kind)
    await here.write('first')
    // The stall holds the request: reached resolves once it is under way, release lets it go on.
    // The run must not be awaited before release, or the test would hang.
    const upload = faults.stall(calls.writeEntry)
    const run = here.sync()
    await upload.reached
    await here.save(await here.only(), 'second')
    upload.release()
    await run
    // The answer confirms 'first', not the text saved meanwhile. Marking the row as synced would
    // keep 'second' from ever being sent.
    expect(await here.only()).toMatchObject({ text: 'second', synced: SyncState.NOT_SYNCED })

    await syncInTurn(here)
    expect(stored()).toMatchObject([{ text: 'second' }])
  })

  test('what is saved while photos travel does not wait for all of them', async () => {
    const { here, there, faults, calls, stored } = await twoDevices(kind)
    const photos = ['a.jpg', 'b.jpg', 'c.jpg', 'd.jpg']
    await here.write('album', { added: photos })
    const upload = faults.stall(calls.writeFile)
    const run = here.sync()
    await upload.reached
    await here.write('news')
    // Set while the first photo is held up, so the run has to end with fewer than the four photos
    // stored. The next full run sends the rest, each of them once.
    here.isAwaited = true
    upload.release()
    await run
    expect(stored()[0]?.files.length).toBeLessThan(photos.length)

    here.isAwaited = false
    await syncInTurn(here, there)
    const album = stored().find(({ text }) => text === 'album')
    expect([stored().length, album?.files.sort()]).toEqual([2, photos])
    for (const entry of await here.entries()) expect(entry.synced).toBe(SyncState.SYNCED)
  })

  test('an entry that is deleted during its first upload does not come back', async () => {
    const { here, faults, calls, stored } = await twoDevices(kind)
    await here.write('first')
    const upload = faults.stall(calls.writeEntry)
    const run = here.sync()
    await upload.reached
    // The create is under way but unanswered, so the deletion has to be remembered until the entry
    // can be removed from the server as well.
    await here.delete(await here.only())
    upload.release()
    await run
    await syncInTurn(here)
    expect([await here.entries(), stored()]).toEqual([[], []])
  })

  test.each(['writeEntry', 'writeFile'] as const)(
    'a lost answer to %s doubles nothing',
    async (call) => {
      const { here, faults, calls, stored } = await twoDevices(kind)
      await here.write('once', { added: ['a.jpg'] })
      faults.loseAnswer(calls[call])
      // The run has to report a failure although the server took the write. The next one must find
      // what arrived rather than send it again.
      expect(await here.sync()).not.toBe('')

      await syncInTurn(here)
      expect(stored()).toMatchObject([{ text: 'once', tags: [], files: ['a.jpg'] }])
      expect(await here.filesOf(await here.only())).toHaveLength(1)
    },
  )

  test('an entry that is deleted after an unanswered create does not come back', async () => {
    const { here, faults, calls, stored } = await twoDevices(kind)
    await here.write('arrived')
    faults.loseAnswer(calls.writeEntry)
    await syncWithoutPull(here, faults)
    await here.write('never arrived')
    // A single drop would leave room for another write in the same run. The check below confirms
    // that only 'arrived' got through.
    faults.drop(calls.writeEntry, { times: 2 })
    await syncWithoutPull(here, faults)
    expect(stored()).toMatchObject([{ text: 'arrived' }])

    for (const entry of await here.entries()) await here.delete(entry)
    await syncInTurn(here)
    expect([await here.entries(), stored()]).toEqual([[], []])
    // Both deletions are settled, even that of the entry which the server never had. A trash row
    // left behind would be tried again in later runs.
    expect((await here.db.trashesV1.count()) + (await here.db.trashesV2.count())).toBe(0)
  })

  test('a photo that is removed before its upload has an id does not come back', async () => {
    const { here, faults, calls, stored } = await twoDevices(kind)
    await here.write('first', { added: ['a.jpg'] })
    faults.loseAnswer(calls.writeFile)
    await syncWithoutPull(here, faults)
    // The photo is on the server, but here has no id for it, so removing it takes more than
    // deleting the local file.
    expect(stored()).toMatchObject([{ files: ['a.jpg'] }])

    const entry = await here.only()
    await here.save(entry, 'second', { removed: await here.filesOf(entry) })
    await syncInTurn(here)
    expect([await here.filesOf(entry), stored()]).toMatchObject([[], [{ files: [] }]])
  })

  test('a reply of 200 that confirms nothing marks nothing as synced', async () => {
    const { here, faults, calls } = await twoDevices(kind)
    await here.write('first')
    // The status alone says success, yet the reply does not confirm the write, so the entry must
    // stay unsynced and be sent again.
    faults.fail(calls.writeEntry, { code: 200 })
    expect(await here.sync()).toBe(`${PREFIXES[kind]}DS0020`)
    expect((await here.only()).synced).toBe(SyncState.NOT_SYNCED)
  })

  test('a page that could not be stored comes again', async () => {
    const { here, there } = await sharedEntry()
    await there.write('second')
    await syncInTurn(there)
    // The table into which a pull puts new rows first, which depends on the kind. A hook that
    // throws on creation makes storing the page fail.
    const table = kind === 'drive' ? here.db.filesToDownloadV1 : here.db.entriesV2
    const diskFull = () => {
      throw new Error('The disk is full')
    }
    table.hook('creating', diskFull)
    expect(await here.sync()).toBe(`${PREFIXES[kind]}DS0030`)

    table.hook('creating').unsubscribe(diskFull)
    await syncInTurn(here)
    // The place in the change list must not move past a page that was not stored, or 'second'
    // would never arrive.
    expect(await here.texts()).toEqual(['first', 'second'])
  })

  test('a 5xx is tried once more after two seconds, a refusal is not', async () => {
    const { here, faults, calls, server } = await twoDevices(kind)
    faults.fail(calls.changes, { code: 503 })
    expect([await here.sync(), here.waits]).toEqual(['', [2000]])
    faults.refuse(calls.changes, 'forbidden', { code: 403 })
    expect(await here.sync()).toBe(`${PREFIXES[kind]}DS0030`)
    // The 503, its repetition and the 403 make three. A fourth request would mean that the refusal
    // was retried.
    expect(server.received(calls.changes)).toHaveLength(3)
  })

  test('a cancelled run ends without its answer and claims no success', async () => {
    const { here, faults, calls } = await twoDevices(kind)
    await here.write('first')
    const upload = faults.stall(calls.writeEntry)
    const run = here.sync()
    await upload.reached
    expect(Object.values(here.progress.at(-1) ?? {})).toMatchObject([{ isSyncing: true }])
    // The stalled upload is never released, so the run can end only if cancelling does not wait
    // for the answer.
    here.cancel()
    expect(await run).toBeUndefined()
    expect(here.log.at(-1)).toMatch(/: Cancelled$/)
    expect(Object.values(here.progress.at(-1) ?? {})).toMatchObject([{ isSyncing: false }])
  })

  test('a journal that is unlinked during a run gets no rows back', async () => {
    const { here, there, faults, calls } = await twoDevices(kind)
    await there.write('first')
    await syncInTurn(there)
    const pull = faults.stall(calls.changes)
    const run = here.sync()
    await pull.reached
    // The account disappears while the page of changes is on its way. Neither its rows nor the
    // account itself may be written back when the page arrives.
    await here.db.linkedAccounts.clear()
    pull.release()
    await run
    expect([await here.entries(), await here.account()]).toEqual([[], undefined])
  })

  test('nothing is asked while the journal is paused or nobody is signed in', async () => {
    const { here, there, cloud, server } = await twoDevices(kind)
    await here.db.linkedAccounts.update(cloud.id, { pauseSync: true })
    there.idToken = null
    // A pause is no failure and yields undefined, while a missing token yields a code.
    expect([await here.sync(), await there.sync()]).toEqual([undefined, `${PREFIXES[kind]}DS0001`])
    expect(server.requests).toEqual([])
  })

  test('the identity token goes only to our services, and no secret into the log', async () => {
    const { here, faults, calls, server } = await twoDevices(kind)
    await here.write('private', { added: ['a.jpg'] })
    // The refusal makes the run log an error. Without that, the check for secrets would pass on a
    // log that has nothing to tell.
    faults.refuse(calls.writeFile, 'forbidden')
    await here.sync()
    const bearers = server.received((request) => request.bearer === here.idToken)
    expect(bearers.filter(({ path }) => /^\/(google|self-hosted)/.test(path))).toEqual([])
    expect(here.log.join()).toMatch(/DS0021/)
    // 'private' is the text of the entry, so this also covers what the user wrote.
    expect(here.log.join()).not.toMatch(/private|eyJ|access-|Basic/)
  })
})
