import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import { drive, encryptFile } from '@host/media/testing/encryptedDrive'
import { filesUnder, LOCAL, serve } from '@host/media/testing/mediaHost'
import { temporaryFile, writeFileAt, type MediaHost } from '@host/media/testing/mediaHost'
import { mediaAddress } from '@shared/fileAddresses'
import { expect, test } from 'vitest'
import { startFilesHost } from './testing/filesHost'
import { contentsOf } from './testing/zips'

const texts = { ext: 'zip', title: '', saveBtnLabel: '', filterNameExt: '', filterNameAll: '' }
const newTarget = (name = 'out.zip') => join(temporaryFolder(), name)

function save(host: MediaHost, verb: string, target: string, request: object) {
  host.choose(target)
  return host.invoke(verb, { ...texts, name: 'file', ...request })
}

test('saves a download, plain or decrypted, and keeps the old file when that fails', async () => {
  const host = await startFilesHost()
  const { bytes, key } = encryptFile('secret')
  const { url, requests } = await serve({ '/plain': 'plain', '/secret': bytes, '/empty': '' })
  const target = temporaryFile('a.jpg', 'old')
  const secret = { url: `${url}/secret`, encryption: { ...drive, ...key } }
  const locked = { ...secret, encryption: { ...secret.encryption, passphrase: 'wrong' } }

  for (const [request, answer, content] of [
    [{ url: `${url}/missing`, accessToken: '' }, false, 'old'],
    [{ url: `${url}/cut` }, false, 'old'],
    [{ url: `${url}/empty` }, false, 'old'],
    [locked, false, 'old'],
    [{ url: `${url}/plain`, accessToken: 't' }, true, 'plain'],
    [secret, true, 'secret'],
  ] as const) {
    expect(await save(host, 'saveFile', target, request)).toBe(answer)
    expect(readFileSync(target, 'utf8')).toBe(content)
  }
  expect(filesUnder(dirname(target))).toEqual(['a.jpg'])
  expect(requests.flatMap(({ headers }) => headers.authorization ?? [])).toEqual(['Bearer t'])
})

test.each([
  ['Summer 2023/24: "Rome"?', 'Summer 2023-24- -Rome--.pdf'],
  ['Sommer 1.7.-2.8.2024', 'Sommer 1.7.-2.8.2024.pdf'],
  ['Scan.PDF', 'Scan.PDF'],
])('a file titled %j is proposed as %j', async (name, defaultPath) => {
  const host = await startFilesHost()
  await host.invoke('saveFile', { ...texts, ext: 'pdf', name, url: 'https://a.invalid/' })
  expect(host.context.platform.shownDialogs).toMatchObject([{ defaultPath }])
})

test('saves a file of the store, and nothing else of this computer', async () => {
  const host = await startFilesHost()
  await host.attach('a.pdf', 'document')
  const target = newTarget('b.pdf')
  const stored = { table: 'mediaFilesV1', linkedAccountId: '', incoming: true } as const
  const url = mediaAddress({ ...stored, name: 'a.pdf' })
  expect(await save(host, 'saveFile', target, { url })).toBe(true)
  for (const other of ['gone.pdf', '..', '../../../settings']) {
    const address = mediaAddress({ ...stored, name: other })
    expect(await save(host, 'saveFile', target, { url: address })).toBe(false)
  }
  expect(readFileSync(target, 'utf8')).toBe('document')
})

test('writes a document from base64, unless cancelled, unwritable or empty', async () => {
  const host = await startFilesHost()
  const target = newTarget('a.docx')
  const request = { ...texts, name: 'file', base64: btoa('document') }
  expect(await host.invoke('exportBase64', request)).toBeNull()
  expect(await save(host, 'exportBase64', target, request)).toBe(true)
  expect(await save(host, 'exportBase64', join(target, 'below'), request)).toBe(false)
  expect(await save(host, 'exportBase64', target, { ...request, base64: '' })).toBe(false)
  expect(readFileSync(target, 'utf8')).toBe('document')

  const part = (position: number, text: string) => ({ position, base64: btoa(text) })
  for (const [position, text] of ['given up', 'too', 'A ', 'long '].entries()) {
    await host.invoke('addBase64Part', part(position % 2, text))
  }
  const last = { ...request, ...part(2, 'document') }
  expect(await save(host, 'exportBase64', target, last)).toBe(true)
  expect(readFileSync(target, 'utf8')).toBe('A long document')
  expect(await save(host, 'exportBase64', target, last)).toBe(false)
})

async function firstGeneration() {
  const { url } = await serve({
    '/drive/v3/files/g1?alt=media': 'original',
    '/drive/v3/files/g2?alt=media': 'not yet here',
  })
  const host = await startFilesHost({ RIDEVA_GOOGLE_APIS_URL: url })
  await host.attach('j-new.jpg', 'new')
  await host.attach('j-up.jpg', 'reduced')
  await host.persist('movePersistedIncomingFileAfterUploaded', {
    prefixes: LOCAL,
    name: 'j-up.jpg',
  })
  const media = [
    { googleFId: '', name: 'j-new.jpg' },
    { googleFId: 'g1', name: 'j-up.jpg' },
    { googleFId: 'g2', name: 'j-queued.jpg' },
  ]
  const item = { jId: 'j', googleFId: '', json: '{"é":1}', mediaFilesJson: JSON.stringify(media) }
  const exportTo = (target: string, request: object = {}) => {
    const defaults = { accessToken: 't', linkedAccountId: '', data: [item], original: false }
    return save(host, 'exportToGoogleDriveZip', target, { ...defaults, ...request })
  }
  return { host, item, exportTo }
}

test.each([
  [false, 'reduced', 'editor.zip'],
  [true, 'original', '...zip'],
])('exports first-generation entries (original: %s)', async (original, uploaded, name) => {
  const { host, exportTo } = await firstGeneration()
  writeFileAt(host.at('cachedFiles/editor/unsaved.jpg'), 'unsaved')
  const before = host.files()
  const target = newTarget(name)

  expect(await exportTo(target, { original })).toEqual({ name, missing: [] })
  expect(await contentsOf(target)).toEqual({
    'j.json': '{"é":1}',
    'j-new.jpg': 'new',
    'j-up.jpg': uploaded,
    'j-queued.jpg': 'not yet here',
  })
  expect(host.files()).toEqual(before)
  expect(host.context.platform.shownDialogs).toMatchObject([{ defaultPath: 'rideva-single-j.zip' }])
})

test('joins the entries that came before to those of their own request', async () => {
  const { host, item, exportTo } = await firstGeneration()
  const named = (jId: string) => ({ ...item, jId, mediaFilesJson: '[]' })
  for (const [exportId, jId] of ['one a', 'other x', 'one b'].map((pair) => pair.split(' '))) {
    await host.invoke('addZipEntries', { exportId, data: [named(jId!)] })
  }
  const target = newTarget()
  const request = { exportId: 'one', data: [named('c')] }
  for (const names of [['a.json', 'b.json', 'c.json'], ['c.json']]) {
    await exportTo(target, request)
    expect(Object.keys(await contentsOf(target))).toEqual(names)
  }
})

test('writes what it can and names the rest, but replaces no file by that', async () => {
  const { host, item, exportTo } = await firstGeneration()
  writeFileAt(host.at('files', ...LOCAL, 'j-up.jpg'), 'damaged')
  const media = [
    { googleFId: '', name: 'j-new.jpg' },
    { googleFId: 'g1', name: 'j-up.jpg' },
    { googleFId: 'g3', name: 'j-gone.jpg' },
    { googleFId: '', name: 'j-lost.jpg' },
    // Google Drive's file names become ids and media names, so both may be anything.
    ...['../../secret', '..\\a.jpg', '/a.jpg'].map((name) => ({ googleFId: 'g1', name })),
  ]
  const data = [{ ...item, mediaFilesJson: JSON.stringify(media) }]
  const missing = media.slice(2).map(({ name }) => name)
  const target = newTarget()
  expect(await exportTo(target, { data })).toEqual({ name: 'out.zip', missing })
  const found = { 'j.json': item.json, 'j-new.jpg': 'new', 'j-up.jpg': 'original' }
  expect(await contentsOf(target)).toEqual(found)

  const backup = temporaryFile('backup.zip', 'complete')
  for (const name of ['backup (2).zip', 'backup (3).zip']) {
    expect(await exportTo(backup, { data })).toEqual({ name, missing })
    expect(await contentsOf(join(dirname(backup), name))).toEqual(found)
  }
  expect(readFileSync(backup, 'utf8')).toBe('complete')
})

test('puts the reduced photo where its original cannot be had', async () => {
  const { item, exportTo } = await firstGeneration()
  const target = newTarget()
  const missing = ['j-up.jpg', 'j-queued.jpg']
  const offline = { original: true, accessToken: null }
  expect(await exportTo(target, offline)).toEqual({ name: 'out.zip', missing })
  const found = { 'j.json': item.json, 'j-new.jpg': 'new', 'j-up.jpg': 'reduced' }
  expect(await contentsOf(target)).toEqual(found)
})

test.each([
  ['unlocked', { encryption: drive, passphrase: drive.passphrase }, { 'f1.jpg': 'secret' }, []],
  ['locked', null, {}, ['f1.jpg']],
])('exports an entry of an %s drive, deciding file by file', async (...given) => {
  const [, encryptionInfo, opened, missing] = given
  const host = await startFilesHost()
  const { bytes, key } = encryptFile('secret')
  const { url } = await serve({ '/1': bytes, '/2': 'plain' })
  await host.attach('new.png', 'new', ['mediaFilesV2', 'sync-1'])
  const target = newTarget()

  const written = await save(host, 'exportToZipFromV2', target, {
    externalEntryId: 'e1',
    json: '{}',
    resolvedRemoteFiles: [
      { name: 'files/f1.jpg', url: `${url}/1`, encryption: key },
      { name: 'f2.jpg', url: `${url}/2` },
    ],
    incomingFiles: [{ linkedAccountId: 'sync-1', fileName: 'new.png' }],
    encryptionInfo,
  })
  expect(written).toEqual({ name: 'out.zip', missing })
  const expected = { 'e1.json': '{}', 'f2.jpg': 'plain', 'new.png': 'new', ...opened }
  expect(await contentsOf(target)).toEqual(expected)
})

test.each([
  ['saveFile', { url: 'https://a.invalid/', name: 'a', filterNameAll: '' }],
  ['exportToGoogleDriveZip', { linkedAccountId: '', data: [], original: false }],
  [
    'exportToZipFromV2',
    { externalEntryId: 'a', json: '', resolvedRemoteFiles: [], incomingFiles: [] },
  ],
] as const)('%s tells a cancelled dialog from a failure', async (channel, request) => {
  const host = await startFilesHost()
  expect(await host.invoke(channel, { ...texts, ...request })).toBeNull()
})
