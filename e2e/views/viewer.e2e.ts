/*
 * Drives the entry viewer through the page: a test seeds entries, opens one by its row in the
 * list, then checks the text inside the `#preview` frame and the media beside it. Pictures come
 * from generated files, data addresses, intercepted requests or small local servers, so a test
 * decides when, or whether, a picture arrives. Sizes are read as `naturalWidth`, which tells which
 * version of a picture was really decoded. Steps within a test build on each other, and what the
 * page does in its own time is awaited with retrying expectations or polls.
 */
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Locator } from '@playwright/test'
import { contentsOf } from '@host/files/testing/zips'
import { hugePicture, sampleRecording, sampleVideo } from '@host/media/testing/samples'
import type { PreviewFrameCommands } from '@shared/frames/preview'
import { editEntry } from '../editor/entryEditor'
import { linkPausedDrive } from '../editor/storedRows'
import { expect, test } from '../harness'
import { seedEntries } from './seed'
import { paintLandscape } from './seed/landscapes'
import { chooseAction, item, items, viewer, viewerText } from './viewsPage'

// The whole scenario runs twice, with an empty journal id and with "sync-a". The id picks the
// test's title, the selected account and the journal the entries are seeded into.
for (const journal of ['', 'sync-a']) {
  test.describe(journal ? 'second generation' : 'first generation', () => {
    // An empty id becomes null here, while `seedEntries` below is still given the empty string.
    test.use({ appOptions: { settings: { selectedLinkedAccountId: journal || null } } })

    test('an entry is starred, linked to, exported and deleted', async ({ app, page }) => {
      if (journal) await linkPausedDrive(page, journal)
      const media = [await paintLandscape(app.files, 'alps')]
      await seedEntries(
        page,
        [{ date: '2024-03-01', text: '<p>The <b>lake</b></p>', media }],
        journal,
      )
      await item(page, 'The lake').click()
      // Either tag will do, as long as just the one word is bold.
      await expect(viewerText(page).locator('b, strong')).toHaveText('lake')
      // The stage can hold a small version of a picture before the large one, as the test of a
      // photo of 6000 shows, so the last image is the one to measure.
      await expect(viewer(page).locator('.mediaStage img').last()).toHaveJSProperty(
        'naturalWidth',
        1200,
      )

      await viewer(page).getByRole('button', { name: 'Starred' }).click()
      await expect(item(page, 'The lake').getByRole('img', { name: 'Starred' })).toBeVisible()

      // Needed before the copy: the page itself reads the clipboard back two steps later.
      await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
      await chooseAction(page, 'Copy Uri')
      await expect(page.getByText('Copied.')).toBeVisible()
      const link = await page.evaluate(() => navigator.clipboard.readText())
      // The second entry can only be seeded now, since its text contains the address just copied
      // from the first.
      await seedEntries(
        page,
        [{ date: '2024-03-02', text: `<p><a href="${link}">See</a></p>` }],
        journal,
      )
      await item(page, 'See').click()
      await viewerText(page).getByText('See').click()
      // Following the link has to replace the text in the frame by that of the first entry, which
      // the export below then works on.
      await expect(viewerText(page)).toHaveText('The lake')

      const archive = join(app.files, 'entry.zip')
      // Without a path the dialog yields no target. The export must then end quietly: menu closed,
      // no button left busy and no failure message.
      await app.answerDialog()
      await chooseAction(page, 'Export to ZIP')
      await expect(page.getByRole('menu')).toBeHidden()
      await expect(viewer(page).locator('button[aria-busy=true]')).toHaveCount(0)
      // This count is read once and not retried, so it means something only after the wait for the
      // busy buttons above.
      expect(await page.getByText('Failed to download.').count()).toBe(0)
      await app.answerDialog(archive)
      await chooseAction(page, 'Export to ZIP')
      await expect.poll(() => existsSync(archive)).toBe(true)
      const members = Object.entries(await contentsOf(archive))
      // Only the extensions are compared, sorted, because neither the names nor the order of the
      // members matter: one picture and one JSON file, nothing else.
      expect(members.map(([name]) => name.split('.').at(-1)).sort()).toEqual(['jpg', 'json'])
      const [, json = ''] = members.find(([name]) => name.endsWith('.json')) ?? []
      // `favourite` is true because of the click on "Starred" near the start; without that step
      // this match fails.
      expect(JSON.parse(json)).toMatchObject({ text: '<p>The <b>lake</b></p>', favourite: true })

      await chooseAction(page, 'Delete')
      // Cancelled by key and not by mouse, because the next check is about where the focus goes
      // once the dialog has closed: to the group named after the entry's date.
      await page.getByRole('button', { name: 'Cancel' }).press('Enter')
      const actions = viewer(page).getByRole('group', { name: 'March 1, 2024' })
      await expect(actions, 'what a screen reader then says').toBeFocused()

      await chooseAction(page, 'Delete')
      await page.getByRole('button', { name: 'Delete Forever' }).click()
      // An array with one pattern also demands exactly one row, so this proves that the deleted
      // entry has left the list.
      await expect(items(page)).toHaveText([/See/])
      await item(page, 'See').click()
      // The link outlives its target. Following it now has to give a message.
      await viewerText(page).getByText('See').click()
      await expect(page.getByText('is not available')).toBeVisible()
    })
  })
}

test('after a click below a short text, Ctrl+A and Ctrl+C copy the text', async ({ page }) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await seedEntries(page, [{ date: '2024-03-01', text: 'The lake' }])
  await item(page, 'The lake').click()
  // The box is measured from the main page's viewport even though the text is in a frame, so it
  // can be handed to `page.mouse` as it is.
  const { x, y } = (await viewerText(page).getByText('The lake').boundingBox())!
  // 200 pixels below the top of a single line is empty space, where a click could leave the
  // keyboard shortcuts without the text to act on.
  await page.mouse.click(x, y + 200)
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.press('ControlOrMeta+c')
  // Polled, since the copy may reach the clipboard after the key press has returned.
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('The lake')
})

test('an entry whose text takes long is not shown with the words of the one before', async ({
  page,
}) => {
  await seedEntries(page, [
    { date: '2024-03-01', text: '<p>Short</p>' },
    { date: '2024-03-02', text: '<p>Long</p>' },
  ])
  await item(page, 'Short').click()
  await expect(viewerText(page)).toHaveText('Short')

  const frame = page.locator('#preview')
  // Holds back the conversion of the next text until `end` is called. A handle is used because a
  // function can't be passed out of the page as a value; it stays in the page and is called there
  // later.
  const conversion = await frame.evaluateHandle((frame: HTMLIFrameElement) => {
    const { commands } = frame.contentWindow as Window & { commands?: PreviewFrameCommands }
    let end = () => {}
    // The executor runs at once, so `end` is already the resolving function when it is returned
    // below.
    const ended = new Promise<void>((resolve) => (end = resolve))
    // The original is kept, bound to its object, before it is replaced. Otherwise the replacement
    // would call itself.
    const show = commands!.setupTextForExport.bind(commands)
    commands!.setupTextForExport = (...text) => ended.then(() => show(...text))
    return { end }
  })
  await item(page, 'Long').click()
  // While the conversion hangs, the frame must be invisible, so that "Short" can't be read under
  // the row of "Long".
  await expect(frame).toHaveCSS('opacity', '0')
  await conversion.evaluate(({ end }) => end())
  await expect(frame).toHaveCSS('opacity', '1')
  await expect(viewerText(page)).toHaveText('Long')
})

test('a picture in the text that comes late leaves no scroll bar beside it', async ({ page }) => {
  // `send` lets the picture go. Until it is called, the route below keeps the request open.
  let send = () => {}
  const sent = new Promise<void>((resolve) => (send = resolve))
  await page.route('http://pictures.test/*', async (route) => {
    await sent
    const body = '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="900"/>'
    await route.fulfill({ contentType: 'image/svg+xml', body })
  })
  const picture = '<img src="http://pictures.test/late.svg">'
  await seedEntries(page, [{ date: '2024-03-01', text: `<p>The lake</p>${picture}` }])
  await item(page, 'The lake').click()
  // The height has to be taken once the text is there but before the picture is, or there would be
  // no growth to measure.
  await expect(viewerText(page)).toHaveText('The lake')
  const frame = page.locator('#preview')
  const { height } = (await frame.boundingBox())!
  send()
  // The drawing is 900 high but may be scaled down to the width of the text, so growth by more
  // than 200 is enough.
  await expect.poll(async () => (await frame.boundingBox())!.height).toBeGreaterThan(height + 200)
  // `innerWidth` includes a vertical scroll bar and `clientWidth` of the root element does not, so
  // the difference is the bar's width. It runs on the body within the frame and therefore measures
  // that frame, not the page.
  const barWidth = () => innerWidth - document.documentElement.clientWidth
  expect(await viewerText(page).evaluate(barWidth)).toBe(0)
})

test('hundreds of pictures of the web are asked for as they come into sight', async ({ page }) => {
  // A set, so that a picture requested twice counts once.
  const asked = new Set<string>()
  await page.route('http://pictures.test/*', async (route) => {
    asked.add(route.request().url())
    const body = '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"/>'
    await route.fulfill({ contentType: 'image/svg+xml', body })
  })
  const COUNT = 1000
  const picture = (number: number) => `<p><img src="http://pictures.test/${number}.svg"></p>`
  const text = `<p>The lake</p>${Array.from({ length: COUNT }, (_, number) => picture(number)).join('')}`
  await seedEntries(page, [{ date: '2024-03-01', text }])
  await item(page, 'The lake').click()
  const pictures = viewerText(page).locator('img')
  // `complete` is also true for a picture that failed to load; only a width above zero shows that
  // it was decoded.
  const isDrawn = (image: HTMLImageElement) => image.complete && image.naturalWidth > 0
  await expect.poll(() => pictures.first().evaluate(isDrawn)).toBe(true)
  // Scrolling and checking are repeated together, because one scroll may no longer reach the last
  // picture after others have loaded.
  await expect(async () => {
    // Those above it push it down as they come.
    await pictures.last().scrollIntoViewIfNeeded()
    expect(await pictures.last().evaluate(isDrawn)).toBe(true)
  }).toPass()
  // Jumping to the end may load what lies near the top and the bottom, but fewer than 500 of the
  // 1000 in all.
  expect(asked.size).toBeLessThan(COUNT / 2)
})

test('pictures that never come leave connections for the next entry', async ({ app, page }) => {
  let asked = 0
  // Counts the requests and never answers, so each of them keeps its connection occupied.
  const server = createServer(() => void asked++)
  await once(server.listen(0), 'listening')
  const { port } = server.address() as AddressInfo
  const pictures = Array.from({ length: 400 }, (_, number) => {
    // Browsers limit the connections to one host. The remainder spreads the 400 pictures over 80
    // host names, five for each, so that more than 200 requests can hang at the same time.
    return `<img src="http://silent${number % 80}.localhost:${port}/${number}">`
  }).join('')
  await seedEntries(page, [
    { date: '2024-03-02', text: `<p>The lake</p><p>${pictures}</p>` },
    { date: '2024-03-01', text: '<p>The hill</p>' },
  ])
  await item(page, 'The lake').click()
  await expect.poll(() => asked).toBeGreaterThan(200)
  await item(page, 'The hill').click()
  await expect(viewerText(page)).toContainText('The hill')
  // The editor has to open and close as well while the requests are still hanging.
  const editor = await editEntry(app, 'The hill')
  await editor.done()
  // The unanswered connections are cut, since `close` alone lets open ones live on.
  server.closeAllConnections()
  server.close()
})

test('a text shows its drawings, but none that would hold the window up', async ({ page }) => {
  // Triples the time limit, as these drawings are costly to render.
  test.slow()
  const bar = '<rect width="9" height="500" fill="red" filter="url(#shadow)"/>'
  // Each group repeats the one below it ten times: `l1` draws 10 rectangles, `l2` 100 and `l9` a
  // thousand million, from a text of little length.
  const copies = Array.from({ length: 9 }, (_, level) => {
    return `<g id="l${level + 1}">${`<use href="#l${level}"/>`.repeat(10)}</g>`
  })
  // Two drawings that must be held back and two that must not. Chart applies one shadow to 50 bars
  // and Film has 5000 simple animated shapes, so neither filters nor mere length may be reason
  // enough to drop a drawing.
  const drawings = {
    Blurred: `<rect width="800" height="600" style="filter:${'blur(50px)'.repeat(100)}"/>`,
    Chart: `<filter id="shadow"><feDropShadow/></filter>${bar.repeat(50)}`,
    Repeated: `<rect id="l0" width="9" height="9"/>${copies.join('')}`,
    Film: '<rect width="9" height="9"><set attributeName="x" to="800"/></rect>'.repeat(5000),
  }
  const entries = Object.entries(drawings).map(([name, content], minutes) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="800">${content}</svg>`
    const address = `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`
    // Each entry is a minute older than the one before it, so that no two share a date.
    return { date: Date.now() - minutes * 60_000, text: `<p>${name} <img src="${address}"></p>` }
  })
  await seedEntries(page, entries)
  const shown: string[] = []
  for (const name of Object.keys(drawings)) {
    await item(page, name).click()
    await expect(viewerText(page)).toHaveText(name)
    // A drawing that is held back is expected to keep its `src` attribute, but empty. The locator
    // finds both kinds and the value tells them apart.
    const picture = viewerText(page).locator('img[src]')
    await expect(picture).toBeAttached()
    if (await picture.getAttribute('src')) shown.push(name)
  }
  expect(shown).toEqual(['Chart', 'Film'])
})

test('drawings that never end keep no other entry waiting', async ({ page }) => {
  const svg = (style: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600">
      <rect width="800" height="600" style="${style}"/></svg>`
  const remote = createServer((_request, response) => {
    response.setHeader('content-type', 'image/svg+xml')
    // Every picture is answered at once, but with 2000 blurs on top of each other: the cost lies
    // in the drawing, not in the network.
    response.end(svg(`filter:${'blur(50px)'.repeat(2000)}`))
  })
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const { port } = remote.address() as AddressInfo
  // A different path for each, so that the 20 pictures are separate requests.
  const endless = Array.from({ length: 20 }, (_, n) => `<img src="http://127.0.0.1:${port}/${n}">`)
  await seedEntries(page, [
    { date: Date.now(), text: `<p>Endless ${endless.join('')}</p>` },
    {
      date: Date.now(),
      text: `<p>Chart <img src="data:image/svg+xml;base64,${btoa(svg(''))}"></p>`,
    },
  ])
  // Listens before the click; a request that came before the listener would be missed and the wait
  // would never end.
  const asked = once(remote, 'request')
  await item(page, 'Endless').click()
  await asked
  await item(page, 'Chart').click()
  await expect(viewerText(page)).toHaveText('Chart')
  // The same drawing without the blurs has to be decoded, at its width of 800, while the others
  // may still be at work.
  await expect(viewerText(page).locator('img')).toHaveJSProperty('naturalWidth', 800)
  remote.close()
})

test('pictures in a text that are too large to be drawn at once are shown reduced', async ({
  app,
  page,
}) => {
  const photo = hugePicture(5200)
  const remote = createServer((_request, response) => {
    response.setHeader('content-type', 'image/png').end(photo)
  })
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const { port } = remote.address() as AddressInfo
  // The same photo by way of the network and inside the text itself, as both ways have to lead to
  // the reduced size.
  const addresses = [
    `http://127.0.0.1:${port}/`,
    `data:image/png;base64,${photo.toString('base64')}`,
  ]
  const text = `<p>Summit ${addresses.map((it) => `<img src="${it}">`).join('')}</p>`
  await seedEntries(page, [{ date: Date.now(), text }])
  await item(page, 'Summit').click()
  // Checks the first and the last image, which are the two addresses above. The viewer and the
  // editor have to give the same width.
  const expectReduced = async (shown: Locator) => {
    for (const picture of [shown.first(), shown.last()])
      await expect(picture).toHaveJSProperty('naturalWidth', 2237)
  }
  await expectReduced(viewerText(page).locator('img'))
  const editor = await editEntry(app, 'Summit')
  await expectReduced(editor.text.locator('.imageView img'))
  remote.close()
})

test('the buttons work on when the clock is set back', async ({ page }) => {
  await seedEntries(page, [{ date: '2024-03-01', text: 'The lake' }])
  await item(page, 'The lake').click()
  await expect(viewerText(page)).toHaveText('The lake')
  await page.evaluate(() => {
    // The original function is taken out first, as the replacement calls it. From here on the
    // page's clock is an hour behind the time at which the entry was opened.
    const { now } = Date
    Date.now = () => now() - 3_600_000
  })
  await viewer(page).getByRole('button', { name: 'Starred' }).click()
  await expect(item(page, 'The lake').getByRole('img', { name: 'Starred' })).toBeVisible()
})

test('video and sound play and seek, and a picture is enlarged', async ({ app, page }) => {
  const [video, sound] = [join(app.files, 'clip.mp4'), join(app.files, 'note.mp3')]
  // Both recordings last 20 seconds, so a jump to 15 is within them and leaves some seconds to
  // play on.
  await writeFile(video, sampleVideo(20))
  await writeFile(sound, sampleRecording('sine=duration=20', '-f', 'mp3'))
  const media = [video, sound, await paintLandscape(app.files, 'dusk')]
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Concert</p>', media }])
  await item(page, 'Concert').click()

  for (const [index, kind] of ['video', 'audio'].entries()) {
    // The index gives the button's name: "1 / 3" for the video and "2 / 3" for the sound.
    await viewer(page)
      .getByRole('button', { name: `${index + 1} / 3` })
      .click()
    const player = viewer(page).locator(kind)
    const soughtTo = await player.evaluate(async (element: HTMLMediaElement) => {
      await element.play()
      element.currentTime = 15
      // The listener can be added after the position is set, because `seeked` is fired later and
      // not during the assignment.
      await new Promise((resolve) => element.addEventListener('seeked', resolve))
      return element.currentTime
    })
    expect(soughtTo).toBeGreaterThanOrEqual(15)
    // A position beyond the one jumped to shows that playing goes on after the seek.
    await expect
      .poll(() => player.evaluate((element: HTMLMediaElement) => element.currentTime))
      .toBeGreaterThan(soughtTo)
  }

  await viewer(page).getByRole('button', { name: 'Photo 3 / 3' }).click()
  // `exact` is needed, as "View" would also match the button "View more".
  await viewer(page).getByRole('button', { name: 'View', exact: true }).click()
  await expect(page.getByRole('dialog').locator('img')).toHaveJSProperty('naturalWidth', 1200)
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
})

test('a film of which the browser plays only the sound can be saved', async ({ app, page }) => {
  const film = join(app.files, 'phone.mp4')
  // The sound is in a format that browsers play, the picture in one they don't. `empty_moov` makes
  // a fragmented file, whose header lists no samples.
  const codecs = ['-c:v', 'mpeg4', '-c:a', 'aac', '-movflags', 'empty_moov']
  const source = 'testsrc=duration=1[out0];sine=duration=1[out1]'
  await writeFile(film, sampleRecording(source, ...codecs, '-f', 'mp4'))
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Beach</p>', media: [film] }])
  await item(page, 'Beach').click()
  const target = join(app.files, 'saved.mp4')
  await app.answerDialog(target)
  await viewer(page).getByRole('button', { name: 'Download Original Quality' }).click()
  // Until the file exists, reading it fails and counts as null. Comparing all the bytes also keeps
  // the poll going while the file is only partly written.
  await expect.poll(() => readFile(target).catch(() => null)).toEqual(await readFile(film))
  await expect(viewer(page).locator('video')).toBeVisible()
})

test('a photo too large to be drawn at once is shown reduced', async ({ app, page }) => {
  const photo = join(app.files, 'phone.png')
  await writeFile(photo, hugePicture(6000))
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Summit</p>', media: [photo] }])
  await item(page, 'Summit').click()
  const shown = viewer(page).locator('.mediaStage img')
  // Two images are stacked on the stage: first a preview 320 wide, then the reduced photo, 2160
  // wide.
  await expect(shown).toHaveCount(2)
  await expect(shown.first()).toHaveJSProperty('naturalWidth', 320)
  await expect(shown.last()).toHaveJSProperty('naturalWidth', 2160)
})

test('a huge photo that is damaged can be saved', async ({ app, page }) => {
  const photo = join(app.files, 'phone.png')
  const whole = hugePicture(12_000)
  // The first half keeps the beginning of the file, so it still starts like a picture but ends in
  // the middle of its data.
  await writeFile(photo, whole.subarray(0, whole.length / 2))
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Summit</p>', media: [photo] }])
  await item(page, 'Summit').click()
  // The button has to be offered even though the photo can't be decoded whole.
  const download = viewer(page).getByRole('button', { name: 'Download Original Quality' })
  await expect(download).toBeVisible()
})
