import { temporaryFile, type MediaHost } from '@host/media/testing/mediaHost'
import { samplePicture } from '@host/media/testing/samples'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { startFilesHost } from './testing/filesHost'

const pick = (host: MediaHost, name: string, content: Uint8Array | string) =>
  pickPath(host, temporaryFile(name, content))

function pickPath(host: MediaHost, path: string) {
  host.choose(path)
  return host.invoke('pickWallpaper', {
    exts: [],
    title: '',
    selectBtnLabel: '',
    filterNameExt: '',
  })
}

test.each([
  [2000, 1500, 1, [1500, 1125]],
  [2000, 1500, 6, [1125, 1500]],
  [1500, 1000, 1, [1500, 1000]],
  [1501, 10, 1, [1500, 9]],
  [4000, 1, 1, [1500, 1]],
])('stores %i by %i, orientation %i, at %j', async (width, height, orientation, size) => {
  const host = await startFilesHost()
  const picture = samplePicture(width, height).withMetadata({ orientation })
  expect(await pick(host, 'a.jpg', await picture.jpeg().toBuffer())).toBe(true)
  const stored = await sharp(
    await (await host.get('lockscreen-wallpaper')).arrayBuffer(),
  ).metadata()
  expect([stored.width, stored.height]).toEqual(size)
})

test.each(['.x.png', '.png'])('shows a wallpaper named %j', async (name) => {
  const host = await startFilesHost()
  expect(await pick(host, name, await samplePicture().png().toBuffer())).toBe(true)
  expect((await host.get('lockscreen-wallpaper')).status).toBe(200)
})

test.skipIf(process.platform === 'win32')('takes no device, which has no end', async () => {
  expect(await pickPath(await startFilesHost(), '/dev/zero')).toBe(false)
})

test('gives the old wallpaper up only for one that could be written', async () => {
  const host = await startFilesHost()
  const picture = await samplePicture().png().toBuffer()
  await pick(host, 'a.png', picture)
  expect(await pick(host, 'b.png', 'no picture')).toBe(false)
  expect(host.files()).toEqual(['wallpaperFiles/a.png'])
  await pick(host, 'c.png', picture)
  expect(host.files()).toEqual(['wallpaperFiles/c.png'])
  expect(await host.invoke('deleteWallpaper')).toBe(true)
  expect(host.files()).toEqual([])
})
