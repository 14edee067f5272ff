/*
 * Asks a running media host for files by address, and checks both the answers and what is left on
 * disk. Each test starts a host of its own, stores content with `attach` or `pick`, and then
 * requests it. The order of steps within a test matters: a first request can leave a plain copy in
 * `cachedFiles` or a derived picture in `thumbnailFiles`, and later steps replace, delete or reuse
 * those. Tests that depend on time fake only the clock functions they name, so that disk work goes
 * on as usual.
 */
import { randomBytes } from 'node:crypto'
import { rmSync } from 'node:fs'
import { crc32 } from 'node:zlib'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { LOCAL, startMediaHost, writeFileAt } from './testing/mediaHost'
import { movingPicture, samplePicture, sampleSong, sampleVideo } from './testing/samples'

const INCOMING = 'incoming-fetch/mediaFilesV1/default'
/**
 * The slash before the query counts: it gives the empty third segment that the thumbnail route
 * requires. The name goes in unencoded, so a test can pass its own percent-escapes.
 */
const thumbnailOf = (name: string) => `incoming-thumbnail/mediaFilesV1/default/?name=${name}`
const bytesOf = async (response: Response) => Buffer.from(await response.arrayBuffer())

// The size is no multiple of the 256 KiB in which a response is read: eleven full chunks leave
// 116,417 bytes, so a short last chunk is covered too.
test('gives each of several requests at once the whole file', async () => {
  const host = await startMediaHost()
  const video = randomBytes(3_000_001)
  await host.attach('a.mp4', video)
  const responses = await Promise.all([1, 2, 3, 4, 5, 6].map(() => host.get(`${INCOMING}/a.mp4`)))
  for (const response of responses) {
    expect(response.headers.get('Content-Type')).toBe('video/mp4')
    expect(video.equals(await bytesOf(response))).toBe(true)
  }
})

// Columns: the Range header, then the status, Content-Range and body for a file of ten bytes. The
// last position is inclusive in the header, but exclusive inside the host: `2-4` becomes start 2,
// end 5. `-2` counts from the end, and 99 is cut to the size. A range that starts at 10 is empty,
// hence 416, while another unit is ignored and gives the whole file.
test.each([
  ['bytes=2-4', 206, 'bytes 2-4/10', '234'],
  ['bytes=7-', 206, 'bytes 7-9/10', '789'],
  ['bytes=-2', 206, 'bytes 8-9/10', '89'],
  ['bytes=8-99', 206, 'bytes 8-9/10', '89'],
  ['bytes=10-', 416, 'bytes */10', ''],
  ['lines=1-2', 200, null, '0123456789'],
])('answers the range %s', async (range, ...expected) => {
  const host = await startMediaHost()
  await host.attach('a.mp4', '0123456789')
  const response = await host.get(`${INCOMING}/a.mp4`, { Range: range })
  const answer = [response.status, response.headers.get('Content-Range'), await response.text()]
  expect(answer).toEqual(expected)
})

test('a plain copy goes when nobody has asked for it in a while, and is made again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const host = await startMediaHost()
  await host.attach('a.jpg', 'photo')
  const minutes = (count: number) => vi.advanceTimersByTime(count * 60_000)
  // Each request has to restart the countdown. After the loop 24 minutes have passed since the
  // first request, but only 8 since the last, so the copy must still be there. Another 8 make 16
  // without a request, and then it must go.
  for (let asked = 0; asked < 3; asked++) {
    expect(await host.textAt(`${INCOMING}/a.jpg`)).toBe('photo')
    minutes(8)
  }
  expect(host.files('cachedFiles')).toHaveLength(1)
  minutes(8)
  // The timer only starts the removal, which finishes on the disk some time later, so the folder
  // is polled.
  await vi.waitFor(() => expect(host.files('cachedFiles')).toEqual([]))
  expect(await host.textAt(`${INCOMING}/a.jpg`)).toBe('photo')
})

test('a plain copy that the window asks for during the quit does not outlast it', async () => {
  const host = await startMediaHost()
  for (const name of ['a.jpg', 'b.jpg']) await host.attach(name, 'photo')
  // Not awaited, so that the quit begins while this copy may still be in the making. The request
  // for `b.jpg` covers the other case, one that arrives after the quit.
  const asked = host.get(`${INCOMING}/a.jpg`)
  await host.context.quit()
  await asked
  await host.get(`${INCOMING}/b.jpg`)
  expect(host.files('cachedFiles')).toEqual([])
})

test('finds nothing but what its routes name', async () => {
  const host = await startMediaHost()
  await host.attach('a.jpg', 'photo')
  // Leaves a plain copy under `cachedFiles/mediaFilesV1/default`, a path that does not tell which
  // tree it came from. The `fetch` address below must still give 404, because `files` holds no
  // `a.jpg`.
  await host.get(`${INCOMING}/a.jpg`).then(bytesOf)
  writeFileAt(host.at('cachedFiles/importer/default/a.jpg'), 'imported')
  writeFileAt(host.at('files/mediaFilesV1/default/damaged.jpg'), 'not a whole block')

  // These fail at different points. `/more` makes four segments where the route takes three, and
  // `%2E` stays undecoded in a path. In a query `%2F` does become a slash, so that name tries to
  // climb out of its folder. `importer` is no route, although the file exists, and `constructor`
  // must not be found as an inherited property of the route table.
  for (const address of [
    'fetch/mediaFilesV1/default/a.jpg',
    'fetch/mediaFilesV1/default/damaged.jpg',
    `${INCOMING}/a.jpg/more`,
    `${INCOMING}/a%2Ejpg`,
    thumbnailOf('a.jpg'),
    thumbnailOf('..%2Fdefault%2Fa.mp4'),
    'importer/default/a.jpg',
    'editor/',
    'coach-program-thumbnail/p1',
    'lockscreen-wallpaper/',
    'constructor/a',
  ]) {
    const response = await host.get(address)
    expect([response.status, await response.text()], address).toEqual([404, 'not_found'])
  }
  // The failed requests may leave nothing behind either, such as a partly decrypted `damaged.jpg`.
  expect(host.files('cachedFiles/mediaFilesV1')).toEqual(['default/a.jpg'])
})

test('reduces a picture of which the server has no smaller size, for as long as it is kept', async () => {
  const host = await startMediaHost()
  const prefixes = ['mediaFilesV2', 'sync-1', 'original']
  await host.attach('1.jpg', await samplePicture(1600, 800).jpeg().toBuffer(), prefixes)
  await host.persist('movePersistedFile', {
    prefixesFrom: ['incomingFiles', ...prefixes],
    prefixesTo: ['thumbnailFiles', ...prefixes],
    nameFrom: '1.jpg',
    nameTo: '1.jpg',
  })
  // The longer side is brought to 640, so 1600 by 800 becomes 640 by 320.
  const address = `thumbnail2/${prefixes.join('/')}/1.jpg?size=small`
  const reduced = await sharp(await bytesOf(await host.get(address))).metadata()
  expect([reduced.width, reduced.height]).toEqual([640, 320])

  // Deleting the original has to take the reduced picture and the plain copies along, wherever
  // they are kept.
  await host.persist('deletePersistedThumbnailFile', { prefixes, name: '1.jpg' })
  expect(host.files().join()).not.toContain('1.jpg')
})

test('shows no picture of endless images, and still gives it to whoever saves it', async () => {
  const host = await startMediaHost()
  for (const [name, images] of [
    ['film.gif', 100],
    ['endless.jpg', 20_000],
  ] as const) {
    const picture = movingPicture(images)
    await host.attach(name, picture)
    const address = `${INCOMING}/${name}`
    // `isShown` stands for an element that is about to display the file, with and without a
    // reduced size. The limit lies between 100 and 20,000 images; the plain request below it has
    // none.
    const shown = await Promise.all([address, `${address}?size=small`].map(host.isShown))
    expect(shown).toEqual(Array(2).fill(images === 100))
    expect(picture.equals(await bytesOf(await host.get(address)))).toBe(true)
  }
})

test('plays no list of addresses that is named as a film, and still gives it to whoever saves it', async () => {
  const host = await startMediaHost()
  const list = '#EXTM3U\n#EXT-X-TARGETDURATION:9\n#EXTINF:9,\nhttp://elsewhere.invalid/part.ts\n'
  for (const name of ['list.mp4', 'list.mov', 'list.mp3']) {
    await host.attach(name, list)
    expect(await host.isShown(`${INCOMING}/${name}`)).toBe(false)
    expect(await host.textAt(`${INCOMING}/${name}`)).toBe(list)
  }
  // The counterpart: a real film passes the same check, so it is the content that decides and not
  // the name.
  await host.attach('film.mp4', sampleVideo())
  expect(await host.isShown(`${INCOMING}/film.mp4`)).toBe(true)
})

test('decrypts a variant again when asked to reload', async () => {
  const host = await startMediaHost()
  const prefixes = ['mediaFilesV2', 'sync-1', 'small']
  await host.attach('1.jpg', 'stored', prefixes)
  await host.persist('movePersistedFile', {
    prefixesFrom: ['incomingFiles', ...prefixes],
    prefixesTo: ['thumbnailFiles', ...prefixes],
    nameFrom: '1.jpg',
    nameTo: '1.jpg',
  })
  const address = `thumbnail2/${prefixes.join('/')}/1.jpg`
  await host.textAt(address)
  // Changing the plain copy shows where an answer comes from: `copy` means that the kept file was
  // served, `stored` that it was decrypted anew.
  writeFileAt(host.at('cachedFiles', ...prefixes, '1.jpg'), 'copy')
  expect(await host.textAt(address)).toBe('copy')
  expect(await host.textAt(`${address}?reload=true`)).toBe('stored')
})

test('makes the thumbnail of a video once, and keeps it as long as the video', async () => {
  const host = await startMediaHost()
  await host.attach('CLIP.MP4', sampleVideo())
  const frame = await bytesOf(await host.get(thumbnailOf('CLIP.MP4')))
  expect(await sharp(frame).metadata()).toMatchObject({ format: 'jpeg', width: 768, height: 432 })
  expect(host.files('thumbnailFiles')).toEqual(['mediaFilesV1/default/CLIP.MP4.jpg'])

  // With the plain copies gone and an FFmpeg that cannot start, the frame can only come from
  // `thumbnailFiles`. A configured program has no fallback, so making it again would fail. The
  // listing after it shows that the video itself was not decrypted for this.
  rmSync(host.at('cachedFiles'), { recursive: true })
  host.context.settings.RIDEVA_FFMPEG = 'no-such-program'
  expect(await bytesOf(await host.get(thumbnailOf('CLIP.MP4')))).toEqual(frame)
  expect(host.files('cachedFiles')).toEqual(['mediaFilesV1/default/CLIP.MP4.jpg'])

  await host.persist('deletePersistedIncomingFile', { prefixes: LOCAL, name: 'CLIP.MP4' })
  expect([...host.files('thumbnailFiles'), ...host.files('cachedFiles')]).toEqual([])
})

test('shows a picked sound by its JPEG cover, reduced, and other picked files as they are', async () => {
  const host = await startMediaHost()
  const cover = await samplePicture(1200, 900).jpeg().toBuffer()
  await host.pick('a.mp3', sampleSong('JPEG', cover))
  const shownCover = sharp(await bytesOf(await host.get('editor/a.mp3')))
  // The cover shrinks from 1200 by 900 to fit 1024, keeping its proportions.
  expect(await shownCover.metadata()).toMatchObject({ format: 'jpeg', width: 1024, height: 768 })

  const video = sampleVideo()
  const pngSong = sampleSong('image/png', await samplePicture().png().toBuffer())
  const playlist = Buffer.from("ffconcat version 1.0\nfile 'CLIP.MP4'\n")

  // Each is served unchanged for a reason of its own: the cover is no JPEG, the editor route
  // matches only lowercase film extensions, and the playlist is no real MP4. `CLIP.MP4` comes
  // before the playlist, so the file that the playlist names has already been picked.
  for (const [name, content, shown] of [
    ['b.mp3', pngSong, pngSong],
    ['CLIP.MP4', video, video],
    ['playlist.mp4', playlist, playlist],
  ] as const) {
    await host.pick(name, content)
    expect(shown.equals(await bytesOf(await host.get(`editor/${name}`))), name).toBe(true)
  }
})

test('gives up a damaged sound whose tags would be read for hours', async () => {
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  // Replaces only the first time limit that is requested, whatever its length, by 100 ms. The test
  // need not wait for the real one, and later limits keep their length.
  vi.spyOn(AbortSignal, 'timeout').mockImplementationOnce(() => timeout(100))
  const host = await startMediaHost()
  const damaged = Buffer.alloc(2_000_000, 0xff)
  await host.pick('a.mp3', damaged)
  expect(damaged.equals(await bytesOf(await host.get('editor/a.mp3')))).toBe(true)
})

test('paper gets an upright photo no larger than a page, of which nothing is kept', async () => {
  const host = await startMediaHost()
  // Orientation 6 means a quarter turn, so the photo is 2400 by 3200 when upright. Fitting the
  // height to 1880 gives a width of 1410. Ignoring the orientation would swap the two.
  const photo = await samplePicture(3200, 2400).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  await host.attach('a.jpg', photo)
  // Taken after the photo is stored, so the comparison would reveal a plain copy as well as a kept
  // reduction.
  const before = host.files()
  const picture = sharp(await bytesOf(await host.get(`${INCOMING}/a.jpg?size=page`)))
  expect(await picture.metadata()).toMatchObject({ width: 1410, height: 1880 })
  expect(host.files()).toEqual(before)
})

test('the photos that are scrolled to are reduced before those that were scrolled past', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const host = await startMediaHost()
  const photo = await samplePicture(400, 800).jpeg().toBuffer()
  const names = Array.from({ length: 12 }, (_, index) => `${index}.jpg`)
  for (const name of names) await host.attach(name, photo)
  const shown: string[] = []
  const show = async (name: string) => {
    await bytesOf(await host.get(`${INCOMING}/${name}?size=small`))
    shown.push(name)
  }
  const passed = names.slice(0, -1).map(show)
  // Sets the last two requests a second apart from the first eleven on the `performance` clock,
  // the only one that is faked.
  vi.advanceTimersByTime(1000)
  // The second had been scrolled past, and is scrolled back to.
  const reached = ['11.jpg', '10.jpg'].map(show)
  await Promise.all(reached)
  // The count includes the two that were just reached, so at most five of the earlier requests may
  // have finished before them. In order of arrival nearly all would have.
  expect(shown.length).toBeLessThan(8)
  // Requests that were overtaken are still answered, not dropped.
  await Promise.all(passed)
})

test('a tile gets an upright, reduced photo, of which nothing outlasts the photo', async () => {
  const host = await startMediaHost()
  const turned = samplePicture(1600, 800).withMetadata({ orientation: 6 })
  await host.attach('a.jpg', await turned.jpeg().toBuffer())
  await host.attach('damaged.jpg', 'no picture')
  const tile = (name: string) => host.get(`${INCOMING}/${name}?size=small`)

  const reduced = await sharp(await bytesOf(await tile('a.jpg'))).metadata()
  expect([reduced.width, reduced.height]).toEqual([320, 640])
  // Bytes that do not start like a picture are handed over as they are. Those that do, but cannot
  // be drawn, give 404 below.
  expect(await (await tile('damaged.jpg')).text()).toBe('no picture')
  await host.attach('damaged.gif', 'GIF89a')
  const huge = await samplePicture().png().toBuffer()
  // Bytes 16 and 20 of a PNG hold its width and height, which now claim 256 million pixels. The
  // checksum at 29 covers bytes 12 to 28 and is renewed, since otherwise the file could be refused
  // as damaged and not for its size.
  for (const side of [16, 20]) huge.writeUInt32BE(16_000, side)
  huge.writeUInt32BE(crc32(huge.subarray(12, 29)), 29)
  await host.attach('huge.png', huge)
  // Each is asked for twice, because a failed first attempt must not change the second answer.
  for (const name of ['damaged.gif', 'damaged.gif', 'huge.png', 'huge.png']) {
    expect((await tile(name)).status, name).toBe(404)
  }

  await host.pick('picked.jpg', await turned.jpeg().toBuffer())
  const picked = await sharp(
    await bytesOf(await host.get('editor/picked.jpg?size=small')),
  ).metadata()
  expect([picked.width, picked.height]).toEqual([320, 640])

  const photo = { prefixes: ['mediaFilesV1', 'default'], name: 'a.jpg' }
  // Spoils the kept reduction, which lies in a `reduced-small` folder beside the other thumbnails.
  // The next request has to notice and make it again from the photo.
  writeFileAt(host.at('thumbnailFiles/mediaFilesV1/default/reduced-small/a.jpg'), 'damaged')
  expect((await sharp(await bytesOf(await tile('a.jpg'))).metadata()).width).toBe(320)

  await host.persist('deletePersistedIncomingFile', photo)
  expect((await tile('a.jpg')).status).toBe(404)
  // Searches the paths of all stored files, so a leftover in another tree would be found too.
  expect(host.files().join()).not.toContain('a.jpg')
})
