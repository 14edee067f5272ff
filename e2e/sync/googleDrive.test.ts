/*
 * Syncs simulated devices through a shared Drive folder and compares what they and the folder hold
 * afterwards. A test takes a fresh setting from googleDrive(), writes on `here` or `there`, and
 * passes the content on with syncInTurn, where the order of the arguments decides who uploads and
 * who receives. Trouble comes in two ways: `faults` drops, refuses, stalls or repeats matching
 * requests, and `folder` changes files behind the backs of the devices. Where two runs must
 * overlap, one is started without await and held at a stalled request while the other side acts.
 * Results are read from the device databases, the folder and the requests the server has received.
 */
import { randomBytes } from 'node:crypto'
import { CompressedState } from '@shared/journal/enums'
import { ABSENT_V1 } from '@shared/journal/generation'
import { expect, test } from 'vitest'
import type { Received } from '../standins/frame/exchange'
import { Device, syncInTurn } from './device'
import { twoDevices } from './setUp'

async function googleDrive() {
  const { folder, ...setting } = await twoDevices('drive')
  // The check narrows the type, so that the tests can use `folder` without asking again whether
  // there is one.
  if (!folder) throw new Error('No folder')
  // Puts a file straight into the folder, past the checks and naming of a device. This is how
  // damaged content, unusual names and second files of one name get there.
  const addFile = (name: string, content: string) =>
    folder.create(name, 'application/json', Buffer.from(content))
  return { ...setting, folder, addFile }
}

test('JPEG files come reduced and others whole, also large ones and those before 1970', async () => {
  const { here, there, server } = await googleDrive()
  const film = randomBytes(6 * 1024 * 1024)
  // Bytes are set under the name before write() attaches that name. Names without an entry here,
  // such as a.jpg, need no preparation.
  here.media.picked.set('film.mp4', film)
  await here.write('old', { entryDate: new Date('1965-05-05'), added: ['a.jpg', 'film.mp4'] })
  await syncInTurn(here, there)

  // Sorting by extension makes the comparison independent of the order in which the files arrived.
  const files = await there.db.mediaFilesV1.toCollection().sortBy('ext')
  expect(files).toMatchObject([
    { ext: '.jpg', compressed: CompressedState.COMPRESSED_YES },
    { ext: '.mp4', compressed: CompressedState.COMPRESSED_NOT_REQUIRED },
  ])
  expect([...there.media.files.values()].some((bytes) => bytes.equals(film))).toBe(true)
  // One request for a reduced image means that the film was not asked for in that form. The film
  // of 6 MiB goes up in pieces that start at 0 and 5 MiB, which makes two session requests.
  expect([server.received('=s1080').length, server.received(/sessions/).length]).toEqual([1, 2])
})

test('an attached JSON file is not taken for an entry', async () => {
  const { here, there } = await googleDrive()
  await here.write('entry', { added: ['list.json'] })
  // The second turn of `here` lets the sender, too, meet its own JSON attachment in the folder.
  await syncInTurn(here, there, here)
  expect(await there.texts()).toEqual(['entry'])
  expect(await there.db.mediaFilesV1.toArray()).toMatchObject([{ ext: '.json' }])
})

test('a first sync that is cut short goes on where it stopped', async () => {
  const { here, there, faults, server } = await googleDrive()
  for (const text of ['a', 'b', 'c']) await there.write(text)
  await syncInTurn(there)
  const download = /files\/gfile/
  faults.drop(download)
  expect(await here.sync()).toBe('DS0031')
  // The mark must stay unset after a failed run, or the rest of the first sync could be taken for
  // done.
  expect((await here.account())?.firstTimeSynced).toBeUndefined()

  await syncInTurn(here, there)
  expect(await here.texts()).toEqual(['a', 'b', 'c'])
  // The dropped request counts as received: one that failed and three that succeeded make four.
  // Fetching a finished file again would raise the number.
  expect(server.received(download)).toHaveLength(4)
  expect((await here.account())?.firstTimeSynced).toBe(true)
  expect(await here.db.filesToDownloadV1.count()).toBe(0)
})

test('a sparse file gets defaults, and a damaged one is reported without its content', async () => {
  const { here, addFile } = await googleDrive()
  addFile('1-sparse.json', '{"date_journal":1,"text":"sparse","weather":null,"tags":["Work"]}')
  // The word stands without quotes, so parsing fails right at it. The messages of JSON.parse can
  // quote the text around the error, so logging such a message as it is would put a piece of the
  // journal into the log.
  addFile('2-damaged.json', '{"text":private')
  expect(await here.sync()).toBe('DS0031')
  // The sparse entry is there although the same run ended with an error: one unreadable file does
  // not keep the others out. Its tag arrives in lower case, 'Work' as 'work'.
  const entry = await here.only()
  expect(entry).toMatchObject({ previewText: 'sparse', lat: ABSENT_V1, weatherId: -1 })
  expect(await here.tagsOf(entry)).toEqual(['work'])
  expect(here.log.join()).not.toContain('private')
})

test('a file whose name cannot be an id here is left alone', async () => {
  const { here, addFile } = await googleDrive()
  // The name without its extension becomes the id of the entry. The second name leaves nothing
  // before '.json', and the third is 2000 characters long.
  for (const name of ['1-sound', '', 'x'.repeat(2000)]) {
    addFile(`${name}.json`, '{"date_journal":1,"text":"words"}')
  }
  expect(await here.sync()).toBe('')
  expect(await here.entries()).toMatchObject([{ jId: '1-sound' }])
})

test('a photo whose name the host cannot keep is left alone', async () => {
  const { here, folder, addFile } = await googleDrive()
  addFile('1-first.json', '{"date_journal":1,"text":"words"}')
  // These hold path separators of both kinds, a NUL character and too great a length. The last has
  // about 150 characters but over 300 bytes in UTF-8, so a limit that counts characters would let
  // it through.
  const odd = ['b/c.jpg', 'b\\c.jpg', 'b\0.jpg', `${'x'.repeat(300)}.jpg`, `b.${'é'.repeat(150)}`]
  for (const name of ['a.jpg', ...odd]) {
    // The prefix is the id of the entry above, which ties the photo to it.
    folder.create(`1-first-${name}`, 'image/jpeg', Buffer.from(name))
  }
  expect(await here.sync()).toBe('')
  expect(await here.db.mediaFilesV1.toArray()).toMatchObject([{ name: '1-first-a.jpg' }])
})

test('a damaged file holds up neither a change nor a deletion of its entry', async () => {
  const { here, there, folder, stored } = await googleDrive()
  await here.write('first')
  await syncInTurn(here, there)
  const [file] = folder.files()
  const damage = () => folder.replace(file?.id ?? '', Buffer.from('{"text":'))
  damage()
  // The star makes `here` write the entry. Its own copy has to replace the broken content, since
  // nothing can be merged from that.
  await here.star(await here.only())
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ text: 'first' }])
  expect((await there.only()).favourite).toBe(true)

  // Now the deletion meets a file that cannot be read. It has to go all the same, or the entry
  // would stay in the folder for good.
  damage()
  await there.delete(await there.only())
  await syncInTurn(there, here)
  expect([folder.files(), await here.entries()]).toEqual([[], []])
})

test('a file that has taken the place of a deleted one is not overwritten unseen', async () => {
  const { here, there, folder, addFile, faults, calls } = await googleDrive()
  await here.write('first')
  await syncInTurn(here, there)
  const [file] = folder.files()
  const anew = { ...JSON.parse(String(file?.bytes)), text: 'second' }
  // The new file has the same name and the same entry id inside, but another file id and another
  // text.
  folder.replace(file?.id ?? '', null)
  addFile(file?.name ?? '', JSON.stringify(anew))
  await here.star(await here.only())
  // Without the list of changes, `here` does not learn of the exchange before it tries to send its
  // star.
  faults.drop(calls.changes)
  await here.sync()
  await syncInTurn(here, there)
  // Whether 'first' survives beside it is left open; what counts is that 'second' is not lost.
  expect(await there.texts()).toContain('second')
})

test('a journal that is linked anew loses what was deleted meanwhile, and nothing else', async () => {
  const { here, there } = await googleDrive()
  for (const text of ['deleted', 'kept']) await here.write(text, { added: ['a.jpg'] })
  await syncInTurn(here, there)
  // This entry has not been uploaded when the link is renewed. Its absence from the folder must
  // not be read as a deletion.
  await here.write('new')
  await there.delete((await there.entries()).find(({ text }) => text === 'deleted')!)
  await syncInTurn(there)
  // Without a page token the next run cannot ask for changes since the last one and has to list
  // the folder anew. It learns of the deletion from what is no longer listed.
  await here.db.linkedAccounts.toCollection().modify({ pageToken: undefined })
  await syncInTurn(here)
  expect(await here.texts()).toEqual(['kept', 'new'])
  expect(await here.db.mediaFilesV1.count()).toBe(1)
})

test.each(['its changes', 'a new listing'])(
  'a folder that was emptied on Drive, as %s tell, is filled again from here',
  async (told) => {
    const { here, there, folder } = await googleDrive()
    // The letters 'a' (97) to 'k' (107). With the one photo of 'a' this makes the 12 files
    // expected below.
    const texts = Array.from({ length: 11 }, (_, at) => String.fromCharCode(97 + at))
    for (const text of texts) await here.write(text, { added: text === 'a' ? ['a.jpg'] : [] })
    await syncInTurn(here, there)
    // Null in place of bytes removes the file.
    for (const { id } of folder.files()) folder.replace(id, null)
    if (told === 'a new listing') {
      await here.db.linkedAccounts.toCollection().modify({ pageToken: undefined })
    }
    await syncInTurn(here, there, here)
    expect([await here.texts(), await there.texts()]).toEqual([texts, texts])
    expect(folder.files()).toHaveLength(12)
    expect(await there.db.mediaFilesV1.count()).toBe(1)
  },
)

test('an entry lists its photos, also those that have not arrived where it is changed', async () => {
  const { here, there, faults, calls, journal } = await googleDrive()
  await here.write('first', { added: ['a.jpg'] })
  // The entry goes up but its photo does not, so `there` stars an entry whose photo it has never
  // seen. Writing it back must not strike a.jpg from the list.
  faults.refuse(calls.writeFile, 'forbidden')
  await here.sync()
  await syncInTurn(there)
  await there.star(await there.only())
  await syncInTurn(there)
  await here.save(await here.only(), 'first', { added: ['b.jpg'] })
  await there.save(await there.only(), 'first', { added: ['c.jpg'] })
  await syncInTurn(here, there, here, there)
  // Should the journal have no such method, the call gives undefined, which is not equal to an
  // empty list, so the check cannot pass by default.
  expect(journal.unlisted?.()).toEqual([])
  const names = async (device: Device) =>
    (await device.filesOf(await device.only())).map((file) => device.photoOf(file))
  expect(await names(here)).toEqual(['a.jpg', 'b.jpg', 'c.jpg'])
  expect(await names(there)).toEqual(await names(here))
})

test('an access token that expires during a run is renewed', async () => {
  const { here, faults, calls, google, stored } = await googleDrive()
  await here.write('first')
  // The order matters here and in the later tests that stall a request: start the run without
  // await, wait until the request is reached, act, release, and then await the run. Awaiting the
  // run before the release would hang.
  const pull = faults.stall(calls.changes)
  const run = here.sync()
  await pull.reached
  google.revokeTokens()
  pull.release()
  expect([await run, stored().length]).toEqual(['', 1])
})

/**
 * Matches downloads of content, either whole (alt=media) or as a reduced image, but not listings
 * or searches.
 */
const isContent = ({ url }: Received) =>
  url.searchParams.get('alt') === 'media' || url.pathname.includes('/thumbnails/')

test("another site's page is not taken for a file, which is fetched again", async () => {
  const { here, there, faults } = await googleDrive()
  await here.write('first', { added: ['a.jpg', 'b.mp3'] })
  await syncInTurn(here)
  faults.answerOddly(isContent, () => '<html>Log in to the network</html>')
  expect(await there.sync()).toBe('DS0031')
  expect(await there.texts()).toEqual([])
  faults.clear()

  // The entry comes, but its media do not yet.
  faults.answerOddly(
    (request) => isContent(request) && !request.path.endsWith('/gfile1'),
    () => '<html>',
  )
  expect(await there.sync()).not.toBe('')
  // The page must not be stored as if it were the photo. The media stay to be fetched, which the
  // next run does.
  expect(await there.filesOf(await there.only())).toEqual([])
  faults.clear()
  await syncInTurn(there)
  const files = await there.filesOf(await there.only())
  expect(files.map((file) => there.photoOf(file)).sort()).toEqual(['a.jpg', 'b.mp3'])
})

test('of two files of one name, both texts are kept, and both go with a deletion', async () => {
  const { here, there, folder, addFile, stored } = await googleDrive()
  await here.write('one')
  await syncInTurn(here)
  const [file] = folder.files()
  const twin = JSON.parse(String(file?.bytes))
  // Drive allows several files of one name in a folder. The twin carries the same entry id,
  // another text and a very early change date, so a rule that the later one wins would lose 'two'.
  addFile(file?.name ?? '', JSON.stringify({ ...twin, text: 'two', date_modified: 1 }))
  await syncInTurn(here, there)
  expect([await here.texts(), await there.texts()]).toEqual([
    ['one', 'two'],
    ['one', 'two'],
  ])

  for (const entry of await there.entries()) await there.delete(entry)
  await syncInTurn(there, here)
  expect([folder.files(), stored(), await here.texts()]).toEqual([[], [], []])
})

test('an upload that is carried out twice leaves one file', async () => {
  const { here, there, folder, faults } = await googleDrive()
  await here.write('one', { added: ['a.jpg'] })
  const isUpload = ({ method, path }: Received) => method === 'POST' && path.includes('upload')
  // Covers both uploads, that of the entry and that of the photo. If the doubles stayed, the
  // folder would hold four files instead of two.
  faults.repeat(isUpload, { times: 2 })
  await syncInTurn(here)
  expect(folder.files()).toHaveLength(2)
  await here.save(await here.only(), 'two')
  // The new text must reach the file that was kept. If 'one' lived on in a double, it would come
  // back as a second entry.
  await syncInTurn(here, there, here)
  expect([await here.texts(), await there.texts()]).toEqual([['two'], ['two']])
})

test('a first sync takes the texts of all files of one name, also if they come at once', async () => {
  const { here, there, folder, addFile } = await googleDrive()
  // Adds for each file in the folder one more of the same name per mark, with the mark appended to
  // the text: 'a' with the marks 'b' and 'c' gives 'ab' and 'ac'.
  function addTwins(...marks: string[]) {
    for (const { name, bytes } of folder.files()) {
      const entry = JSON.parse(String(bytes))
      for (const mark of marks) addFile(name, JSON.stringify({ ...entry, text: entry.text + mark }))
    }
  }
  await here.write('a')
  await syncInTurn(here)
  addTwins('b', 'c')
  await syncInTurn(there, here, there)
  const texts = ['a', 'ab', 'ac']
  expect([await there.texts(), await here.texts()]).toEqual([texts, texts])

  // Also of the further entries.
  addTwins('d')
  await syncInTurn(there, here, there)
  const all = ['a', 'ab', 'abd', 'ac', 'acd', 'ad']
  expect([await there.texts(), await here.texts()]).toEqual([all, all])
  expect(folder.files()).toHaveLength(6)
})

test('two devices that meet a second file at once make one further entry', async () => {
  const { here, there, folder, addFile, faults } = await googleDrive()
  await here.write('one')
  await syncInTurn(here, there)
  const [file] = folder.files()
  const twin = JSON.parse(String(file?.bytes))
  addFile(file?.name ?? '', JSON.stringify({ ...twin, text: 'two', date_modified: 1 }))
  // `there` is held at its search for files while `here` carries out the whole separation. It then
  // goes on with a view of the folder that is out of date, and must still arrive at the same
  // further entry as `here`.
  const search = faults.stall(({ url }) => url.searchParams.has('q'))
  const run = there.sync()
  await search.reached
  await syncInTurn(here)
  search.release()
  await run
  await syncInTurn(here, there)
  expect([await here.texts(), await there.texts()]).toEqual([
    ['one', 'two'],
    ['one', 'two'],
  ])
})

test('what is added to a further entry before its first upload is kept', async () => {
  const { here, there, folder, addFile, faults } = await googleDrive()
  // Both files have one name and so stand for one entry id. `older` is the one with the text
  // 'one'.
  const [older] = ['one', 'two'].map((text) =>
    addFile('1-aaaaaaaaaaaaaaaa.json', JSON.stringify({ date_journal: 1, text })),
  )
  if (!older) throw new Error('No file')
  // Taking the older file away for now lets both devices settle on 'two'. When it is put back,
  // 'one' is the text that needs a further entry.
  folder.log.put({ ...older, bytes: null })
  await syncInTurn(here, there)
  folder.log.put(older)
  const deletion = faults.stall(({ method }) => method === 'DELETE')
  const run = here.sync()
  await deletion.reached
  await syncInTurn(there)
  // The restart comes while the deletion is still held, so `here` has to carry on from what it had
  // stored by then.
  here.restart()
  deletion.release()
  await run
  const further = (await here.entries()).find(({ text }) => text === 'one')
  await here.save(further, 'one, continued')
  await syncInTurn(here, there)
  const texts = ['one, continued', 'two']
  expect([await here.texts(), await there.texts()]).toEqual([texts, texts])
})

test('of files of one text, one entry is left with the star and the tags of all', async () => {
  const { here, there, folder, addFile, faults } = await googleDrive()
  await here.write('one', { tags: ['a'] })
  await syncInTurn(here, there)
  await there.star(await there.only())
  const [file] = folder.files()
  const twin = JSON.parse(String(file?.bytes))
  // With the first file there are now three of one text, with the tags 'a', 'b' and 'c'. The star
  // exists just on `there` so far.
  for (const tag of ['b', 'c']) addFile(twin.id + '.json', JSON.stringify({ ...twin, tags: [tag] }))
  // The two surplus files cannot be removed in the first run. Star and tags must be neither lost
  // nor left incomplete when a later run finishes the job.
  faults.fail(({ method }) => method === 'DELETE', { times: 2 })
  expect(await there.sync()).toBe('DS0031')
  await syncInTurn(there, here, there)
  for (const device of [here, there]) {
    const entry = await device.only()
    const tags = await device.tagsOf(entry)
    expect([entry.favourite, tags.toSorted()]).toEqual([true, ['a', 'b', 'c']])
  }
  expect(folder.files()).toHaveLength(1)
})

test('words that arrive while the deletion of their entry looks for its files are kept', async () => {
  const { here, there, faults } = await googleDrive()
  await here.write('one')
  await syncInTurn(here, there)
  await there.delete(await there.only())
  await here.save(await here.only(), 'one and more')
  // The search belongs to the deletion by `there`. While it is held, `here` uploads its longer
  // text, so the file that is found is no longer the one that was deleted.
  const search = faults.stall(({ url }) => url.searchParams.has('q'))
  const run = there.sync()
  await search.reached
  await syncInTurn(here)
  search.release()
  await run
  await syncInTurn(there, here)
  expect([await here.texts(), await there.texts()]).toEqual([['one and more'], ['one and more']])
})

test('a text that changes in the older file, while its entry is deleted here, is kept', async () => {
  const { here, there, folder, addFile, faults } = await googleDrive()
  await here.write('one')
  await syncInTurn(here, there)
  const [file] = folder.files()
  const twin = { ...JSON.parse(String(file?.bytes)), text: 'two' }
  addFile(file?.name ?? '', JSON.stringify(twin))
  const search = faults.stall(({ url }) => url.searchParams.has('q'))
  const run = there.sync()
  await search.reached
  // The deletion is meant for 'one', the text that `there` knew. The file gets more words before
  // the search is answered, so neither it nor the twin 'two' may go.
  await there.delete(await there.only())
  folder.replace(file?.id ?? '', Buffer.from(JSON.stringify({ ...twin, text: 'one and more' })))
  search.release()
  await run
  await syncInTurn(there, here, there)
  expect([await here.texts(), await there.texts()]).toEqual([
    ['one and more', 'two'],
    ['one and more', 'two'],
  ])
})

test('an entry that is saved after its deletion elsewhere does not give way to another', async () => {
  const { journal, here, there, faults, calls } = await googleDrive()
  const third = await Device.link(journal)
  await here.write('one')
  await syncInTurn(here, there, third)
  // This copy is taken while the entry still exists and is saved after the deletion has arrived,
  // as when an editor stays open meanwhile.
  const opened = await here.only()
  await third.save(await third.only(), 'two')
  await there.delete(await there.only())
  // `third` comes last with a change of its own, so the deletion gives way and 'two' is stored
  // again.
  await syncInTurn(there, here, third)
  await here.save(opened, 'three')
  // `here` therefore sends 'three' without having heard of 'two'. Both texts have to survive.
  faults.drop(calls.changes)
  await here.sync()
  await syncInTurn(here, there)
  expect(await there.texts()).toEqual(['three', 'two'])
})

test('a photo that arrives after the deletion of its entry brings it back', async () => {
  const { here, there, faults, calls, stored } = await googleDrive()
  await here.write('first', { added: ['a.jpg'] })
  const upload = faults.stall(calls.writeFile)
  const run = here.sync()
  // The entry is already in the folder at this point, since `there` can receive and delete it
  // while the photo is still on its way.
  await upload.reached
  await syncInTurn(there)
  await there.delete(await there.only())
  await syncInTurn(there)
  upload.release()
  await run
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ text: 'first', files: ['a.jpg'] }])
  expect(await there.filesOf(await there.only())).toHaveLength(1)
})

test('a deletion that could not be sent does not take what has come since', async () => {
  const { here, there, folder, faults, stored } = await googleDrive()
  await there.write('first', { added: ['unseen.jpg'] })
  await syncInTurn(there)
  const [file] = folder.files()
  if (!file) throw new Error('No file')
  // Its sender did not have the photo.
  const bytes = Buffer.from(JSON.stringify({ ...JSON.parse(String(file.bytes)), photos: [] }))
  folder.replace(file.id, bytes)
  const isPhoto = ({ path }: Received) => path.includes('/thumbnails/') || path.endsWith('gfile2')
  // `here` has to delete the entry without having received the photo, and nine failures outlast
  // the attempts of that run.
  faults.drop(isPhoto, { times: 9 })
  await here.sync()
  await here.delete(await here.only())
  // Another device has settled on a second file of that name.
  folder.create(file.name, file.mimeType, bytes)
  folder.replace(file.id, null)
  faults.clear()
  // The search for the files to delete fails, so the deletion stays unsent while the folder holds
  // a newer file of that name.
  faults.drop(({ url }) => Boolean(url.searchParams.get('q')))
  await here.sync()
  await syncInTurn(here, here, there)
  expect(stored()).toMatchObject([{ text: 'first', files: ['unseen.jpg'] }])
  for (const device of [here, there]) expect(await device.db.mediaFilesV1.count()).toBe(1)
})

test('a photo that is on its way brings its entry back, though the deletion is not heard of', async () => {
  const { here, there, faults, calls, stored } = await googleDrive()
  await here.write('first', { added: ['a.jpg'] })
  // Unlike in the test of the stalled upload, the photo is not under way when the entry is
  // deleted; it is still waiting on `here`.
  faults.refuse(calls.writeFile, 'forbidden')
  await here.sync()
  await syncInTurn(there)
  await there.delete(await there.only())
  await syncInTurn(there)
  // The photo is sent in a run that cannot know of the deletion, so the entry has to be brought
  // back afterwards.
  faults.drop(calls.changes)
  await here.sync()
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ text: 'first', files: ['a.jpg'] }])
  expect(await there.filesOf(await there.only())).toHaveLength(1)
})

test('a photo that was deleted during its upload comes back with its entry', async () => {
  const { here, faults, calls, folder, addFile } = await googleDrive()
  await here.write('first', { added: ['a.jpg'] })
  const upload = faults.stall(calls.writeFile)
  const run = here.sync()
  await upload.reached
  await here.delete(await here.only())
  upload.release()
  await run

  const [file] = folder.files()
  const kept = { ...JSON.parse(String(file?.bytes)), text: 'kept' }
  // The file that the deletion was meant for is gone, and one with a new id and the text 'kept'
  // has its name. The deletion must not pass over to it, and the photo has to be attached to it
  // again.
  folder.replace(file?.id ?? '', null)
  addFile(file?.name ?? '', JSON.stringify(kept))
  faults.refuse(/files\/gfile1$/, 'forbidden')
  await here.sync()
  await syncInTurn(here)
  expect(await here.texts()).toEqual(['kept'])
  expect(await here.filesOf(await here.only())).toHaveLength(1)
})

test('a deleted entry that comes back from a backup takes its photos along', async () => {
  const { here, there, stored } = await googleDrive()
  await here.write('first', { added: ['a.jpg'] })
  await syncInTurn(here, there)
  await here.save(await here.only(), 'first, continued')
  // The backup is made between the change and its upload, so it holds the longer text. The entry
  // is then uploaded and deleted everywhere, so after the restore the photo has to be sent once
  // more.
  const restore = await here.backUp()
  await syncInTurn(here)
  await here.delete(await here.only())
  await syncInTurn(here, there)
  await restore()
  await syncInTurn(here, there)
  expect(stored()).toMatchObject([{ text: 'first, continued', files: ['a.jpg'] }])
  for (const device of [here, there]) {
    const files = await device.filesOf(await device.only())
    expect(files.map((file) => device.photoOf(file))).toEqual(['a.jpg'])
  }
})

test('a file is found behind an empty page', async () => {
  const { here, faults, calls, folder } = await googleDrive()
  await here.write('once')
  // The file is created, but `here` does not hear of it and has to search before it tries again.
  faults.loseAnswer(calls.writeEntry)
  // The first page of the search is empty but names a next one. Taking it for 'not found' would
  // upload the entry a second time.
  faults.answerOddly(
    ({ url: { searchParams: query } }) => query.has('q') && !query.has('pageToken'),
    () => ({ files: [], nextPageToken: '1' }),
  )
  await here.sync()
  await here.sync()
  expect(folder.files()).toHaveLength(1)
})

test('a rate limit brings a pause, and then an end of the run', async () => {
  const { here, there, faults, server } = await googleDrive()
  for (let count = 0; count < 20; count++) await here.write(`${count}`)
  await syncInTurn(here)
  // Drive uses status 403 for a lack of permission as well, so the reason has to tell the two
  // apart.
  faults.refuse(isContent, 'userRateLimitExceeded', { code: 403, times: Infinity })
  expect(await there.sync()).toBe('DS0031')
  expect(there.waits.length).toBeGreaterThan(0)
  // With 20 entries waiting, even one repetition for each would make 40 requests. Fewer than 25
  // shows that the run gives up as a whole.
  expect(server.received(isContent).length).toBeLessThan(25)
})

test('after a broken connection, only the rest of a film is sent', async () => {
  const { here, there, faults, server } = await googleDrive()
  const film = randomBytes(16 * 1024 * 1024)
  here.media.picked.set('film.mp4', film)
  await here.write('wedding', { added: ['film.mp4'] })
  // Matches the piece that starts at so many MiB; 5 stands for 'bytes 5242880-'. The hyphen keeps
  // longer numbers with the same beginning from matching.
  const piece = (start: number) => (request: Received) =>
    request.headers['content-range']?.startsWith(`bytes ${start * 1024 * 1024}-`) ?? false
  faults.drop(piece(5), { times: 2 })
  // These pieces arrive and just their answers are lost, so they must not be sent again, unlike
  // the dropped piece at 5.
  for (const start of [10, 15]) faults.loseAnswer(piece(start))
  await syncInTurn(here, there)

  // Requests without a body carry no piece of the film and are left out.
  const sent = server.received(/sessions/).filter(({ body }) => body.length > 0)
  // The slice removes 'bytes ', and parseInt stops at the hyphen. The piece at 5 fails twice and
  // succeeds the third time, which gives 0, 5, 5, 5, 10, 15.
  const starts = sent.map(({ headers }) => parseInt(String(headers['content-range']).slice(6)))
  expect(starts.map((start) => start / 1024 / 1024)).toEqual([0, 5, 5, 5, 10, 15])
  expect([...there.media.files.values()].some((bytes) => bytes.equals(film))).toBe(true)
  expect(await there.filesOf(await there.only())).toHaveLength(1)
})

test('what fits into a nearly full drive is sent, and the rest is not offered each time', async () => {
  const { here, folder, server, calls, stored } = await googleDrive()
  const films = Array.from({ length: 20 }, (_, at) => `${at}.mp4`)
  for (const film of films) here.media.picked.set(film, randomBytes(10_000))
  here.media.picked.set('long.mp4', randomBytes(6 * 1024 * 1024))
  // No film fits, at 10,000 bytes or more, nor does a long text of 12,000 characters. The short
  // texts and the photos do, though they come after things that were too large.
  folder.freeSpace = 9000
  await here.write('films', { added: ['long.mp4', ...films] })
  await here.write('photos', { added: ['a.jpg', 'b.jpg'] })
  for (let count = 0; count < 12; count++) await here.write(`long ${'words '.repeat(2000)}`)
  await here.write('short')
  expect(await here.sync()).toBe('B0002')
  expect(stored().map(({ text, files }) => [text, files.length])).toEqual([
    ['films', 0],
    ['photos', 2],
    ['short', 0],
  ])
  expect(server.received(/sessions/)).toEqual([])
  // Two of these requests are for the photos, so of the 21 films just a few may be tried before
  // the rest are held back.
  expect(server.received(calls.writeFile).length).toBeLessThan(8)
  // Waiting does not make room, so a full drive must not be treated like a rate limit.
  expect(here.waits).toEqual([])

  folder.freeSpace = Infinity
  await syncInTurn(here)
  // 15 entries (films, photos, twelve long ones, short) and 23 media (the long film, 20 films, two
  // photos).
  expect(folder.files()).toHaveLength(15 + 23)
})

test('an entry that is deleted before its photos have arrived stays deleted', async () => {
  const { here, there, folder, faults } = await googleDrive()
  await there.write('first', { added: ['a.jpg', 'b.jpg'] })
  await syncInTurn(there)
  const photo = faults.stall(/=s1080$/)
  const run = here.sync()
  await photo.reached
  // The entry is already here while its first photo is being fetched. When the download goes on,
  // it must neither bring the entry back nor leave the photos in the queue.
  await here.delete(await here.only())
  photo.release()
  await run
  await syncInTurn(here, there, here)
  expect([folder.files(), await here.texts(), await there.texts()]).toEqual([[], [], []])
  expect(await here.db.filesToDownloadV1.count()).toBe(0)
})
