// The window's own ways to a server, with the real host's media store behind the bridge.
import { readFileSync } from 'node:fs'
import { startFilesHost } from '@host/files/testing/filesHost'
import { SyncState } from '@shared/journal/enums'
import type { EntryV2 } from '@shared/journal/records'
import { fetchEntryInFull } from '@window/accounts/remote/fullEntry'
import { DriveLockedError } from '@window/accounts/remote/remoteDrive'
import * as media from '@window/accounts/remote/remoteMedia'
import { http } from '@window/services/remote/http'
import { createPinia, setActivePinia } from 'pinia'
import { describe, expect, test, vi } from 'vitest'
import { syncInTurn, type Device } from './device'
import { opensslKeys, PASSPHRASE } from './opensslKeys'
import { twoDevices } from './setUp'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factory uses must be hoisted too. The
 * getter looks the device up at each access, which lets every test put its own in place after the
 * modules have loaded.
 */
const shown = vi.hoisted(() => ({ device: undefined as Device | undefined }))
vi.mock('@window/services/database', () => ({
  get db() {
    return shown.device?.db
  },
}))
// Nothing needs refreshing, because `windowOn` sets the bearer token by hand.
vi.mock('@window/accounts/accountService', () => ({
  accountService: { refreshIdTokenIfExpired() {} },
}))

const KEYS = opensslKeys()
const DIALOG_TEXTS = { title: '', saveBtnLabel: '', filterNameExt: '', filterNameAll: '' }

/** The window of `there`, which has synced the preview of an entry with a photo and a sound. */
async function windowOn(kind: 'sync' | 'self' | 'encrypted') {
  const setting = await (kind === 'encrypted'
    ? twoDevices('sync', KEYS, PASSPHRASE)
    : twoDevices(kind))
  const { here, there, drive } = setting
  // The limit has to be in place before the sync: it is what leaves `there` with a preview whose
  // text is null.
  Object.assign(drive ?? {}, { listedTextLimit: 0 })
  await here.write('the whole text', { added: ['photo.jpg', 'sound.mp3'] })
  await syncInTurn(here, there)

  const host = await startFilesHost()
  // The passphrase comes back just as the device's database holds it; every other channel reaches
  // the real host.
  const invoke = async (channel: string, argument: unknown) =>
    channel.endsWith('unprotectPassphrase')
      ? argument
      : host.context.channels.invoke(channel, argument)
  vi.stubGlobal('window', { ridevaBridge: { invoke } })
  setActivePinia(createPinia())
  http.setBearer(there.idToken)
  shown.device = there

  // Sorting by position puts the photo first, as it was added first.
  const [photo, sound] = await there.db.mediaFilesV2.toCollection().sortBy('position')
  if (!photo || !sound) throw new Error('The files did not arrive')
  const contentAt = (address: string | null) =>
    address && host.textAt(address.replace('rideva-files://', ''))
  return { ...setting, host, photo, sound, contentAt, entry: (await there.only()) as EntryV2 }
}

describe.each(['sync', 'self', 'encrypted'] as const)('on a drive of the kind %s', (kind) => {
  test('a partially synced entry is fetched in full, once', async () => {
    const { entry, server } = await windowOn(kind)
    expect(entry).toMatchObject({ text: null, synced: SyncState.PARTIALLY_SYNCED })
    // The second round must be answered from what the first one stored, hence a single request for
    // both.
    for (let round = 0; round < 2; round++) {
      const full = await fetchEntryInFull(entry.linkedAccountId, entry.id)
      expect(full).toMatchObject({ text: 'the whole text', synced: SyncState.SYNCED })
    }
    expect(server.received('entries/get')).toHaveLength(1)
  })

  test('a picture is fetched once, and a sound is played but is no thumbnail', async () => {
    const { photo, sound, contentAt, server } = await windowOn(kind)
    const show = () => media.mediaFileV2Address(photo, 'small').then(contentAt)
    // Two calls at once and a third afterwards cover both ways to save a request: sharing a
    // download that is under way, and finding its finished file.
    expect([...(await Promise.all([show(), show()])), await show()]).toEqual(
      Array(3).fill('photo.jpg'),
    )
    expect(server.received('files/get')).toHaveLength(1)
    // An encrypted picture is kept as its original and the address asks for the size, as in
    // `/original/12.jpg?size=small`. Otherwise the small picture has a file of its own, as in
    // `/small/12.jpg`.
    const own = kind === 'encrypted' ? /\/original\/\d+\.jpg\?size=small$/ : /\/small\/\d+\.jpg$/
    expect(await media.mediaFileV2Address(photo, 'small')).toMatch(own)
    expect(await media.mediaFileV2Address(sound, 'small')).toBeNull()
    expect(await media.mediaFileV2Address(sound, 'original').then(contentAt)).toBe('sound.mp3')
  })

  test('the host can save an original and export the entry', async () => {
    const { host, photo, entry } = await windowOn(kind)
    // The path is chosen beforehand, since the call below writes to it without asking anybody.
    host.choose(host.at('saved'))
    await host.invoke('saveFile', { ...DIALOG_TEXTS, ...(await media.originalDownload(photo)) })
    expect(readFileSync(host.at('saved'), 'utf8')).toBe('photo.jpg')

    const files = await media.entryExportMedia(entry)
    const request = { ...DIALOG_TEXTS, ...files, externalEntryId: 'e', json: '{}', ext: 'zip' }
    host.choose(host.at('entry.zip'))
    const written = { name: 'entry.zip', missing: [] }
    expect(await host.invoke('exportToZipFromV2', request)).toEqual(written)
    // The files follow their positions in the entry, and each name keeps the extension of its
    // kind.
    expect(files.resolvedRemoteFiles.map(({ name }) => name.split('.')[1])).toEqual(['jpg', 'mp3'])
  })
})

test('a save that overtakes the fetch of the full text is kept', async () => {
  const { entry, there, faults } = await windowOn('sync')
  const fetch = faults.stall('entries/get')
  const full = fetchEntryInFull(entry.linkedAccountId, entry.id)
  // Waiting until the request has arrived makes sure that the save falls between the question and
  // its answer. Without that, the save could come first and the race would go untested.
  await fetch.reached
  await there.save(entry, 'saved meanwhile')
  fetch.release()
  // The state must stay `NOT_SYNCED` too; marked as synced, the user's text would pass for one
  // that the server has.
  expect(await full).toMatchObject({ text: 'saved meanwhile', synced: SyncState.NOT_SYNCED })
})

test.each([
  ['another entry', { id: 'another' }],
  ['no text beside its preview', { text: '' }],
])('an answer with %s does not take the place of the full text', async (_, odd) => {
  const { entry, there, faults } = await windowOn('sync')
  faults.answerOddly('entries/get', async (served) => {
    // The true answer is fetched and a single field replaced, so the refusal can only be due to
    // that field.
    const { data, ...reply } = (await served()) as { data: object }
    return { ...reply, data: { ...data, ...odd } }
  })
  await expect(fetchEntryInFull(entry.linkedAccountId, entry.id)).rejects.toThrow('The server sent')
  // The entry keeps its null text and its partial state, so a later fetch can still complete it.
  expect(await there.only()).toEqual(entry)
})

test('nothing is kept of a picture that was deleted while it was on its way', async () => {
  const { entry, host, there, faults, photo } = await windowOn('sync')
  const fetch = faults.stall('files/get')
  const address = media.mediaFileV2Address(photo, 'small')
  await fetch.reached
  // The deletion comes while the picture is held back, so the entry is gone by the time the bytes
  // arrive.
  await there.delete(entry)
  fetch.release()
  expect(await address).toBeNull()
  expect(host.files('thumbnailFiles')).toEqual([])
})

test('a locked drive gives neither text nor pictures', async () => {
  const { entry, there, cloud, photo } = await windowOn('encrypted')
  // The drive is locked only after the sync, so the entry and its media are known and just the
  // passphrase is lacking. Callers meet two outcomes: the text rejects, while the picture resolves
  // to null.
  await there.db.linkedAccounts.update(cloud.id, { passphrase: null })
  await expect(fetchEntryInFull(entry.linkedAccountId, entry.id)).rejects.toThrow(DriveLockedError)
  expect(await media.mediaFileV2Address(photo, 'small')).toBeNull()
})
