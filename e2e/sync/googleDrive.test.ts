import { randomBytes } from 'node:crypto'
import { CompressedState } from '@shared/journal/enums'
import { ABSENT_V1 } from '@shared/journal/generation'
import { expect, test } from 'vitest'
import { syncInTurn } from './device'
import { twoDevices } from './setUp'

async function googleDrive() {
  const { folder, ...setting } = await twoDevices('drive')
  if (!folder) throw new Error('No folder')
  const addFile = (name: string, content: string) =>
    folder.create(name, 'application/json', Buffer.from(content))
  return { ...setting, folder, addFile }
}

test('JPEG files come reduced and others whole, also large ones and those before 1970', async () => {
  const { here, there, server } = await googleDrive()
  const film = randomBytes(6 * 1024 * 1024)
  here.media.picked.set('film.mp4', film)
  await here.write('old', { entryDate: new Date('1965-05-05'), added: ['a.jpg', 'film.mp4'] })
  await syncInTurn(here, there)

  const files = await there.db.mediaFilesV1.toCollection().sortBy('ext')
  expect(files).toMatchObject([
    { ext: '.jpg', compressed: CompressedState.COMPRESSED_YES },
    { ext: '.mp4', compressed: CompressedState.COMPRESSED_NOT_REQUIRED },
  ])
  expect([...there.media.files.values()].some((bytes) => bytes.equals(film))).toBe(true)
  expect([server.received('=s1080').length, server.received(/sessions/).length]).toEqual([1, 1])
})

test('an attached JSON file is not taken for an entry', async () => {
  const { here, there } = await googleDrive()
  await here.write('entry', { added: ['list.json'] })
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
  expect((await here.account())?.firstTimeSynced).toBeUndefined()

  await syncInTurn(here, there)
  expect(await here.texts()).toEqual(['a', 'b', 'c'])
  expect(server.received(download)).toHaveLength(4)
  expect((await here.account())?.firstTimeSynced).toBe(true)
  expect(await here.db.filesToDownloadV1.count()).toBe(0)
})

test('a sparse file gets defaults, and a damaged one is reported without its content', async () => {
  const { here, addFile } = await googleDrive()
  addFile('1-sparse.json', '{"date_journal":1,"text":"sparse","weather":null,"tags":["Work"]}')
  addFile('2-damaged.json', '{"text":private')
  expect(await here.sync()).toBe('DS0031')
  const entry = await here.only()
  expect(entry).toMatchObject({ previewText: 'sparse', lat: ABSENT_V1, weatherId: -1 })
  expect(await here.tagsOf(entry)).toEqual(['work'])
  expect(here.log.join()).not.toContain('private')
})

test('an access token that expires during a run is renewed', async () => {
  const { here, faults, calls, google, stored } = await googleDrive()
  await here.write('first')
  const pull = faults.stall(calls.changes)
  const run = here.sync()
  await pull.reached
  google.revokeTokens()
  pull.release()
  expect([await run, stored().length]).toEqual(['', 1])
})
