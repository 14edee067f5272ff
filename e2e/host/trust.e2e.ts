/*
 * Tries the borders between the journal's window, frames, remote pages, other local processes and
 * the system. Several tests start a small HTTP server on a free loopback port; having another port
 * than the application, it counts as another origin. Attempts are made from inside the page, over
 * a browser session or straight from the test process, and the outcome is read from the page, from
 * app.openedLinks or from the disk. Refusals are often paired with a case that must succeed, so
 * that a test cannot pass merely because nothing works.
 */
import { once } from 'node:events'
import { chmodSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { movingPicture } from '@host/media/testing/samples'
import { expect, ORIGIN, test } from '../harness'
import { seedEntries } from '../views/seed'
import { item, viewerText } from '../views/viewsPage'

test('the loopback server refuses another local process', async ({ page }) => {
  // The port is taken from the response to a reload. The fetches below then come from the test's
  // process, which does not share the browser's cookies.
  const address = await (await page.reload())?.serverAddr()
  for (const path of ['/', '/config.json', '/rideva-files/lockscreen-wallpaper/']) {
    for (const cookie of ['', `rideva_launch=${'0'.repeat(64)}`]) {
      const response = await fetch(`http://127.0.0.1:${address?.port}${path}`, {
        headers: { cookie },
      })
      expect(response.status, path).toBe(403)
    }
  }
})

test('a frame has no bridge, and its calls are refused', async ({ app, page }) => {
  const frameHasBridge = await page.evaluate(async () => {
    const frame = Object.assign(document.createElement('iframe'), { src: '/config.json' })
    await new Promise((resolve) =>
      document.body.appendChild(frame).addEventListener('load', resolve),
    )
    // Calls the raw binding, which frames have too, with a message in the bridge's own form. The
    // missing bridge alone would therefore not stop a frame; the host has to tell the senders
    // apart.
    const post = (from: object, key: string) => {
      const argument = JSON.stringify({ key, val: 'YES' })
      const call = { type: 'invoke', id: 0, channel: 'renderer->main:saveToStore', argument }
      Reflect.get(from, 'ridevaPost')(JSON.stringify(call))
    }
    post(frame.contentWindow!, 'fromFrame')
    // The same call from the top window must be stored, which proves that the message is well
    // formed.
    post(window, 'fromTop')
    return 'ridevaBridge' in frame.contentWindow!
  })

  expect(frameHasBridge).toBe(false)
  expect(await app.invoke('renderer->main:retrieveFromStore', 'fromTop')).toBe('YES')
  expect(await app.invoke('renderer->main:retrieveFromStore', 'fromFrame')).toBeUndefined()
})

test('the window stays on its pages, and only web links reach the system', async ({
  app,
  page,
}) => {
  await page.evaluate(() => {
    // Three ways out: the navigation is stopped, the file link is dropped, and only the web
    // address given to window.open reaches the system.
    location.href = 'https://elsewhere.invalid/navigated'
    window.ridevaBridge.openLinkInBrowser('file:///etc/passwd')
    window.open('https://elsewhere.invalid/opened')
  })
  await expect.poll(() => app.openedLinks()).toEqual(['https://elsewhere.invalid/opened'])

  // As from the browser's own controls, which the page's guard never sees.
  await expect(page.goto('https://elsewhere.invalid/')).rejects.toThrow('ERR_ABORTED')
  expect(await page.evaluate(() => location.origin)).toBe(ORIGIN)
  await expect.poll(() => page.context().pages()).toHaveLength(1)
})

test('a link in a frame cannot put another own page in the place of the application', async ({
  page,
}) => {
  const isRefused = await page.evaluate(async () => {
    const frame = Object.assign(document.createElement('iframe'), { src: '/config.json' })
    await new Promise((resolve) =>
      document.body.appendChild(frame).addEventListener('load', resolve),
    )
    const link = document.createElement('a')
    // The link sits in the frame but aims at the top window. Its target has the application's own
    // origin, so a check of the origin alone would let it through.
    frame.contentDocument!.body.append(
      Object.assign(link, { href: '/captcha.html', target: '_top' }),
    )
    return new Promise((resolve) => {
      const report = ({ defaultPrevented }: Event) => resolve(defaultPrevented)
      // Added after the page's own listeners, so it runs after them and sees whether one has
      // already prevented the navigation.
      window.navigation.addEventListener('navigate', report)
      link.click()
    })
  })
  expect(isRefused).toBe(true)
})

test('a remote page in a frame cannot lead the window away, not even to an error', async ({
  page,
}) => {
  const remote = createServer((_request, response) => {
    const links = ['/launching', '/calendar', '/ziduruve3/none'].map(
      (path) => `<p><a href="${ORIGIN}${path}" target="_top">${path}</a>`,
    )
    response.setHeader('content-type', 'text/html').end(links.join(''))
  })
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const { port } = remote.address() as AddressInfo
  await page.evaluate((src) => {
    const frame = Object.assign(document.createElement('iframe'), { id: 'remote', src })
    frame.style.cssText = 'position: fixed; inset: 0; z-index: 9999; background: white'
    document.body.append(frame)
  }, `http://127.0.0.1:${port}/`)

  for (const link of await page.frameLocator('#remote').getByRole('link').all()) {
    const answer = page.waitForResponse(ORIGIN + (await link.textContent()))
    await link.click()
    // On a 204 a browser stays on the page it shows, where an error page would have replaced the
    // application.
    expect((await answer).status()).toBe(204)
  }
  // The frame still stands with its links, so the top window was not replaced.
  await expect(page.frameLocator('#remote').getByRole('link')).toHaveCount(3)
  remote.close()
})

test('pictures of the web are shown, but none that would hold the window up', async ({ page }) => {
  const largeFilm = movingPicture(2)
  // Bytes 6 and 8 of a GIF hold its width and height as 16-bit little-endian numbers, so the
  // header now claims 4000 by 4000.
  for (const side of [6, 8]) largeFilm.writeUInt16LE(4000, side)
  const remote = createServer(({ url = '' }, response) => {
    if (url.endsWith('.gif')) {
      response.end(url === '/large.gif' ? largeFilm : movingPicture(100))
      return
    }
    // The number that begins the path sets how many blurs are chained: 500 for /500, one for
    // /1-long, which also carries ten million blanks.
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">
      <rect width="9" height="9" style="filter:${'blur(2px)'.repeat(parseInt(url.slice(1)))}"/>
      ${url.endsWith('long') ? ' '.repeat(10_000_000) : ''}</svg>`
    // A browser shows a picture even if it comes with a 404, and so must the application.
    response.writeHead(404, { 'content-type': 'image/svg+xml' }).end(svg)
  })
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const { port } = remote.address() as AddressInfo
  const load = (src: string) =>
    page.evaluate(async (src) => {
      const image = Object.assign(new Image(), { src })
      // An error resolves as well and leaves a width of 0, which is how a refused picture shows in
      // the list below.
      await new Promise((resolve) => (image.onload = image.onerror = resolve))
      return image.naturalWidth
    }, src)
  const widths = ['1', '500', '1-long', 'small.gif', 'large.gif'].map((path) =>
    load(`http://127.0.0.1:${port}/${path}`),
  )
  // The last is a still picture.
  expect(await Promise.all(widths)).toEqual([9, 0, 0, 1, 2237])
  remote.close()
})

test('a reply without end fails, and one of any length leaves the window open', async ({
  page,
}) => {
  const megabyte = Buffer.alloc(1_000_000, 'x')
  // Yields the same buffer again and again as the reader asks for more, so even an endless reply
  // takes little memory.
  function* megabytes(count: number) {
    for (let sent = 0; sent < count; sent++) yield megabyte
  }
  // It does not name the window's origin, so the host does.
  const remote = createServer(({ url = '' }, response) => {
    Readable.from(megabytes(Number(url.slice(1)))).pipe(response)
  })
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const { port } = remote.address() as AddressInfo
  const lengthOf = (path: string) =>
    page.evaluate(
      (address) => fetch(address).then(async (reply) => (await reply.blob()).size, String),
      `http://127.0.0.1:${port}/${path}`,
    )
  // 60 million bytes pass and 90 million fail, so the limit lies between them. The short reply at
  // the end shows that the window has outlived the failures.
  expect(await lengthOf('60')).toBe(60_000_000)
  expect(await lengthOf('90')).toContain('Failed to fetch')
  expect(await lengthOf('Infinity')).toContain('Failed to fetch')
  expect(await lengthOf('1')).toBe(1_000_000)
  remote.close()
})

test('nobody else can read the journal in a folder that is open to others, also of a backup copied back', async ({
  app,
}) => {
  const databases = 'browser/Default/IndexedDB'
  await app.quit()
  // Mode 755 lets group and others read, as files copied back from a backup may. The next start
  // has to narrow it.
  for (const name of ['keys.json', 'journal', databases]) chmodSync(join(app.userData, name), 0o755)
  await app.start()
  const modeOf = (name: string) => statSync(join(app.userData, name)).mode
  // The data folder itself stays open to others, so the protection must come from the modes of
  // what lies inside it.
  expect(modeOf('') & 0o55).not.toBe(0)
  for (const name of ['cachedFiles', 'keys.json', 'journal', databases]) {
    expect(modeOf(name) & 0o77, name).toBe(0)
  }
})

test('a link that the system hands back to this browser opens once, apart from the journal', async ({
  app,
  page,
}) => {
  const url = 'http://127.0.0.1:9/returned'
  await page.evaluate((link) => window.ridevaBridge.openLinkInBrowser(link), url)
  await expect.poll(() => app.openedLinks()).toEqual([url])

  const browser = await page.context().browser()!.newBrowserCDPSession()
  const shownPages = async () =>
    (await browser.send('Target.getTargets')).targetInfos.filter(({ type }) => type === 'page')
  // Taken before the link comes back, when the journal's page is the only one.
  const [journal] = await shownPages()
  // Opens the address in the running browser without naming a context, much as the system would on
  // handing the link back.
  await browser.send('Target.createTarget', { url })

  // Another browser context has its own cookies and storage, so the page cannot reach the
  // journal's.
  const apart = async () =>
    (await shownPages()).filter((each) => each.browserContextId !== journal?.browserContextId)
  await expect.poll(async () => (await apart()).map((each) => each.url)).toEqual([url])
  await expect.poll(async () => (await shownPages()).length).toBe(2)
  // Still one entry: the returned link is not passed to the system again, which could go round
  // without end.
  expect(app.openedLinks()).toEqual([url])
})

test('a link goes to the system each time, whatever the click, and only there', async ({
  app,
  page,
}) => {
  const requests: (string | undefined)[] = []
  const remote = createServer(({ url }, response) => {
    requests.push(url)
    response.end()
  })
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(remote.address() as AddressInfo).port}/once`
  const text = `<p><a href="#notes">Within the text</a> <a href="${url}">Marigold</a></p>`
  await seedEntries(page, [{ date: '2024-03-01', text }])
  await item(page, 'Marigold').click()
  const link = viewerText(page).getByRole('link', { name: 'Marigold' })
  const clicks = [
    {},
    { button: 'middle' },
    { modifiers: ['ControlOrMeta'] },
    { modifiers: ['Shift'] },
  ] as const
  for (const [index, click] of clicks.entries()) {
    // The link within the text gets the same kind of click first. The count then rises by just one
    // each round, so that click reaches the system in no case.
    await viewerText(page)
      .getByRole('link', { name: 'Within the text' })
      .click(click as object)
    await link.click(click as object)
    await expect.poll(() => app.openedLinks()).toHaveLength(index + 1)
  }
  expect(new Set(app.openedLinks())).toEqual(new Set([url]))
  expect(page.context().pages()).toHaveLength(1)
  // Nothing was fetched from the server, so no click loaded the address inside the application.
  expect(requests).toEqual([])
  remote.close()
})

test('a page runs no inline script, except the captcha page, which has no origin', async ({
  page,
}) => {
  const outcome = await page.evaluate(async () => {
    // An inline script that is allowed runs as soon as it is appended, so the flag on window can
    // be read without waiting.
    const inline = Object.assign(document.createElement('script'), { text: 'window.ran = true' })
    document.body.append(inline)

    const frame = Object.assign(document.createElement('iframe'), { src: '/captcha.html' })
    // Scripts are allowed but the same origin is not, which makes the frame's origin opaque. Such
    // an origin reads as the text null.
    frame.sandbox.add('allow-scripts')
    await new Promise((resolve) =>
      document.body.appendChild(frame).addEventListener('load', resolve),
    )
    // Plays the captcha service and hands back the frame's origin in place of a token. Whatever is
    // added to the address falls behind the // and is ignored.
    const service = 'grecaptcha = { ready: (go) => go(), execute: () => window.origin }//'
    const { port1, port2 } = new MessageChannel()
    // An opaque origin cannot be named as a target, hence the star. The port carries the answer
    // back.
    frame.contentWindow?.postMessage({ scriptUrl: `data:text/javascript,${service}` }, '*', [port2])
    const { data } = await new Promise<MessageEvent>((resolve) => (port1.onmessage = resolve))
    return { inlineRan: 'ran' in window, captchaOrigin: data }
  })
  expect(outcome).toEqual({ inlineRan: false, captchaOrigin: 'null' })
})

test('malformed arguments change nothing outside and leave the host running', async ({
  app,
  page,
}) => {
  const tables = new URL('../../shared/channels/', import.meta.url)
  const source = readdirSync(tables).map((name) => readFileSync(new URL(name, tables), 'utf8'))
  // Collected from the source of the channel tables, so a new channel is tried without a change
  // here.
  const channels = [...new Set(source.join().match(/renderer->main:\w+/g))]
  // Lists what lies beside the data folder, whose own contents may change freely. A path that
  // climbed out of it would show up as a new name.
  const around = () =>
    readdirSync(join(app.userData, '..'), { recursive: true, encoding: 'utf8' }).filter(
      (path) => !path.startsWith('data'),
    )
  const before = around()

  const answers = await page.evaluate(async (names) => {
    const escape = '../../files/escaped'
    const fields = {
      key: escape,
      channel: escape,
      name: escape,
      filePath: escape,
      linkedAccountId: escape,
    }
    // Some channels take their argument as JSON text, so the climbing path is also tried in that
    // form.
    const persist = JSON.stringify({
      baseFolder: 'userData',
      prefixes: ['..', '..'],
      name: 'files',
    })
    const seen: Record<string, string[]> = {}
    for (const name of names) {
      // Eight arguments go to each channel, and equal outcomes collapse into one. A single 'null'
      // thus means that all eight were answered with null.
      const outcomes = [undefined, null, 7, '{', [], {}, fields, persist].map((argument) =>
        window.ridevaBridge.invoke(name as never, argument as never).then(
          (result) => JSON.stringify(result) ?? 'nothing',
          () => 'rejected',
        ),
      )
      seen[name.split(':')[1]!] = [...new Set(await Promise.all(outcomes))]
    }
    return seen
  }, channels)

  const rejecting = Object.keys(answers).filter((name) => answers[name]?.includes('rejected'))
  // The exact list of channels that reject at least one argument. A new channel that does so has
  // to be added here, in sorted order.
  expect(rejecting.sort()).toEqual([
    'addBase64Part',
    'addZipEntries',
    'changesAreCopied',
    'copiesAreWhole',
    'hasDraft',
    'importEncryptedRidevaV2',
    'keepDraft',
    'openContextMenu',
    'openCopy',
    'readCopiedRow',
    'readCopy',
    'readCopyDigests',
    'retrieveDraft',
    'saveToStore',
    'setDatabasesAside',
    'takeUpPicks',
    'writeCopy',
    'zuzoRequest',
  ])
  expect(answers).toMatchObject({
    retrieve: ['null'],
    handle: ['nothing'],
    unprotectPassphrase: ['null'],
    deletePersistResources: ['false'],
    saveFile: ['false'],
    saveRecordedFile: ['""'],
  })
  expect(around()).toEqual(before)
  // The host still answers after all of this, so no argument has brought it down.
  expect(await app.invoke('renderer->main:retrieve', 'platform')).toBe(process.platform)
})
