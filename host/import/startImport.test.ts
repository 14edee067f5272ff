import { execFileSync } from 'node:child_process'
import { statfs } from 'node:fs/promises'
import { tampered, withDeclaredSize, withSharedBytes, zipOf } from '@host/files/testing/zips'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import { temporaryFile } from '@host/media/testing/mediaHost'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  failed,
  imported,
  lacking,
  startImportHost,
  tooLarge,
  unreadable,
} from './testing/importHost'

// The spies still call the real functions, so files are really read and written until a test
// replaces one of them.
vi.mock('node:fs/promises', { spy: true })

const CANCELLED = { errorCode: 'error.errorMessageImportCancelled' }
/**
 * How many entries may be on their way to the window without an acknowledgement.
 */
const READ_AHEAD = 64

/** An import of many rows that has been read as far as it may without a save. */
async function heldBack() {
  // Manual saving is what makes the import stop: of 1000 rows, 64 arrive and the reader then waits
  // for an answer.
  const host = await startImportHost('manual')
  const answer = host.importFile('a.csv', `date,note\n${'2024-05-01,hello\n'.repeat(1000)}`)
  const untilReceived = (count: number) =>
    vi.waitFor(() => expect(host.received).toHaveLength(count), 30_000)
  await untilReceived(READ_AHEAD)
  return { host, answer, untilReceived }
}

test('reads no faster than the window saves, and answers after the last save', async () => {
  const { host, answer, untilReceived } = await heldBack()
  const answered = vi.fn()
  void answer.then(answered)
  const [first, ...others] = host.received
  // One answer frees one place, even when it reports a failure, so exactly the 65th entry follows.
  await host.acknowledge(first!, 'failed')
  await untilReceived(READ_AHEAD + 1)

  await host.invoke('cancelImport')
  // This pick is not awaited, because it cannot go on before the cancelled import has ended, and
  // that needs the acknowledgements below.
  const next = host.pick(temporaryFile('b.csv'))
  for (const entry of others) await host.acknowledge(entry)
  // The waiting pick has not emptied the folder yet. If it had, media of entries that are still to
  // be saved would be gone.
  expect(host.files()).toEqual(['cachedFiles/importer/default/a.csv'])
  // 64 of the 65 entries are acknowledged by now, and the one outstanding still holds back the
  // answer.
  expect(answered).not.toHaveBeenCalled()

  await host.acknowledge(host.received.at(-1)!, 'withoutSomeMedia')
  const missing = lacking('Files', 'Daylio', READ_AHEAD + 1)
  // What went wrong before the cancellation is reported along with it: entry 1 was not saved, and
  // entry 65 was saved without some media.
  expect(await answer).toEqual([failed('Daylio', 1), missing, CANCELLED])
  expect(await next).toMatchObject({ importedFileName: 'b.csv' })
  // The free places were not filled again, so cancelling stops the reading although 935 rows are
  // left.
  expect(host.received).toHaveLength(READ_AHEAD + 1)
})

test('a reloaded page ends the import, and can start another', async () => {
  const { host, answer } = await heldBack()
  host.context.loadPage()
  // Nothing was acknowledged here. A page that has been loaded anew knows no tickets, so waiting
  // for its answers would never end.
  expect(await answer).toContainEqual(CANCELLED)
  expect(await host.pick(temporaryFile('b.csv'))).toMatchObject({ importedFileName: 'b.csv' })
  expect(host.files()).toEqual(['cachedFiles/importer/default/b.csv'])
})

test('reads and empties nothing outside its work folder', async () => {
  const host = await startImportHost()
  const outside = temporaryFile('a.csv', 'date,note\n2024-05-01,hello')
  await host.attach('a.jpg', 'photo')
  // No file has been chosen yet, so the dialog counts as cancelled.
  expect(await host.invoke('pickFile', { linkedAccountId: '' })).toMatchObject(CANCELLED)
  host.choose(outside)
  expect(await host.invoke('pickFile', { linkedAccountId: '../..' })).toMatchObject({
    status: false,
  })

  const request = { linkedAccountId: '', importedFileDestinationPath: outside }
  // The file exists and can be read, but lies outside the work folder, and that alone must be
  // enough to refuse it.
  expect(await host.invoke('importFile', request)).toHaveLength(1)
  // The one file left is the attached photo: nothing was copied in, and no folder beside it was
  // emptied.
  expect([host.received, host.files().length]).toEqual([[], 1])
})

// Its copy would never end, and hold one of the few threads that read and write all files.
test.skipIf(process.platform === 'win32')('refuses a pipe', async () => {
  const host = await startImportHost()
  const pipe = `${temporaryFile('a.csv')}.zip`
  // Node has no call that makes a pipe, hence the command, which Windows lacks.
  execFileSync('mkfifo', [pipe])
  const errorCode = 'error.errorMessageReadImportFile'
  expect(await host.pick(pipe)).toEqual({ status: false, errorCode })
})

const entry = (text: string, more = {}) => JSON.stringify({ text, date_journal: 1, ...more })
/**
 * Stored without compression, so that the bytes of "photo" and of the names stand in the archive
 * as they are and can be found and changed. By its name, a-1.jpg belongs to the entry a.json.
 */
const journal = () =>
  zipOf({ 'a.json': entry('A'), 'a-1.jpg': 'photo', 'b.json': entry('B') }, { compress: false })
/**
 * Compressed, unlike the journal: a million zero bytes take little room in the archive, and far
 * exceed the 10 that a case below declares.
 */
const bomb = () =>
  zipOf({ 'a.json': entry('A'), 'a-1.jpg': Buffer.alloc(1e6), 'b.json': entry('B') })

// Each row gives a description, the archive, the texts that must arrive and the errors. A photo
// that cannot be used costs its entry only that photo. A broken entry costs only itself, unless
// there is no other. The replacement '../.jpg' is as long as 'a-1.jpg', so the archive stays well
// formed; the member then belongs to no entry, and nothing is reported as missing.
test.each([
  ['cut off', async () => (await journal()).subarray(0, 200), [], [unreadable('ZIP')]],
  ['empty', async () => '', [], [unreadable('ZIP')]],
  ['of no known kind', () => zipOf({ 'Entries/a.html': 'undated', 'a.txt': '' }), [], []],
  ['with nothing but broken JSON', () => zipOf({ 'a.json': '{' }), [], [unreadable('JSON')]],
  [
    'that begins with broken JSON',
    () => zipOf({ 'a.json': '{', 'b.json': entry('B') }),
    ['B'],
    [failed('Rideva V1', 1)],
  ],
  [
    'with a changed byte',
    async () => tampered(await journal(), 'photo', 'phoTo'),
    ['A', 'B'],
    [lacking('Files', 'Rideva V1', 1)],
  ],
  [
    'that inflates beyond what it declares',
    async () => withDeclaredSize(await bomb(), 'a-1.jpg', 10),
    ['A', 'B'],
    [lacking('Files', 'Rideva V1', 1)],
  ],
  [
    'whose members share their bytes',
    async () => withSharedBytes(await journal(), 'a-1.jpg', 'a.json'),
    ['A', 'B'],
    [lacking('Files', 'Rideva V1', 1)],
  ],
  [
    'with a file above the limit',
    async () => withDeclaredSize(await journal(), 'a-1.jpg', MAX_MEDIA_FILE_SIZE + 1),
    ['A', 'B'],
    [tooLarge('Rideva V1', 1)],
  ],
  [
    'with a name that climbs out',
    async () => tampered(await journal(), 'a-1.jpg', '../.jpg'),
    ['A', 'B'],
    [],
  ],
])('imports what is sound of an archive %s', async (_, archive, texts, expectedErrors) => {
  const { errors, entries } = await imported('a.zip', await archive())
  // The arrays must be equally long, so an entry too many fails as well. No row expects media,
  // since the only photo is the damaged part.
  expect(entries).toMatchObject(texts.map((text) => ({ text, media: [] })))
  expect(errors).toEqual(expectedErrors)
})

test('never calls an entry imported without its photos that could not be saved', async () => {
  const host = await startImportHost('manual')
  const answer = host.importFile('a.zip', tampered(await journal(), 'photo', 'phoTo'))
  await vi.waitFor(() => expect(host.received).toHaveLength(2))
  for (const entry of host.received) await host.acknowledge(entry, 'failed')
  // Entry 1 lacks its photo and was not saved either. Only the failure is told, because "lacking
  // files" would suggest that the rest of it is there.
  expect(await answer).toEqual([failed('Rideva V1', 1), failed('Rideva V1', 2)])
})

test('leaves out texts, tags and files far beyond what anybody gives an entry, and says so', async () => {
  // Used twice: as 20,000 tags for the third entry, and for the numbers of 1010 photos for the
  // second.
  const tags = Array.from({ length: 20_000 }, (_, number) => `tag ${number}`)
  const archive = await zipOf({
    'a.json': entry('word '.repeat(5e6)),
    'b.json': entry('B'),
    'c.json': entry('C', { tags }),
    ...Object.fromEntries(tags.slice(0, 1010).map((_, number) => [`b-${number}.jpg`, ''])),
  })
  const { errors, entries } = await imported('a.zip', archive)
  // Each entry breaks a different limit, and text and tags are both reported as "Parts".
  expect(errors).toEqual([
    lacking('Parts', 'Rideva V1', 1),
    lacking('Files', 'Rideva V1', 2),
    lacking('Parts', 'Rideva V1', 3),
  ])
  expect(entries.map(({ media }) => media.length)).toEqual([0, 1000, 0])
  // The first text has 25,000,000 characters and is cut to 16,777,216. The other entries are not
  // affected.
  expect(entries.map(({ text }) => text.length)).toEqual([16 * 1024 * 1024, 1, 1])
  expect(entries.at(-1)?.tags).toEqual(tags.slice(0, 1000))
})

test('refuses a text file that is not the mood tracker’s', async () => {
  const result = await imported('letter.txt', 'Dear reader\nhello\n')
  // The error names the text reader and not ZIP, so the kind of file was told apart before it was
  // refused.
  expect(result).toEqual({ entries: [], errors: [unreadable('Daylio')] })
})

test('an exported journal comes back with the same media', async () => {
  const host = await startImportHost()
  // The extension is in capitals to show that it comes through export and import unchanged.
  await host.attach('a-1.JPG', 'photo')
  const target = temporaryFile('journal.zip')
  const mediaFilesJson = JSON.stringify([{ googleFId: '', name: 'a-1.JPG' }])
  // The same path answers the save dialog of the export.
  host.choose(target)
  await host.invoke('exportToGoogleDriveZip', {
    ...{ ext: 'zip', title: '', saveBtnLabel: '', filterNameExt: '' },
    linkedAccountId: '',
    original: false,
    data: [{ jId: 'a', json: entry('Grüße'), mediaFilesJson }],
  })
  await host.invoke('importFile', { ...(await host.pick(target)), linkedAccountId: '' })
  expect(host.entries()).toMatchObject([{ text: 'Grüße', media: ['.JPG photo'] }])
  // The plain archive does not stay until the application quits.
  expect(host.files()).not.toContain('cachedFiles/importer/default/journal.zip')

  const newPath = host.received[0]?.mediaFilePaths[0]
  // The photo gets a new name of 36 characters and keeps only its extension, so names from an
  // archive never decide where a file lies.
  expect(newPath).toMatch(/^rideva-files:\/\/importer\/\/[\w-]{36}\.JPG$/)
  const request = { prefixes: ['mediaFilesV1', 'default'], name: 'b.jpg', newPath }
  // The address that the import hands out must be one that the persisting channel accepts, or the
  // window could not keep the photo.
  expect(await host.persist('moveFromImporterToIncomingPersistedFile', request)).toBe(true)
  expect(await host.textAt('incoming-fetch/mediaFilesV1/default/b.jpg')).toBe('photo')
})

test('the file and import channels answer a malformed argument with their failure', async () => {
  const host = await startImportHost()
  const nothingPicked = { status: false, errorCode: null, metadata: null, filePaths: [] }
  // What each channel answers when its argument does not fit, in the shape that its callers expect
  // of a failure.
  const failures = {
    pickFiles: nothingPicked,
    pickedFiles: nothingPicked,
    removePickedFile: false,
    saveFile: false,
    exportBase64: false,
    exportToZipFromV2: false,
    exportToGoogleDriveZip: false,
    downloadCoachProgram: '',
    deleteCoachProgram: undefined,
    saveRecordedFile: '',
    pickWallpaper: false,
    pickFile: { status: false, errorCode: 'error.errorMessageDefault' },
    importFile: [unreadable('ZIP')],
    acknowledgeImportEntry: undefined,
  }
  for (const [verb, failure] of Object.entries(failures)) {
    for (const argument of [undefined, null, 7, '..', [], {}]) {
      // The channel's name is given as the message, since otherwise a failure among these 84 calls
      // would not tell where it happened.
      expect(await host.invoke(verb, argument), verb).toEqual(failure)
    }
  }
  // The arguments were refused before any handler began its work.
  expect([host.files(), host.context.platform.shownDialogs]).toEqual([[], []])
})

test('an archive is refused whose photos would fill the disk once they are unpacked', async () => {
  const megabyte = 1024 * 1024
  // The real answer is taken before the function is replaced, and supplies the other fields. The
  // disk then has 1000 MB, of which 90 are free.
  const disk = { ...(await statfs('.')), blocks: 1000, bavail: 90, bsize: megabyte }
  vi.mocked(statfs).mockResolvedValue(disk)
  // Otherwise later tests would see this disk too.
  onTestFinished(() => void vi.mocked(statfs).mockReset())
  // Zero bytes pack so well that the archive itself fits easily. Only the unpacked size, 30 MB
  // against 20, can make the difference.
  const photos = (count: number) =>
    Array.from({ length: count }, (_, index) => [`1-a-${index}.jpg`, Buffer.alloc(10 * megabyte)])
  const archive = (count: number) =>
    zipOf({ '1-a.json': '{"date_journal":1}', ...Object.fromEntries(photos(count)) })

  // This error comes from the import and not from the pick: after a failed pick there would be no
  // path, and the answer would be that of an unreadable ZIP.
  expect(await imported('a.zip', await archive(3))).toEqual({
    errors: [{ errorCode: 'error.errorMessageCannotWrite' }],
    entries: [],
  })
  expect(await imported('a.zip', await archive(2))).toMatchObject({ errors: [], entries: [{}] })
})
