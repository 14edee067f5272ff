/*
 * Sends requests through the media channels of a test host and judges them by three things: the
 * answer, the files left on disk, and the text served at the media addresses. A local server
 * stands in for the remote side, so downloads, uploads and refusals take the same path as in use.
 * Reading a file by its address also leaves a plain copy in `cachedFiles`, and several tests rely
 * on that to show that a later write or deletion drops it. Spies replace the disk check, the fetch
 * or a removal where a real failure would be hard to bring about.
 */
import { createDecipheriv } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { createTestContext } from '@host/app/testing/testContext'
import * as unwritable from '@host/disk/unwritable'
import { expect, test, vi } from 'vitest'
import { importEncryptedPrivateKey } from './endToEnd'
import * as folders from './folders'
import { startMedia } from './startMedia'
import { drive, encryptFile } from './testing/encryptedDrive'
import { filesUnder, LOCAL, serve, startMediaHost, writeFileAt } from './testing/mediaHost'

const photo = { prefixes: LOCAL, name: 'a.jpg' }
const PHOTO = 'mediaFilesV1/default/a.jpg'

test('stores a download as bare AES-256-CBC, and sends the given headers', async () => {
  const host = await startMediaHost()
  const { url, requests } = await serve({ '/a': 'sixteen bytes!!!' })
  const headers = { Authorization: 'Bearer t' }
  expect(await host.persist('persistResource', { ...photo, url: `${url}/a`, headers })).toBe(true)

  const stored = readFileSync(host.at('files', PHOTO))
  const { fileSystemEncryptionKey: key, fileSystemEncryptionIV: iv } = host.context.secrets
  const decipher = createDecipheriv('aes-256-cbc', key, iv)
  // The text fills one block of 16 bytes, so the padding adds a second whole one. A stored IV or
  // header would make the file longer than 32.
  expect(stored).toHaveLength(32)
  expect(`${decipher.update(stored)}${decipher.final()}`).toBe('sixteen bytes!!!')
  expect(requests[0]?.headers.authorization).toBe('Bearer t')
})

test('replaces a file and its plain copy only by a complete download', async () => {
  const host = await startMediaHost()
  const { url } = await serve({ '/old': 'old', '/new': 'new', '/signIn.html': 'Welcome' })
  await host.persist('persistResource', { ...photo, url: `${url}/old` })

  const pages = ['cut', 'missing', 'signIn.html'].map((page) => `${url}/${page}`)
  // Each of these fails before `store.write` has a complete file, so the old one must survive all
  // of them.
  for (const bad of [...pages, 'http://127.0.0.1:1/', 'data:,new']) {
    expect(await host.persist('persistResource', { ...photo, url: bad })).toBe(false)
  }
  // The download is 3 bytes of text: not the 4 that are announced, not a picture, and more than
  // the 2 that are allowed.
  for (const expected of [{ size: 4 }, { isPicture: true }, { maxSize: 2 }]) {
    const request = { ...photo, url: `${url}/new`, ...expected }
    expect(await host.persist('persistResource', request)).toBe(false)
  }
  expect(host.files()).toEqual([`files/${PHOTO}`])
  // This also makes a plain copy of the old file, which the next successful write has to drop.
  expect(await host.textAt(`fetch/${PHOTO}`)).toBe('old')

  await host.persist('persistResource', { ...photo, url: `${url}/new` })
  // The copy is gone by the time the channel answers, so the next request cannot be served old
  // bytes.
  expect(host.files('cachedFiles')).toEqual([])
  expect(await host.textAt(`fetch/${PHOTO}`)).toBe('new')
})

test('gives up a film without end before it has filled the disk', async () => {
  const host = await startMediaHost()
  // The first question about room is answered with yes and later ones with no, so the download is
  // stopped midway and not refused at its start.
  vi.spyOn(unwritable, 'hasRoomFor').mockResolvedValueOnce(true).mockResolvedValue(false)
  // One piece is above the 64 MB that `leavingRoom` lets pass unchecked, so a single piece is
  // enough to make it ask.
  const piece = new Uint8Array(65 * 1024 * 1024)
  const endless = new ReadableStream({ pull: (stream) => stream.enqueue(piece) })
  vi.spyOn(host.context.platform, 'fetch').mockResolvedValue(new Response(endless))
  const request = { ...photo, url: 'https://films.example/a' }
  expect(await host.persist('persistThumbnailResource', request)).toBe(false)
  expect(host.files('thumbnailFiles')).toEqual([])
})

test('opens the key of a drive once, however many files need it', () => {
  const key = importEncryptedPrivateKey(drive.encryptedPrivateKey, drive.passphrase)
  expect(key?.type).toBe('private')
  // `toBe` wants the same object, not an equal one: the key is remembered after the first import.
  // The passphrase has to count as well, or the wrong one below would be given the remembered key.
  expect(importEncryptedPrivateKey(drive.encryptedPrivateKey, drive.passphrase)).toBe(key)
  expect(importEncryptedPrivateKey(drive.encryptedPrivateKey, 'another')).toBeNull()
})

test('uploads a stored file at the end of a form', async () => {
  const host = await startMediaHost()
  const { url, requests } = await serve({ '/up': 'taken' })
  await host.attach('a.jpg', 'original')
  // The alias is sent as a field of its own and also becomes the name of the file part, in place
  // of `a.jpg`.
  const form = { entryId: '7', alias: 'lake.jpg' }
  const request = { ...photo, url: `${url}/up`, headers: { Authorization: 'Basic t' }, form }
  // The spy lets the calls through, so the form can be read from its arguments while the server
  // still answers.
  const sent = vi.spyOn(host.context.platform, 'fetch')
  const upload = (fields: object) =>
    host.persist('uploadPersistedIncomingFile', { ...request, ...fields })
  expect(await upload({})).toEqual({ status: 200, text: 'taken' })
  expect(requests[0]?.headers.authorization).toBe('Basic t')
  const { file, ...fields } = Object.fromEntries(sent.mock.calls[0]?.[1]?.body as FormData)
  expect(fields).toEqual(form)
  expect([(file as File).name, await (file as File).text()]).toEqual(['lake.jpg', 'original'])

  // An error status is still an answer and is passed on. Null is for an upload that got no
  // response or had no stored file to send.
  expect(await upload({ url: `${url}/missing` })).toMatchObject({ status: 404 })
  expect(await upload({ url: 'http://127.0.0.1:1/' })).toBeNull()
  expect(await upload({ name: 'missing.jpg' })).toBeNull()
})

// Both trees hold a file under the same segments and so share one path in `cachedFiles`. The
// second read must notice that the copy there was made from another file and decrypt its own.
test('never answers one tree with the plain copy of another', async () => {
  const host = await startMediaHost()
  const { url } = await serve({ '/a': 'reduced' })
  await host.attach('a.jpg', 'original')
  await host.persist('persistResource', { ...photo, url: `${url}/a` })
  expect(await host.textAt(`fetch/${PHOTO}`)).toBe('reduced')
  expect(await host.textAt(`incoming-fetch/${PHOTO}`)).toBe('original')
})

test('fetches, finds and deletes an end-to-end encrypted thumbnail', async () => {
  const host = await startMediaHost()
  const { bytes, key } = encryptFile('secret picture')
  const { url } = await serve({ '/t': bytes })
  const prefixes = ['mediaFilesV2', 'sync-1', 'small']
  const request = { prefixes, name: '42.jpg', url: `${url}/t` }
  // The dot ends the number: `42.` finds `42.jpg` but not `421.jpg`.
  const find = () => host.persist('findPersistThumbnailResource', { prefixes, nameStart: '42.' })
  const fetchWith = (passphrase: string) =>
    host.persist('persistThumbnailResource', {
      ...request,
      encryption: { ...drive, ...key, passphrase },
    })

  expect(await fetchWith('wrong')).toBe(false)
  // Undefined says that the search went well and found nothing; null would mean that it failed.
  expect([host.files(), await find()]).toStrictEqual([[], undefined])

  expect(await fetchWith(drive.passphrase)).toBe(true)
  const stored = 'thumbnailFiles/mediaFilesV2/sync-1/small/42.jpg'
  expect([host.files(), await find()]).toEqual([[stored], '42.jpg'])
  // Latin-1 turns each byte into one character, so plain text inside the binary file would show
  // up. The drive's encryption is taken off on the way in, and the store's own is put on.
  expect(readFileSync(host.at(stored), 'latin1')).not.toContain('secret')
  expect(await host.textAt('thumbnail2/any/sync-1/small/42.jpg')).toBe('secret picture')

  expect(await host.persist('deletePersistedThumbnailFile', request)).toBe(true)
  expect(host.files()).toEqual([])
})

test('follows a file from the editor through its upload and a move to its deletion', async () => {
  const host = await startMediaHost()
  expect(await host.attach('a.jpg', 'photo')).toBe(true)
  expect(host.files()).toEqual([`incomingFiles/${PHOTO}`])

  expect(await host.persist('movePersistedIncomingFileAfterUploaded', photo)).toBe(true)
  // The first move took the file away, so a second move and a deletion both find nothing and say
  // so.
  expect(await host.persist('movePersistedIncomingFileAfterUploaded', photo)).toBe(false)
  expect(await host.persist('deletePersistedIncomingFile', photo)).toBe(false)

  const moved = { prefixes: ['mediaFilesV2', 'sync-1'], name: 'b.jpg' }
  await host.persist('movePersistedFile', {
    prefixesFrom: ['files', ...LOCAL],
    nameFrom: 'a.jpg',
    prefixesTo: ['files', ...moved.prefixes],
    nameTo: moved.name,
  })
  expect(await host.textAt('fetch/mediaFilesV2/sync-1/b.jpg')).toBe('photo')

  expect(await host.persist('deletePersistResource', moved)).toBe(true)
  // Unlike the deletion of an incoming file, this one answers true even when the file is already
  // gone.
  expect(await host.persist('deletePersistResource', moved)).toBe(true)
  expect(host.files()).toEqual([])
})

test('keeps the picked file when it cannot be stored', async () => {
  const host = await startMediaHost()
  // A file where the folder should be makes every attempt to store something below it fail.
  writeFileAt(host.at('incomingFiles'), 'a file in the way')
  expect(await host.attach('a.jpg', 'photo')).toBe(false)
  expect(host.files('draftFiles')).toEqual(['editor/picked'])
})

/**
 * Sorted, because the order of `host.files()` counts in the comparisons below.
 */
const TREES = ['cachedFiles', 'coachFiles', 'files', 'incomingFiles', 'logFiles', 'thumbnailFiles']

async function hostWithEveryTree() {
  const host = await startMediaHost()
  for (const tree of TREES) writeFileAt(host.at(tree, PHOTO), 'x')
  // Each tree starts with one file, so the first segments of the remaining paths name the trees
  // that were spared.
  return { ...host, trees: () => host.files().map((file) => file.split('/')[0]) }
}

// The second row names a folder that no tree has: nothing is removed, and that still counts as
// success. The third has no prefixes and so clears the two trees whole.
test.each([
  ['deletePersistResources', LOCAL, ['coachFiles', 'incomingFiles', 'logFiles']],
  ['deletePersistResources', ['mediaFilesV1', 'drive-1'], TREES],
  ['deletePersistCachedResources', [], ['coachFiles', 'files', 'incomingFiles', 'logFiles']],
])('%s of %j leaves %j', async (verb, prefixes, left) => {
  const host = await hostWithEveryTree()
  expect(await host.persist(verb, { prefixes })).toBe(true)
  expect(host.trees()).toEqual(left)
})

test.skipIf(process.platform === 'win32')(
  'the plain copies stay private after the cache was cleared',
  async () => {
    const host = await hostWithEveryTree()
    await host.persist('deletePersistCachedResources', { prefixes: [] })
    // The mask keeps the permission bits of the group and of others, all of which must be off.
    expect(statSync(host.at('cachedFiles')).mode & 0o077).toBe(0)
  },
)

test('a reset goes on past a tree that stays, and then fails', async () => {
  const host = await hostWithEveryTree()
  // One call is rejected and the later ones are real, so the trees that are gone show that the
  // reset did not stop at the failure.
  vi.spyOn(folders, 'removeTree').mockRejectedValueOnce(new Error('in use'))
  await expect(host.context.reset()).rejects.toThrow()
  expect(host.trees()).toEqual(['coachFiles', 'files'])
})

test('removes plain copies at start and at quit', async () => {
  const context = createTestContext()
  const copy = `${context.userDataFolder}/cachedFiles/${PHOTO}`
  writeFileAt(copy, 'left by a crash')
  await startMedia(context)
  expect(filesUnder(context.userDataFolder)).toEqual([])
  // The store has not made this copy and does not know of it, so the quit must remove the folder
  // and not just the copies on record.
  writeFileAt(copy, 'shown')
  await context.quit()
  expect(filesUnder(context.userDataFolder)).toEqual([])
})

test('every channel refuses malformed requests and names that leave their folder', async () => {
  const host = await hostWithEveryTree()
  const { url } = await serve({ '/a': 'new' })
  await host.pick('a.jpg', 'x')
  const before = host.files()
  const tree = ['files', ...LOCAL]
  const upload = { headers: {}, form: {} }
  // Together with `move`, this has the fields that all the channels ask for, so a refusal below is
  // due to the one value that was spoiled.
  const sound = { ...photo, ...upload, url: `${url}/a`, nameStart: 'a', newPath: 'a.jpg' }
  const move = { prefixesFrom: tree, prefixesTo: tree, nameFrom: 'a.jpg', nameTo: 'b.jpg' }
  const verbs = host.context.channels
    .names()
    .filter((channel) => /persist/i.test(channel))
    .map((channel) => channel.replace('renderer->main:', ''))
  // A channel that the filter misses would go untested, so a new one has to be counted here.
  expect(verbs).toHaveLength(14)

  for (const verb of verbs) {
    // The channels that answer with a name or a response report failure as null, the others as
    // false.
    const failure = /^(?:find|upload)/.test(verb) ? null : false
    for (const argument of [undefined, 7, {}, '', '{', 'null', '{"baseFolder":"userData"}']) {
      expect(await host.invoke(verb, argument), verb).toBe(failure)
    }
    const foreign = JSON.stringify({ ...sound, ...move, baseFolder: 'home' })
    // The search takes any `baseFolder` and answers false itself for a foreign one, so here it
    // differs from its usual null.
    expect(await host.invoke(verb, foreign), verb).toBe(verb.startsWith('upload') ? null : false)
    // The empty name fails the schema. The others are valid text to it and have to be refused when
    // the path is built.
    for (const bad of ['', '.', '..', '../files', 'a\\b']) {
      const prefixes = ['mediaFilesV1', bad]
      const request = { ...sound, ...move, prefixes, prefixesTo: ['files', ...prefixes] }
      expect(await host.persist(verb, request), `${verb} ${bad}`).toBe(failure)
    }
  }
  // The first prefix must name a tree, so an empty list is refused, and so is `logFiles`, which is
  // not one of the encrypted trees.
  expect(await host.persist('movePersistedFile', { ...move, prefixesTo: [] })).toBe(false)
  expect(await host.persist('movePersistedFile', { ...move, prefixesTo: ['logFiles'] })).toBe(false)
  expect(host.files()).toEqual(before)
})
