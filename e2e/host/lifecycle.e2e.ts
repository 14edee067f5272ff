/*
 * Starts, stops, kills and restarts the host and its browser, and checks what survives on disk and
 * how each run ends. Most tests steer the run through app, whose folder stays the same across quit
 * and start, so a second run meets the files of the first. Exit codes carry meaning: 0 for an
 * orderly end, 1 after a crashed window. Some tests signal the browser's process directly to bring
 * about an order of events that would otherwise depend on chance.
 */
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { delimiter, dirname, join } from 'node:path'
import { startEntry, writeEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import { expect, ORIGIN, test, type App } from '../harness'
import { HostProcess } from '../harness/hostProcess'
import { browserPid } from '../resilience/killing'
import { recordMessages } from './messages'

test('settings, browser storage and the window size outlast a restart', async ({ app }) => {
  await app.invoke('renderer->main:saveToStore', JSON.stringify({ key: 'note', val: 'marigold' }))
  const sealed = await app.invoke('renderer->main:protectPassphrase', 'correct horse')
  await app.page.evaluate(() => localStorage.setItem('note', 'kept'))
  const session = await app.page.context().newCDPSession(app.page)
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { width: 1111, height: 777 } })
  // The new width reaches the settings some time after the resize. A restart before that would
  // bring back the old size.
  await expect
    .poll(() => app.invoke('renderer->main:retrieveFromStore', 'mainWindowWidth'))
    .toBe(1111)

  const page = await app.restart()

  expect(await app.invoke('renderer->main:retrieveFromStore', 'note')).toBe('marigold')
  expect(await app.invoke('renderer->main:unprotectPassphrase', sealed ?? '')).toBe('correct horse')
  expect(await page.evaluate(() => localStorage.getItem('note'))).toBe('kept')
  expect(await page.evaluate(() => [outerWidth, outerHeight])).toEqual([1111, 777])
  // Read as latin1, each byte becomes one character, so a plain word would be found even in a
  // binary file.
  expect(readFileSync(join(app.userData, 'settings.bin'), 'latin1')).not.toContain('marigold')
})

/** The browser's files in which a word stands. */
function browserFilesWith(word: string, { userData }: App): string[] {
  // A running browser may delete a file between the listing and the reading, hence the check that
  // it still exists.
  return readdirSync(join(userData, 'browser'), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((path) => existsSync(path) && readFileSync(path, 'latin1').includes(word))
}

test('what was searched for stays nowhere in the browser after the next start', async ({ app }) => {
  await app.page.goto(`${ORIGIN}/search/results?query=marigold`)
  await app.quit()
  // Shows that the first run did leave the word behind. Without this, the empty list at the end
  // would prove nothing.
  expect(browserFilesWith('marigold', app)).not.toEqual([])

  await app.start()
  await app.quit()
  expect(browserFilesWith('marigold', app)).toEqual([])
})

test('a reset deletes the pictures that entries took from the web', async ({ app, page }) => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg"/>'
  const remote = createServer((_request, response) => {
    // Lets the browser keep the picture in its cache on disk, which is what the reset has to
    // clear.
    response.setHeader('cache-control', 'max-age=3600')
    response.setHeader('content-type', 'image/svg+xml').end(picture)
  })
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const { port } = remote.address() as AddressInfo
  await page.evaluate((src) => {
    document.body.append(Object.assign(new Image(), { src }))
  }, `http://127.0.0.1:${port}/marigold.svg`)
  await expect.poll(() => browserFilesWith('marigold.svg', app)).not.toEqual([])

  expect(await app.invoke('renderer->main:handle', { key: 'reset' })).toBe(true)
  expect(browserFilesWith('marigold.svg', app)).toEqual([])
  remote.close()
})

test('going back never leads out of the application', async ({ app }) => {
  // A launch that left the way back open did so by chance, so one alone would prove little.
  for (const launch of [1, 2, 3]) {
    if (launch > 1) await app.restart()
    const session = await app.page.context().newCDPSession(app.page)
    const { entries } = await session.send('Page.getNavigationHistory')
    expect(entries.map(({ url }) => url)).toEqual([`${ORIGIN}/`])
  }
  // As when someone goes back sooner than that.
  await app.page.goto(`${ORIGIN}/launching`)
  expect(app.page.url()).toBe(`${ORIGIN}/`)
})

test('a second launch hands its arguments over and quits', async ({ app, page }) => {
  const actions = await recordMessages(page, 'main->renderer:postOpenWinMessage')
  // Only the jump argument turns into an action, without its prefix; --new-window adds none.
  expect(await app.launchAgain('--new-window', '--jump-elsewhere')).toBe(0)
  await expect.poll(actions).toEqual(['elsewhere'])
})

test('a launch while the last run is still ending waits for it, and opens', async ({ app }) => {
  const browser = await browserPid(app)
  // A frozen browser cannot exit, so the host stays in the middle of its ending until SIGCONT.
  // That gives the next launch time to meet it.
  process.kill(browser, 'SIGSTOP')
  const ending = app.host.stop('SIGTERM')
  const next = new HostProcess(app.installation)
  await expect.poll(() => next.output).toContain('Waiting for the last run')
  process.kill(browser, 'SIGCONT')
  expect(await ending).toBe(0)
  await expect.poll(() => next.output).toContain('Server started')
  expect(await next.stop('SIGTERM')).toBe(0)
})

test('a log-out that ends the browser along with the host is not held up', async ({ app }) => {
  const begun = performance.now()
  // A negative number signals the whole process group that bears the browser's id, not just one
  // process.
  process.kill(-(await browserPid(app)), 'SIGTERM')
  expect(await app.host.stop('SIGTERM')).toBe(0)
  // The host would wait so long for the last changes of a window.
  expect(performance.now() - begun).toBeLessThan(5000)
})

test('the browser goes with a killed host, and the next start works', async ({ app }) => {
  // SIGKILL leaves the host no chance to end the browser, which must go by itself and free the
  // folder for the next start.
  await app.quit('SIGKILL')
  await app.start()
  expect(await app.invoke('renderer->main:retrieve', 'platform')).toBe(process.platform)
})

test('a damaged key stops the start, which tells how to open the texts without it', async ({
  app,
}) => {
  await writeEntry(app, 'Marigold')
  await app.quit()
  const keyFile = join(app.userData, 'keys.json')
  writeFileSync(keyFile, 'damaged')
  // A start that succeeds gives an empty text, which fails the match below; a refused one gives
  // its message.
  const refusal = await app.start().then(() => '', String)
  expect(refusal).toMatch(/encryption key .* cannot be read/)
  expect(readFileSync(keyFile, 'utf8')).toBe('damaged')

  // Follows the message as a person would: the names after "start again:" are split at the commas
  // and those files moved out of the data folder. The entry must then be readable without the key.
  const [, names = ''] = /start again: (.+)/.exec(refusal) ?? []
  for (const name of names.split(', ')) renameSync(join(app.userData, name), join(app.files, name))
  const page = await app.start()
  expect(await storedRows(page, 'entriesV1')).toMatchObject([
    { text: expect.stringContaining('Marigold') },
  ])
})

test('a window with unsaved text refuses to close until it is safe', async ({ app, page }) => {
  const refusals = await recordMessages(page, 'main->renderer:closeRefused')
  const editor = await startEntry(app)
  await editor.type('Unsaved')

  // With runBeforeUnload, close returns without waiting for the page to go, so the refusal is
  // looked for afterwards.
  await page.close({ runBeforeUnload: true })
  await expect.poll(refusals).toHaveLength(1)
  expect(page.isClosed()).toBe(false)

  const release = app.invoke('renderer->main:handle', { key: 'safeToClose' })
  expect(await app.exitsAfter(release)).toBe(0)
  expect(existsSync(join(app.userData, 'cachedFiles'))).toBe(false)
})

test('closing the window quits the host, and prints no error', async ({ app, page }) => {
  await page.close({ runBeforeUnload: true })
  expect(await app.host.exited).toBe(0)
  expect(app.host.output).not.toContain('Error')
})

test('a crashed window ends the host with a failure', async ({ app, page }) => {
  const session = await page.context().newCDPSession(page)
  // The crash may cut the connection before an answer comes, and an unhandled rejection would fail
  // the test.
  session.send('Page.crash').catch(() => {})
  expect(await app.host.exited).toBe(1)
})

test('the window goes on after the network process of the browser has ended', async ({ app }) => {
  const pid = () => browserPid(app, 'network.mojom.NetworkService')
  const ended = await pid()
  process.kill(ended, 'SIGKILL')
  // Retried as a whole, because for a moment there may be no such process and the lookup itself
  // may fail.
  await expect(async () => expect(await pid()).not.toBe(ended)).toPass()
  await writeEntry(app, 'Later')
  await expect(app.page.getByRole('option')).toContainText('Later')
})

test('a long folder name with blanks works; one too long for a database is refused', async ({
  launch,
}) => {
  // 14 characters ten times over make 140, or 150 bytes with the ü counted as two. Two segments
  // and a slash come to 301 bytes; three come to 452, above the 400 in the message even without
  // the folders around them.
  const segment = 'my journal ü #'.repeat(10)
  const app = await launch({ folder: join(segment, segment) })
  await app.page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        Object.assign(indexedDB.open('probe'), { onsuccess: () => resolve(null), onerror: reject })
      }),
  )
  // The folder's path is longer than a Unix socket address may be, yet the second launch must
  // still reach the first.
  expect(await app.launchAgain()).toBe(0)
  // Elsewhere, others could take its name.
  expect(statSync(join(app.userData, 'instance.sock')).isSocket()).toBe(true)
  await expect(launch({ folder: join(segment, segment, segment) })).rejects.toThrow(/400 bytes/)
})

test('a browser installed later does not take the journal over', async ({ app }) => {
  await app.quit()
  // This chromium exits with 1 whenever it is run, so the start can succeed only with another
  // browser.
  writeFileSync(join(app.userData, '../bin/chromium'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  await app.start()
  expect(await app.invoke('renderer->main:retrieve', 'platform')).toBe(process.platform)
})

test('a browser that cannot start is passed over', async ({ launch }, testInfo) => {
  const broken = testInfo.outputPath('chromium')
  writeFileSync(broken, '#!/bin/sh\necho "a library is missing" >&2\nexit 127\n', { mode: 0o755 })
  // The broken browser's folder comes first, so it is found before the others. Its message in the
  // host's output shows that it was tried.
  const PATH = [dirname(broken), process.env.PATH].join(delimiter)
  const app = await launch({ env: { PATH } })
  expect(await app.invoke('renderer->main:retrieve', 'platform')).toBe(process.platform)
  expect(app.host.output).toContain('a library is missing')
})
