/*
 * Runs the whole app, host and window, and follows media files through it: picked, recorded or
 * downloaded, then stored, shown and deleted. A test gets a source, passes its path or address to
 * the host's channels, and then judges the result by the folders on disk or by what the browser
 * can load. The paths, addresses and requests for one file have to agree on its table and name,
 * which is why clip and requestFor are shared.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { samplePicture, sampleVideo } from '@host/media/testing/samples'
import type { Page } from '@playwright/test'
import type { PersistRequest } from '@shared/channels/media'
import {
  mediaAddress,
  mediaThumbnailAddress,
  reducedPictureAddress,
  type StoredMedia,
} from '@shared/fileAddresses'
import { expect, test } from '../harness'

const clip: StoredMedia = {
  table: 'mediaFilesV1',
  linkedAccountId: '',
  name: 'clip.mp4',
  incoming: true,
}

/**
 * JSON.stringify leaves out newPath when it is undefined, so the download test gets a request
 * without a source path and adds its url.
 */
function requestFor(name: string, newPath?: string): string {
  const prefixes = ['mediaFilesV1', 'default']
  return JSON.stringify({
    baseFolder: 'userData',
    prefixes,
    name,
    newPath,
  } satisfies PersistRequest)
}

/** 0 for a picture that does not load. */
function pictureWidth(page: Page, address: string): Promise<number> {
  return page.evaluate(async (src) => {
    const picture = Object.assign(new Image(), { src })
    // decode rejects for a broken picture. Swallowing that lets the function go on to
    // naturalWidth, which is then 0.
    await picture.decode().catch(() => {})
    return picture.naturalWidth
  }, address)
}

/** Where a player stands after it was sent to `seconds`; null when it cannot load the file. */
function seek(page: Page, address: string, seconds: number): Promise<number | null> {
  return page.evaluate(
    ([src, target]) =>
      new Promise<number | null>((resolve) => {
        const player = Object.assign(document.createElement('video'), { src })
        player.onloadedmetadata = () => (player.currentTime = target)
        player.onseeked = () => resolve(player.currentTime)
        player.onerror = () => resolve(null)
      }),
    [address, seconds] as const,
  )
}

test('a picked video is stored, served after a crash, sought and deleted', async ({ app }) => {
  const source = join(app.files, 'holiday.mp4')
  writeFileSync(source, sampleVideo(20))
  const picked = await app.invoke('renderer->main:pickedFiles', {
    filePaths: [source],
    filesCount: 0,
  })
  const request = requestFor(clip.name, picked.filePaths[0])
  expect(await app.invoke('renderer->main:moveFromEditorToIncomingPersistedFile', request)).toBe(
    true,
  )
  const stored = join(app.userData, 'incomingFiles/mediaFilesV1/default/clip.mp4')
  // An MP4 file carries the letters ftyp near its start, so their absence shows that the stored
  // bytes are not the plain video. Reading as latin1 keeps one character for each byte.
  expect(readFileSync(stored, 'latin1')).not.toContain('ftyp')
  expect(await pictureWidth(app.page, mediaThumbnailAddress(clip))).toBe(768)

  const plainCopy = join(app.userData, 'cachedFiles/mediaFilesV1/default/clip.mp4')
  // SIGKILL gives the host no chance to tidy up, so the plain copy outlives it and the next start
  // has to remove it.
  await app.quit('SIGKILL')
  expect(existsSync(plainCopy)).toBe(true)
  const page = await app.start()
  expect(existsSync(plainCopy)).toBe(false)
  expect(await seek(page, mediaAddress(clip), 15)).toBe(15)

  expect(await app.invoke('renderer->main:deletePersistedIncomingFile', request)).toBe(true)
  expect([existsSync(stored), existsSync(plainCopy)]).toEqual([false, false])
  // The changed address keeps the browser from answering with what it has loaded before.
  expect(await seek(page, `${mediaAddress(clip)}?again`, 1)).toBeNull()
})

test('a picked photo brings its date, and leaves no plain copy after quitting', async ({ app }) => {
  const source = join(app.files, 'photo.jpg')
  const exif = { IFD0: { DateTime: '2021:07:04 18:30:05' } }
  await samplePicture(40, 30).withExif(exif).toFile(source)
  await app.answerDialog(source)
  const texts = { exts: ['jpg'], title: '', selectBtnLabel: '', filterNameExt: '' }
  const picked = await app.invoke('renderer->main:pickFiles', { ...texts, filesCount: 0 })

  // Months count from 0 here, so 6 is the July of the EXIF text, and both are local time.
  expect(picked).toMatchObject({ metadata: { date: new Date(2021, 6, 4, 18, 30, 5) } })
  expect(await pictureWidth(app.page, String(picked && picked.filePaths[0]))).toBe(40)
  await app.quit()
  expect(existsSync(join(app.userData, 'cachedFiles'))).toBe(false)
})

test('pictures that take long to draw hold up nothing else', async ({ app, page }) => {
  const source = join(app.files, 'photo.jpg')
  await samplePicture(2000, 1500).toFile(source)
  const picked = await app.invoke('renderer->main:pickedFiles', {
    filePaths: [source],
    filesCount: 0,
  })
  const reduced = (size: 'small' | 'medium') => reducedPictureAddress(picked.filePaths[0]!, size)
  // Drawing one picture first makes sure that the process is running; pgrep fails when it finds
  // none.
  expect(await pictureWidth(page, reduced('medium'))).toBeGreaterThan(0)

  const children = ['-P', String(app.host.pid), '-f', 'pictureProcess']
  const pictureProcess = Number(execFileSync('pgrep', children, { encoding: 'utf8' }))
  // A stopped process keeps its requests open without an answer, so the seven pictures, each with
  // an address of its own, would take up all six connections if they held them. The 20 fetches can
  // finish only if they do not.
  process.kill(pictureProcess, 'SIGSTOP')
  const pictures = await page.evaluateHandle(async (address) => {
    // The browser sends no more than six requests at once to one server.
    const asked = [1, 2, 3, 4, 5, 6, 7].map((each) =>
      Object.assign(new Image(), { src: `${address}&${each}` }),
    )
    for (let loads = 0; loads < 20; loads++) await fetch('/')
    return asked
  }, reduced('small'))
  process.kill(pictureProcess, 'SIGCONT')
  await pictures.evaluate((asked) => Promise.all(asked.map((picture) => picture.decode())))
})

test('what the browser records is converted into a file it can play', async ({ launch }) => {
  const app = await launch({ fakeMedia: true })
  for (const [name, video] of [
    ['clip.mp4', true],
    ['voice.mp3', false],
  ] as const) {
    const address = await app.page.evaluate(async (video) => {
      const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video })
      const recorder = new MediaRecorder(stream)
      const chunks: Blob[] = []
      recorder.ondataavailable = ({ data }) => {
        // A piece comes about each 250 milliseconds, and the fourth with content ends the
        // recording after about a second. stop brings one last piece, which is empty or the fifth
        // and so does not stop it again.
        if (data.size > 0 && chunks.push(data) === 4) recorder.stop()
      }
      recorder.start(250)
      await new Promise((resolve) => (recorder.onstop = resolve))
      const arrayBuffer = await new Blob(chunks).arrayBuffer()
      const type = chunks[0]?.type ?? ''
      return window.ridevaBridge.invoke('renderer->main:saveRecordedFile', { arrayBuffer, type })
    }, video)

    await app.invoke(
      'renderer->main:moveFromEditorToIncomingPersistedFile',
      requestFor(name, address),
    )
    expect(await seek(app.page, mediaAddress({ ...clip, name }), 0.25), name).toBe(0.25)
  }
})

test('the host downloads through the proxy that the window uses', async ({ launch }) => {
  const picture = await samplePicture(40, 30).png().toBuffer()
  const asked: unknown[] = []
  const proxy = createServer(({ method, url }, response) => {
    asked.push(`${method} ${url}`)
    response.end(picture)
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const { port } = proxy.address() as AddressInfo
  const app = await launch({ env: { http_proxy: `127.0.0.1:${port}`, no_proxy: '' } })

  // Names under .example lead to no server, so a width of 40 means that the picture came from the
  // proxy.
  const url = 'http://photos.example/lake.jpg'
  expect(await pictureWidth(app.page, url)).toBe(40)
  const request = JSON.stringify({ ...JSON.parse(requestFor('lake.jpg')), url })
  expect(await app.invoke('renderer->main:persistResource', request)).toBe(true)
  // One request is from the window's picture and one from the host's download; a proxy is sent the
  // full address.
  expect(asked).toEqual([`GET ${url}`, `GET ${url}`])
  proxy.close()
})
