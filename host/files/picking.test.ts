import { readFileSync, rmSync, statSync, truncateSync, utimesSync } from 'node:fs'
import { Channels } from '@host/app/channels'
import { fileBytes } from '@host/media/byteStreams'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import { MediaStore } from '@host/media/mediaStore'
import { temporaryFile, type MediaHost } from '@host/media/testing/mediaHost'
import { samplePicture, sampleRecording } from '@host/media/testing/samples'
import type { PickedFilesResult } from '@shared/channels/files'
import { parseBuffer } from 'music-metadata'
import sharp, { type Exif } from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { readPickedMetadata } from './photoMetadata'
import { startFiles } from './startFiles'
import { startFilesHost } from './testing/filesHost'

vi.mock('@host/media/byteStreams', async (load) => {
  const actual = await load<typeof import('@host/media/byteStreams')>()
  return { ...actual, fileBytes: vi.fn(actual.fileBytes) }
})

vi.mock('./photoMetadata', async (load) => {
  const actual = await load<typeof import('./photoMetadata')>()
  return { readPickedMetadata: vi.fn(actual.readPickedMetadata) }
})

/** When the sample photos were taken. */
const date = new Date(2021, 6, 4, 18, 30, 5)
const NOTHING = { status: false, errorCode: null, metadata: null, filePaths: [] }

/** As the editor does. */
async function drop(host: MediaHost, filePaths: string[], filesCount = 0) {
  const result = (await host.invoke('pickedFiles', { filePaths, filesCount })) as PickedFilesResult
  await host.invoke('forgetPick', { filePaths: result.filePaths })
  return result
}

test('copies the chosen files in order, and removes one or all', async () => {
  const host = await startFilesHost()
  const request = {
    exts: ['jpg'],
    title: '',
    selectBtnLabel: '',
    filterNameExt: '',
    filesCount: 18,
  }
  expect(await host.invoke('pickFiles', request)).toEqual(NOTHING)

  const first = temporaryFile('IMG_1.JPG', 'one')
  host.choose(first, temporaryFile('bare', 'two'))
  const { filePaths, metadata } = (await host.invoke('pickFiles', request)) as PickedFilesResult
  expect(filePaths.join(' ')).toMatch(/^\S+\/editor\/[\w-]{36}\.JPG \S+\/editor\/[\w-]{36}$/)
  expect(await host.textAt(String(filePaths[0]).replace('rideva-files://', ''))).toBe('one')
  expect(metadata?.date?.getTime() ?? 0).toBe(statSync(first).birthtime.getTime())

  await host.invoke('forgetPick', { filePaths })
  expect(await host.invoke('removePickedFile', { filePath: filePaths[0] })).toBe(true)
  expect(await host.invoke('removePickedFile', { filePath: filePaths[0] })).toBe(true)
  expect(await host.invoke('removePickedFile', { filePath: 'editor/..' })).toBe(false)
  expect(host.files('draftFiles')).toHaveLength(1)
  await host.invoke('clearPickedFiles')
  expect(host.files()).toEqual([])
})

test('the next entry keeps what it is given while the files of the last one are deleted', async () => {
  const host = await startFilesHost()
  await drop(host, [temporaryFile('last.png')])
  const cleared = host.invoke('clearPickedFiles')
  await drop(host, [temporaryFile('next.png', 'next')])
  await cleared
  const [next = '', ...others] = host.files('draftFiles')
  expect([await host.textAt(next), others]).toEqual(['next', []])
})

test('copies again what was being copied when the host went down, and names what has gone', async () => {
  const host = await startFilesHost()
  const sources = ['a.png', 'b.png'].map((name) => temporaryFile(name, name))
  await drop(host, [temporaryFile('held.png')])
  const write = vi.spyOn(MediaStore.prototype, 'write')
  write.mockClear().mockReturnValueOnce(new Promise(() => {}))
  void drop(host, sources)
  await vi.waitUntil(() => write.mock.calls.length > 0)
  rmSync(String(sources[0]))

  const next = { ...host.context, channels: new Channels() }
  startFiles(next)
  const takeUp = () => next.channels.invoke('renderer->main:takeUpPicks', { filesCount: 0 })
  const filePaths = [expect.stringMatching(/\.png$/)]
  const picks = [
    { names: ['a.png'], errorCode: 'cannot_read' },
    { names: ['b.png'], filePaths },
  ]
  expect(await takeUp()).toMatchObject(picks)
  expect(await takeUp()).toMatchObject(picks)
})

test('does not copy again what was copied before the host went down', async () => {
  const host = await startFilesHost()
  const filePaths = ['a.png', 'b.png'].map((name) => temporaryFile(name, name))
  const picked = (await host.invoke('pickedFiles', {
    filePaths,
    filesCount: 0,
  })) as PickedFilesResult

  const next = { ...host.context, channels: new Channels() }
  startFiles(next)
  // With them, the draft has as many as an entry takes.
  const picks = await next.channels.invoke('renderer->main:takeUpPicks', { filesCount: 20 })
  expect(picks).toMatchObject(picked.filePaths.map((path) => ({ status: true, filePaths: [path] })))
  expect(host.files('draftFiles/editor')).toHaveLength(2)
})

test('has a pasted picture ready for the next editor until the draft has it', async () => {
  const host = await startFilesHost()
  const arrayBuffer = new TextEncoder().encode('GIF89a').buffer
  const picture = { arrayBuffer, type: 'image/gif', name: 'image.gif' }
  const address = await host.invoke('saveRecordedFile', picture)
  await host.invoke('saveRecordedFile', { ...picture, type: 'unknown' })

  const channels = new Channels()
  startFiles({ ...host.context, channels })
  const takeUp = () => channels.invoke('renderer->main:takeUpPicks', { filesCount: 0 })
  expect(await takeUp()).toMatchObject([{ names: ['image.gif'], filePaths: [address] }])
  await channels.invoke('renderer->main:forgetPick', { filePaths: [address] })
  expect(await takeUp()).toEqual([])
})

test('names a photo as what it is', async () => {
  const host = await startFilesHost()
  const sources = ['photo', 'photo.2024', 'photo.jpg'].map((name) => temporaryFile(name, 'GIF89a'))
  const { filePaths } = await drop(host, sources)
  expect(filePaths.map((path) => path.replace(/.*\/[^.]*/, ''))).toEqual([
    '.gif',
    '.2024.gif',
    '.jpg',
  ])
})

test.each(['.HEIC', '.jpg'])('makes JPEG of a HEIC photo named %s', async (extension) => {
  const host = await startFilesHost()
  const photo = new URL('../import/foreign/fixtures/red.heic', import.meta.url)
  const source = temporaryFile(`photo${extension}`, readFileSync(photo))
  const { filePaths, metadata } = await drop(host, [source])
  expect(metadata).toEqual({ date })
  expect(filePaths).toEqual([expect.stringMatching(/\.jpg$/)])
  const copy = await host.get(String(filePaths[0]).replace('rideva-files://', ''))
  expect((await sharp(await copy.arrayBuffer()).metadata()).format).toBe('jpeg')
})

test('a HEIC photo that cannot be decoded is kept as it is, and costs no other file', async () => {
  const host = await startFilesHost()
  const broken = temporaryFile('IMG_2.HEIC', '\0\0\0\x18ftypheic and no picture')
  const { filePaths } = await drop(host, [temporaryFile('a.png', 'fine'), broken])
  expect(filePaths.map((path) => path.replace(/.*\./, ''))).toEqual(['png', 'HEIC'])
  expect(await host.textAt(String(filePaths[1]).replace('rideva-files://', ''))).toMatch(/picture$/)
})

test('copies nothing when a limit is exceeded or a file is missing', async () => {
  const host = await startFilesHost()
  const small = temporaryFile('a.png')
  const large = temporaryFile('b.mp4')
  truncateSync(large, MAX_MEDIA_FILE_SIZE + 1)
  expect((await drop(host, [small], 20)).errorCode).toBe('exceed_files_count')
  expect((await drop(host, [small, large], 20)).errorCode).toBe('exceed_file_size')
  expect((await drop(host, [small, `${small}.gone`])).errorCode).toBe('cannot_read')
  expect(host.files()).toEqual([])
})

test('keeps none of the files when the disk is too full for one of them', async () => {
  const host = await startFilesHost()
  const { write } = MediaStore.prototype
  vi.spyOn(MediaStore.prototype, 'write')
    .mockImplementationOnce(write)
    .mockRejectedValueOnce(Object.assign(new Error('The disk is full'), { code: 'ENOSPC' }))
  const sources = [temporaryFile('a.png'), temporaryFile('b.png')]
  expect((await drop(host, sources)).errorCode).toBe('cannot_write')
  expect(host.files()).toEqual([])
})

test('gives up files whose disk never answers, and asks it for one only', async () => {
  const host = await startFilesHost()
  const sources = [temporaryFile('a.png'), temporaryFile('b.png')]
  const reading = vi
    .mocked(fileBytes)
    .mockClear()
    .mockImplementation(async function* () {
      yield Buffer.from('its first bytes')
      await new Promise(() => {})
    })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => {
    vi.useRealTimers()
    reading.mockReset()
  })
  const dropped = drop(host, sources)
  await vi.waitUntil(() => reading.mock.calls.length > 0)
  await vi.advanceTimersByTimeAsync(60_000)
  expect((await dropped).errorCode).toBe('cannot_read')
  expect(reading).toHaveBeenCalledTimes(1)
  expect(host.files()).toEqual([])
})

test('keeps a copied photo whose disk goes before its date was read', async () => {
  const host = await startFilesHost()
  const reading = vi.mocked(readPickedMetadata).mockClear()
  reading.mockReturnValueOnce(new Promise(() => {}))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const dropped = drop(host, [temporaryFile('a.png')])
  await vi.waitUntil(() => reading.mock.calls.length > 0)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await dropped).toMatchObject({ status: true, metadata: null })
  expect(host.files()).toHaveLength(1)
})

const taken = { DateTime: '2021:07:04 18:30:05' }
const place = {
  GPSLatitude: '33/1 30/1 0/1',
  GPSLatitudeRef: 'S',
  GPSLongitude: '151/1 15/1 0/1',
  GPSLongitudeRef: 'E',
}

test.each<[Exif, unknown]>([
  [
    { IFD0: taken, IFD2: { OffsetTime: '+05:45' } },
    { date, timezone: 'Etc/GMT-5' },
  ],
  [
    { IFD0: taken, IFD2: { OffsetTime: '-03:00' } },
    { date, timezone: 'Etc/GMT+3' },
  ],
  [
    {
      IFD0: { DateTime: '2023:01:01 10:00:00' },
      IFD2: {
        DateTimeOriginal: taken.DateTime,
        OffsetTimeOriginal: '+02:00',
        OffsetTime: '+09:00',
      },
    },
    { date, timezone: 'Etc/GMT-2' },
  ],
  [{ IFD3: place }, { location: { lat: -33.5, lng: 151.25 } }],
  [{ IFD3: { ...place, GPSLongitude: '999/1 0/1 0/1' } }, null],
  [{ IFD3: { ...place, GPSLatitude: '0/1 0/1 0/1', GPSLongitude: '0/1 0/1 0/1' } }, null],
  [{ IFD0: { DateTime: '0000:00:00 00:00:00' }, IFD2: { OffsetTime: '+01:00' } }, null],
])('reads %j from the first photo of a camera', async (exif, expected) => {
  const photo = temporaryFile('DSC_1.JPG', await samplePicture().withExif(exif).jpeg().toBuffer())
  const picked = await drop(await startFilesHost(), [temporaryFile('a.png'), photo])
  expect(picked.status).toBe(true)
  expect(picked.metadata).toEqual(expected)
})

test('dates a copied file by its original', async () => {
  const screenshot = temporaryFile('a.png')
  utimesSync(screenshot, date, date)
  const { metadata } = await drop(await startFilesHost(), [screenshot])
  expect(metadata).toEqual({ date })
})

async function record(host: MediaHost, type: string, bytes: Uint8Array) {
  const arrayBuffer = new Uint8Array(bytes).buffer
  return String(await host.invoke('saveRecordedFile', { arrayBuffer, type }))
}

test.each([
  ['video/webm;codecs=vp8', 'testsrc=size=64x48:duration=0.3', '.mp4', /^(isom|mp4)/],
  ['audio/webm;codecs=opus', 'sine=duration=0.3', '.mp3', /^MPEG$/],
])('converts a recording of the type %s', async (type, source, extension, container) => {
  const host = await startFilesHost()
  const address = await record(host, type, sampleRecording(source, '-f', 'webm'))
  const name = address.replace('rideva-files://editor/', '')
  expect([name.slice(36), host.files('draftFiles')]).toEqual([extension, [`editor/${name}`]])
  const copy = await new MediaStore(host.context).plainCopy('draftFiles', ['editor', name])
  const { format } = await parseBuffer(readFileSync(copy ?? expect.fail('not stored')))
  expect(format.container).toMatch(container)
})

test('makes a recording of the parts that there were when the window ended', async () => {
  const host = await startFilesHost()
  const keep = (bytes: Uint8Array, position: number) => {
    const arrayBuffer = new Uint8Array(bytes).buffer
    return host.invoke('keepRecordedPart', { arrayBuffer, kind: 'audio', position })
  }
  expect(await host.invoke('saveRecordedParts')).toBe('')
  for (const position of [0, 1, 2]) await keep(Buffer.from('an earlier take'), position)

  const take = sampleRecording('sine=duration=0.9', '-f', 'webm')
  const half = take.length / 2
  await keep(take.subarray(0, half), 0)
  await keep(take.subarray(half, take.length - 100), 1)
  const address = String(await host.invoke('saveRecordedParts'))
  await host.invoke('dropRecordedParts')
  const name = address.replace('rideva-files://editor/', '')
  expect(host.files('draftFiles')).toEqual([`editor/${name}`])
  const copy = await new MediaStore(host.context).plainCopy('draftFiles', ['editor', name])
  const { format } = await parseBuffer(readFileSync(copy ?? expect.fail('not stored')))
  expect(format.duration).toBeGreaterThan(0.7)
})

test('keeps a photo that was taken but not used when the window ended', async () => {
  const host = await startFilesHost()
  const photo = Buffer.from('a photo')
  const arrayBuffer = new Uint8Array(photo).buffer
  await host.invoke('keepRecordedPart', { arrayBuffer, kind: 'image', position: 0 })
  const address = String(await host.invoke('saveRecordedParts'))
  const name = address.replace('rideva-files://editor/', '')
  const copy = await new MediaStore(host.context).plainCopy('draftFiles', ['editor', name])
  expect(readFileSync(copy ?? expect.fail('not stored'))).toEqual(photo)
  expect(name).toMatch(/\.jpeg$/)
})

test('keeps a photo as it is, and refuses other types and damaged recordings', async () => {
  const host = await startFilesHost()
  for (const type of ['text/plain', 'image/../../../x', 'video/webm', 'audio/concat']) {
    expect(await record(host, type, Buffer.from('noise'))).toBe('')
  }
  expect(host.files()).toEqual([])
  const address = await record(host, 'image/png', Buffer.from('photo'))
  expect(address).toMatch(/\.png$/)
  expect(await host.textAt(address.replace('rideva-files://', ''))).toBe('photo')
})
