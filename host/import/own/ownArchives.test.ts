/*
 * Runs whole imports of archives built in memory, and compares the entries that arrive and the
 * errors that are reported. Plain archives go through in one call. Encrypted ones take two: the
 * import of the file gives back a prompt, and a second call answers it with the passphrase. The
 * small builders v1 and v2 make the JSON of an entry, in which given fields replace the defaults.
 */
import { zipOf } from '@host/files/testing/zips'
import { drive, encryptBlock, encryptFile } from '@host/media/testing/encryptedDrive'
import { expect, test, vi } from 'vitest'
import { failed, imported, lacking, startImportHost } from '../testing/importHost'

const entryDate = new Date('2020-02-03T04:05:06Z')
const weather = { id: 800, description: 'clear', icon: '01d', place: 'Oslo' }
/**
 * The date is written as milliseconds here and as an ISO string in v2, so both forms get read.
 */
const v1 = (fields: object = {}) => JSON.stringify({ date_journal: +entryDate, ...fields })
const v2 = (fields: object = {}) =>
  JSON.stringify({ schemaVersion: 2, dateOfJournal: entryDate, ...fields })
const common = {
  text: '<p>Hi</p>',
  type: 'html',
  timezone: 'Europe/Oslo',
  address: 'Oslo',
  sentiment: 1.25,
  favourite: true,
  tags: ['snow'],
}

test('reads a first-generation archive, each entry with the media named after it', async () => {
  // A first-generation entry marks coordinates and temperature as absent with this number. Entry 2
  // must come out with null for both.
  const absent = Number.MAX_VALUE
  const { errors, entries } = await imported(
    'journal.ZIP',
    await zipOf({
      '22-b.json': v1({
        ...{ lat: absent, lon: absent, weather: { ...weather, degree_c: absent } },
        photos: ['22-b-gone.jpg'],
      }),
      '1-a.json': v1({
        ...common,
        mood: 3,
        photos: ['1-a-y.JPG', '1-a-x.jpg'],
        lat: 59,
        lon: 10,
        music_artist: 'A',
        music_title: 'T',
      }),
      '3-c.json': v1({ date_journal: 'never', tags: 'no list' }),
      '4-d.json': '{"text": "cut o',
      '5-e.json': v1({ text: 'kept', tags: 'no list' }),
      '1-a-x.jpg': 'first',
      '1-a-y.JPG': 'second',
      '1-a-z.exe': 'no media',
      'deep/22-b-x.jpg': 'not at the root',
      'other.jpg': 'of no entry',
      '.hidden.json': 'ignored',
    }),
  )
  // The numbers follow the sorted names, so 22-b.json is entry 2 although it is packed first. It
  // names a photo that no member brings. Entry 3 fails by its date and entry 4 by its broken JSON,
  // while the bad tags of entry 5 cost only the tags.
  expect(errors).toEqual([
    lacking('Files', 'Rideva V1', 2),
    failed('Rideva V1', 3),
    failed('Rideva V1', 4),
    lacking('Parts', 'Rideva V1', 5),
  ])
  // The entry names 1-a-y.JPG before 1-a-x.jpg, and that order wins over the archive's.
  expect(entries).toMatchObject([
    {
      ...common,
      entryDate,
      activity: 3,
      location: { lat: 59, lng: 10 },
      music: { artist: 'A', title: 'T' },
      media: ['.JPG second', '.jpg first'],
    },
    {
      type: 'markdown',
      tags: [],
      location: null,
      weather: { ...weather, degreeC: null },
      media: [],
    },
    { text: 'kept', tags: [] },
  ])
})

/**
 * The digits are entryDate in milliseconds.
 */
const jId = '1580702706000-aaaaBBBB1111cccc'

test.each([
  ['first', { [`${jId}.json`]: v1() }, (letter: string) => `${jId}-${letter.repeat(16)}`],
  ['second', { 'entry.json': v2() }, (letter: string) => letter],
])('attachments of any kind come back from a %s-generation export', async (_, entry, named) => {
  // Such an attachment could pass for another product's journal. In the second case a.json also
  // sorts before entry.json, so the kind has to be told from the archive's first member.
  const list = '{"entries":[]}'
  const archive = await zipOf({
    ...entry,
    [`${named('a')}.json`]: list,
    [`${named('b')}.pdf`]: 'ticket',
    [`${named('c')}.json`]: '{',
    '.DS_Store': '',
    'Thumbs.db': '',
  })
  expect(await imported('a.zip', archive)).toMatchObject({
    errors: [],
    entries: [{ entryDate, media: [`.json ${list}`, '.pdf ticket', '.json {'] }],
  })
})

test.each([
  ['first', { '1-a.json': v1(), '1-a-x.jpg': 'photo', '2-b.json': v1() }],
  ['second', { 'e1/e1.json': v2(), 'e1/a.jpg': 'photo', 'e2/e2.json': v2() }],
])('a %s-generation archive that was packed again keeps its media', async (_, contents) => {
  // The outer folder has a dot in its name, which must not be taken for the start of an extension.
  const packed = Object.entries(contents).map(([name, it]) => [`My journal 1.2/${name}`, it])
  const { errors, entries } = await imported('a.zip', await zipOf(Object.fromEntries(packed)))
  expect(errors).toEqual([])
  expect(entries).toMatchObject([{ media: ['.jpg photo'] }, { media: [] }])
})

test('first-generation archives that were packed into one keep their media', async () => {
  // Two outer folders mean that none is stripped, so stems keep their folder: "to 1.2.2020/2-b"
  // has 15 characters, and the first 15 of the later photo's name are the same. The search for the
  // dot starts after the folder, or the stem would end at "to 1".
  const archive = await zipOf({
    [`2019/${jId}.json`]: v1(),
    [`2019/${jId}-${'a'.repeat(16)}.jpg`]: 'photo',
    [`2019/${jId}-${'b'.repeat(16)}.json`]: '{}',
    'to 1.2.2020/2-b.json': v1(),
    'to 1.2.2020/2-b-x.jpg': 'later photo',
  })
  expect(await imported('a.zip', archive)).toMatchObject({
    errors: [],
    entries: [{ media: ['.jpg photo', '.json {}'] }, { media: ['.jpg later photo'] }],
  })
})

test('reads a second-generation archive, each entry with the media of its folder', async () => {
  const full = {
    ...common,
    activity: 2,
    location: { lat: -1, lng: 2 },
    music: { artist: 'A', title: 'T' },
    weather: { ...weather, degreeC: -4 },
  }
  const { errors, entries } = await imported(
    'journal.zip',
    await zipOf({
      'e1/e1.json': v2(full),
      'e1/a.png': 'one',
      'e1/deeper/b.png': 'too deep',
      'e2/e2.json': v2({ text: null }),
      'e2/a.png': 'two',
      'root.json': v2(),
      'c.mp4': 'three',
    }),
  )
  // The picture in e1/deeper belongs to no entry, and is left out without a report.
  expect(errors).toEqual([])
  expect(entries).toMatchObject([
    { ...full, entryDate, media: ['.png one'] },
    { text: '', media: ['.png two'] },
    { media: ['.mp4 three'] },
  ])
})

test('an entry with more values than the memory might hold costs only itself', async () => {
  // The million records and four signs around them make 1,000,004, just over the limit of
  // parseJson. At about 3 MB the text stays well below the size limit for entries, so it is the
  // count that stops it.
  const endless = `{"schemaVersion":2,"tags":[${'{},'.repeat(1_000_000)}0]}`
  const archive = await zipOf({ 'e1/e1.json': v2(), 'e2/e2.json': endless, 'e3/e3.json': v2() })
  const { errors, entries } = await imported('a.zip', archive)
  // The file is alone in its folder, so it counts as an entry without being parsed first, and
  // fails under its own number.
  expect(errors).toEqual([failed('Rideva V2', 2)])
  expect(entries).toHaveLength(2)
})

test('asks for the passphrase of an encrypted archive, and reports what stays shut', async () => {
  const text = Buffer.from('Grüße')
  const block = (plain: string) => encryptBlock(Buffer.from(plain))
  const photo = encryptFile('photo')
  // In e1 the text is split after three bytes, which is in the middle of the "ü": G and r take one
  // byte each, and ü takes two. The ciphertext in b.json is no readable entry, so it counts as an
  // attachment. In e2 the text is no block at all, and the location decrypts to something that is
  // no location.
  const archive = await zipOf({
    'encryptedPrivateKey.p8': drive.encryptedPrivateKey,
    'e1/e.json': v2({
      text: [text.subarray(0, 3), text.subarray(3)].map(encryptBlock).join('\n'),
      weather: { ...weather, place: block('Bergen') },
      location: null,
      encryptedLocation: block('{"lat":60.4,"lng":5.3}'),
    }),
    'e1/a.jpg': photo.bytes,
    'e1/a-key.txt': `${photo.key.iv}\n${photo.key.encryptedSharedKey}`,
    'e1/b.json': photo.bytes,
    'e1/b-key.txt': `${photo.key.iv}\n${photo.key.encryptedSharedKey}`,
    'e2/e.json': v2({
      text: 'damaged',
      address: block('Oslo'),
      location: null,
      encryptedLocation: block('nowhere'),
    }),
    'e3/e.json': v2(),
    'e3/keyless.jpg': photo.bytes,
  })
  const host = await startImportHost()
  const prompt = (await host.importFile('backup.zip', archive)) as object
  // The passphrase comes after the spread, since the prompt has a field of that name that is just
  // true.
  const unlock = (passphrase: string) =>
    host.invoke('importEncryptedRidevaV2', { ...prompt, linkedAccountId: '', passphrase })

  expect(prompt).toMatchObject({ passphrase: true, encryptedPrivateKey: drive.encryptedPrivateKey })
  // A wrong passphrase sends nothing and uses nothing up: the same prompt is answered again below.
  await expect(unlock('wrong')).rejects.toThrow()
  expect(host.received).toEqual([])

  const name = 'Encrypted Rideva V2'
  // Two damaged fields of entry 2 make one report. Entry 3 arrives without the photo that has no
  // key file.
  expect(await unlock(drive.passphrase)).toEqual([
    lacking('Parts', name, 2),
    lacking('Files', name, 3),
  ])
  expect(host.entries()).toMatchObject([
    {
      text: 'Grüße',
      weather: { place: 'Bergen' },
      location: { lat: 60.4, lng: 5.3 },
      media: ['.jpg photo', '.json photo'],
    },
    { text: '', address: 'Oslo', location: null },
    { media: [] },
  ])
})

test('an encrypted text without end holds up nothing else, and can be cancelled', async () => {
  // Each of the 200,000 lines waits for a turn of the event loop, which is what lets the
  // cancellation get in between.
  const endless = `${encryptBlock(Buffer.from('word'))}\n`.repeat(200_000)
  const archive = await zipOf({
    'encryptedPrivateKey.p8': drive.encryptedPrivateKey,
    'e1/e.json': v2(),
    'e2/e.json': v2({ text: endless }),
  })
  const host = await startImportHost()
  const prompt = (await host.importFile('backup.zip', archive)) as object
  const { passphrase } = drive
  // Not awaited yet, as the test has to act while the import is still running.
  const answer = host.invoke('importEncryptedRidevaV2', {
    ...prompt,
    linkedAccountId: '',
    passphrase,
  })
  // Once the first entry has arrived, the endless one is next.
  await vi.waitFor(() => expect(host.received).toHaveLength(1))
  await host.invoke('cancelImport')
  expect(await answer).toContainEqual({ errorCode: 'error.errorMessageImportCancelled' })
  // The part of the text decrypted so far must not arrive as an entry.
  expect(host.received).toHaveLength(1)
})
