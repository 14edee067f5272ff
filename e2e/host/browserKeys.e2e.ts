/*
 * Checks whether a key press or a right click ends up with the browser, the page or the text being
 * edited. The first test opens a visible window on a display of its own and sends keys through
 * that display, so that the browser's own shortcuts get their chance at them. The others use
 * Playwright's keyboard and mouse on the usual window, with entries seeded or an editor opened
 * beforehand.
 */
import { once } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { sampleRecording } from '@host/media/testing/samples'
import { startEntry } from '../editor/entryEditor'
import { expect, test } from '../harness'
import { canOpenDisplay, openDisplay } from '../harness/display'
import { seedEntries } from '../views/seed'
import { item, viewerText } from '../views/viewsPage'

test('in a real window, the browser takes nothing from the text and ends no load', async ({
  launch,
}) => {
  test.skip(!canOpenDisplay(), 'Real keys need Xvfb and xdotool')
  const display = await openDisplay()
  try {
    const app = await launch({ env: { DISPLAY: display.name, RIDEVA_HEADLESS: '0' } })
    const window = await display.findWindow('Rideva')
    // Escape would stop a page load in a browser. The delays press it at different moments of a
    // reload, and the navigation must still appear after each.
    for (const delay of [0, 60, 120]) {
      // The reload can destroy the context in which this promise waits, so a rejection here is
      // expected.
      await app.page
        .evaluate((ms) => {
          location.reload()
          return new Promise((resolve) => setTimeout(resolve, ms))
        }, delay)
        .catch(() => {})
      await display.press(window, 'Escape')
      await expect(app.page.getByRole('navigation'), `after ${delay} ms`).toBeVisible()
    }

    const browser = await app.page.context().browser()!.newBrowserCDPSession()
    const pages: string[] = []
    // Discovery also reports targets that exist already, so the application's own page is listed
    // once. The listener has to be in place before discovery is switched on, or that first report
    // would be missed.
    browser.on('Target.targetCreated', ({ targetInfo: { type, url } }) => {
      if (type === 'page') pages.push(url)
    })
    await browser.send('Target.setDiscoverTargets', { discover: true })

    const { text } = await startEntry(app)
    let written = ''
    for (const keys of [
      'F1',
      'F3',
      'F7',
      'ctrl+g',
      'ctrl+f',
      'ctrl+p',
      'ctrl+shift+p',
      'ctrl+F5',
      'XF86Reload',
      'ctrl+n',
      'ctrl+t',
      'ctrl+h',
      'ctrl+j',
      'ctrl+o',
      'ctrl+shift+n',
      'ctrl+shift+Delete',
      'alt+shift+p',
      'F12',
      'ctrl+shift+i',
    ]) {
      await display.press(window, keys)
      // The letter shows where the focus is after the shortcut. If a find bar or another window
      // had taken it, the text would lack this "z"; after three shortcuts it must read exactly
      // "zzz".
      await display.press(window, 'z')
      written += 'z'
      await expect(text, keys).toHaveText(written)
    }
    // One entry, the window itself: no shortcut in the list has opened another tab or window.
    expect(pages).toEqual([app.page.url()])

    await app.page.getByTitle('Change Date & Time').click()
    const date = app.page.getByLabel('Date', { exact: true })
    await expect(date).toBeFocused()
    // Only the digits may have an effect. The 5 fills the month, and since no month starts with 5
    // and goes on, the field moves to the day, which takes the 7. A picker opened by one of the
    // other keys would disturb this.
    for (const keys of ['F4', '5', 'alt+Down', 'space', '7']) await display.press(window, keys)
    await expect(date).toHaveValue(/-05-07$/)
  } finally {
    display.close()
  }
})

test('the keys for finding and printing lead to the search and the open entry', async ({
  app,
  page,
}) => {
  await seedEntries(page, [{ date: '2024-03-01', text: '<p>Marigold</p>' }])
  const search = page.getByRole('search').getByRole('textbox')
  await page.keyboard.press('ControlOrMeta+f')
  await expect(search).toBeFocused()

  await page.getByRole('navigation').getByText('Timeline').click()
  await page.keyboard.press('ControlOrMeta+p')
  // No entry is open yet, so there is nothing to print and no dialog may appear.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await item(page, 'Marigold').click()
  await expect(viewerText(page)).toHaveText('Marigold')
  // The script runs in frames that load from now on, so it must be added before the key is
  // pressed. In place of the print dialog, the printing frame leaves its text on the top window,
  // where the test polls for it.
  await page.addInitScript(
    () => (window.print = () => Reflect.set(window.top!, 'printed', document.body.innerText)),
  )
  await page.keyboard.press('ControlOrMeta+p')
  await expect.poll(() => page.evaluate(() => Reflect.get(window, 'printed'))).toContain('Marigold')

  await startEntry(app)
  await page.keyboard.press('ControlOrMeta+f')
  await page.keyboard.press('ControlOrMeta+p')
  // While an entry is being written, neither key leads away from it: the search stays without
  // focus, and the one dialog is the editor's own.
  await expect(search).not.toBeFocused()
  await expect(page.getByRole('dialog')).toHaveCount(1)
})

test('a player leaves the keys that it does not need to the page, also in a text', async ({
  app,
  page,
}) => {
  // Nine seconds keep the sound from ending by itself before the test pauses it.
  const sound = sampleRecording('sine=sample_rate=8000:duration=9', '-f', 'mp3')
  const file = join(app.files, 'note.mp3')
  await writeFile(file, sound)
  // Answers any path with the same sound, so the player in the text has a web address while the
  // media file comes from disk.
  const remote = createServer((_request, response) => response.end(sound))
  await once(remote.listen(0, '127.0.0.1'), 'listening')
  const address = `http://127.0.0.1:${(remote.address() as AddressInfo).port}/`
  const text = `<p>Marigold <audio src="${address}" controls></audio></p>`
  await seedEntries(page, [{ date: '2024-03-01', text, media: [file] }])
  await item(page, 'Marigold').click()

  for (const place of [page.getByRole('region', { name: 'Media Files' }), viewerText(page)]) {
    const player = place.locator('audio')
    await place.getByRole('button', { name: 'Play' }).click()
    await expect(player).toHaveJSProperty('paused', false)
    // The click has left the focus on the player's button, so Space works there and pauses what
    // was just seen playing.
    await page.keyboard.press('Space')
    await expect(player).toHaveJSProperty('paused', true)
    await place.getByRole('button', { name: 'Mute' }).press('Enter')
    await expect(player).toHaveJSProperty('muted', true)
    // Pressed while the focus is still within the player, which must let this key through to the
    // page's search.
    await page.keyboard.press('ControlOrMeta+f')
    await expect(page.getByRole('search').getByRole('textbox')).toBeFocused()
  }
  remote.close()
})

test("Shift gives a text the browser's menu in place of the page's, which goes with the focus", async ({
  app,
  page,
}) => {
  const { text, dialog } = await startEntry(app)
  // Runs in the page and answers two things. `heard` tells whether the event got as far as a
  // listener on the node, and `fromBrowser` is false when some listener has prevented the default,
  // the browser's menu.
  const askWithShift = (node: Element) => {
    let heard = false
    const listener = () => (heard = true)
    node.addEventListener('contextmenu', listener)
    const options = { bubbles: true, cancelable: true, shiftKey: true }
    const fromBrowser = node.dispatchEvent(new MouseEvent('contextmenu', options))
    node.removeEventListener('contextmenu', listener)
    return { heard, fromBrowser }
  }
  // In the text the event is stopped before it arrives but not prevented, so the browser's menu
  // would show. Elsewhere in the dialog, Shift changes nothing and the page prevents it.
  expect(await text.evaluate(askWithShift)).toEqual({ heard: false, fromBrowser: true })
  expect(await dialog.evaluate(askWithShift)).toEqual({ heard: true, fromBrowser: false })

  await page.keyboard.type('Speling')
  // The click lands near the start of the text, yet what is typed next must follow at its end:
  // neither the caret nor the keyboard may be lost to the menu.
  await text.click({ button: 'right', modifiers: ['Shift'], position: { x: 5, y: 10 } })
  await page.keyboard.type(' and more')
  await expect(text).toHaveText('Speling and more')
  await page.keyboard.press('ControlOrMeta+a')
  // With the whole text selected, Shift no longer makes a difference, and the page's own menu
  // opens.
  expect(await text.evaluate(askWithShift)).toEqual({ heard: true, fromBrowser: false })
  await expect(page.getByRole('menu')).toBeVisible()

  await text.click({ button: 'right' })
  await expect(page.getByRole('menu')).toBeVisible()
  // Makes the document report that it has no focus and sends the window a `blur`, on which the
  // menu has to close.
  await app.setFocused(false)
  await expect(page.getByRole('menu')).toHaveCount(0)
})
