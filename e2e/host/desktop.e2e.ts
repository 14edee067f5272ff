/*
 * Puts requests to the host, from outside through app.invoke or from inside the page, and checks
 * the outcome in the page, in the messages the host sends back or in the file it wrote. Recording
 * begins before the action that should cause a message, because the listener collects only what
 * arrives after it was added. Where a save needs a path, answerDialog names it beforehand, or the
 * test fills in the dialog itself. Very long texts are built and compared inside the page or read
 * from disk.
 */
import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { expect, ORIGIN, test } from '../harness'
import { recordMessages } from './messages'

/** A text field in a frame, as the editor's is, above whatever the window shows. */
async function addFramedField(page: Page) {
  await page.evaluate(() => {
    const frame = Object.assign(document.createElement('iframe'), {
      id: 'probe',
      srcdoc: '<input>',
    })
    // The left edge at 300 lets the menu test tell window coordinates from frame coordinates: a
    // menu placed by the latter would start left of it.
    frame.style.cssText = 'position: fixed; left: 300px; top: 200px; z-index: 9999; border: 0'
    document.body.append(frame)
  })
  return page.frameLocator('#probe').getByRole('textbox')
}

test('a context menu edits the frame it arose in, and reports custom choices', async ({
  app,
  page,
}) => {
  const choices = await recordMessages(page, 'main->renderer:handleContextMenu')
  const field = await addFramedField(page)
  const children = [
    { label: 'Quote', role: 'blockquote', enabled: false },
    { label: 'Heading', role: 'header2', checked: true },
  ]
  const items = [
    { role: 'cut', label: 'Cut' },
    { role: 'paste', label: 'Paste' },
    { role: 'custom', payload: 'editorParagraphStyles', label: 'Styles', children },
  ]
  async function openMenu() {
    await app.invoke('renderer->main:openContextMenu', JSON.stringify(items))
    await expect(page.getByRole('menuitem', { name: 'Styles' })).toBeVisible()
  }

  await field.fill('marigold')
  await field.selectText()
  await field.hover()
  await openMenu()
  expect((await page.getByRole('menu').boundingBox())?.x).toBeGreaterThan(300)
  await page.getByRole('menuitem', { name: 'Cut' }).click()
  await expect(field).toHaveValue('')
  await openMenu()
  await page.getByRole('menuitem', { name: 'Paste' }).click()
  await expect(field).toHaveValue('marigold')

  await openMenu()
  const spoken = page.locator('rideva-overlay').getByRole('status')
  // With no row chosen yet, ArrowUp goes to the last row, Styles. ArrowRight opens its submenu and
  // lands on Heading, passing over Quote, which is disabled.
  for (const [key, row] of Object.entries({ ArrowUp: 'Styles', ArrowRight: 'Heading' })) {
    await page.keyboard.press(key)
    await expect(spoken).toHaveText(row)
  }
  await page.keyboard.press('Enter')
  // Cut and Paste were chosen before and left no payload here, so only a custom row reports its
  // role.
  await expect.poll(choices).toEqual(['header2'])
  await expect(page.getByRole('menu')).toHaveCount(0)
})

test('the save shortcut works from a frame, and focus changes are reported', async ({
  app,
  page,
}) => {
  const saves = await recordMessages(page, 'main->renderer:saveAndCloseIfDirty')
  // The key goes down inside the frame's document, where a listener on the top document would not
  // hear it. One press must give one message.
  await (await addFramedField(page)).press('ControlOrMeta+s')
  await expect.poll(saves).toHaveLength(1)

  const changes = await recordMessages(page, 'main->renderer:active')
  await app.setFocused(false)
  await expect.poll(changes).toEqual([false])
})

test('pages and workers can call a service that sends no CORS headers', async ({ page }) => {
  // The Authorization header makes a browser ask with OPTIONS before a POST to another origin.
  // This answer to it grants nothing, so an ordinary page would be refused.
  const service = createServer(({ method, headers }, response) => {
    response.end(method === 'OPTIONS' ? '' : `${headers.authorization} é`)
  })
  await once(service.listen(0, '127.0.0.1'), 'listening')

  const answers = await page.evaluate(
    async (url) => {
      const options = { method: 'POST', headers: { Authorization: 'Basic abc' } }
      const response = await fetch(url, options)
      // A failed fetch becomes text through catch(String), so the worker posts an answer either
      // way and the promise below cannot hang.
      const script = `fetch('${url}/worker', ${JSON.stringify(options)}).then((r) => r.text()).catch(String).then(postMessage)`
      const worker = new Worker(
        URL.createObjectURL(new Blob([script], { type: 'text/javascript' })),
      )
      const { data } = await new Promise<MessageEvent>((resolve) => (worker.onmessage = resolve))
      return [await response.text(), response.headers.get('cache-control'), data]
    },
    `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
  )
  service.close()

  // The service sets no cache-control, so that value is added on the way. The é shows that the
  // body's UTF-8 arrives intact.
  expect(answers).toEqual(['Basic abc é', 'max-age=120', 'Basic abc é'])
})

test('every route carries the settings given at launch, except what is no address', async ({
  launch,
}) => {
  const { page } = await launch({
    env: { RIDEVA_SYNC_HOST_URL: 'http://127.0.0.1:9/', RIDEVA_ZUZO_ZEDAZEV_URL: 'a.example' },
  })
  await page.goto(`${ORIGIN}/media/categories`)
  const embedded = JSON.parse((await page.locator('#rideva-config').textContent()) ?? '')
  // The slash at the end of the given host is not doubled before v1. The other setting, a.example,
  // has no scheme, so it is dropped and its address is built from the sync host instead.
  expect(embedded.syncBaseUrl).toBe('http://127.0.0.1:9/v1')
  expect(embedded.zuzoZedazevBaseUrl).toBe('http://127.0.0.1:9/zedazev/v3')
})

test('without scripted answers, the layer asks for paths itself', async ({ launch }) => {
  const app = await launch({ env: { RIDEVA_DIALOG_ANSWERS: '' } })
  const { page } = app
  const texts = {
    title: 'Choose',
    filterNameExt: 'Files',
    selectBtnLabel: 'OK',
    saveBtnLabel: 'OK',
  }
  const picture = join(app.files, 'wallpaper.png')
  await page.screenshot({ path: picture })
  const chooser = page.waitForEvent('filechooser')
  // Not awaited yet, as the answer comes only after a file is chosen. The wait for the chooser
  // began earlier, so its event cannot be missed.
  const picked = app.invoke('renderer->main:pickWallpaper', { ...texts, exts: ['png'] })
  await (await chooser).setFiles(picture)
  expect(await picked).toBe(true)

  const target = join(app.files, 'note.txt')
  writeFileSync(target, 'old')
  const saved = app.invoke('renderer->main:exportBase64', {
    ...texts,
    ext: 'txt',
    name: 'note',
    base64: btoa('new'),
  })
  // The name is typed without its ending. The host adds txt, finds note.txt there already and asks
  // a second time before it replaces the old text.
  await page.getByRole('textbox', { name: texts.title }).fill(join(app.files, 'note'))
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'note.txt already exists' }).press('Enter')
  expect(await saved).toBe(true)
  expect(readFileSync(target, 'utf8')).toBe('new')
})

test('a long message does not hold the window up, nor later ones', async ({ app, page }) => {
  const target = join(app.files, 'long.bin')
  await app.answerDialog(target)
  const order = await page.evaluate(async () => {
    const settled: string[] = []
    const request = { ext: 'bin', name: 'long', title: '', saveBtnLabel: '', filterNameExt: '' }
    // QUJD is base64 for ABC, so 20 million characters decode to 15 million bytes. Whole groups of
    // four need no padding.
    const base64 = 'QUJD'.repeat(5_000_000)
    await Promise.all([
      window.ridevaBridge
        .invoke('renderer->main:exportBase64', { ...request, base64 })
        .then((saved) => settled.push(`long ${saved}`)),
      window.ridevaBridge
        .invoke('renderer->main:removePickedFile', { filePath: '' })
        .then(() => settled.push('short')),
    ])
    return settled
  })
  expect(order).toEqual(['short', 'long true'])
  expect(readFileSync(target).equals(Buffer.from('ABC'.repeat(5_000_000)))).toBe(true)
})

test('a message from the host may be longer than the browser takes at once', async ({ page }) => {
  test.slow()
  const kept = await page.evaluate(async () => {
    // Each quotation mark takes four bytes on the way.
    const text = '😀'.repeat(5_000_000) + '"'.repeat(22_000_000)
    // In UTF-8 the emoji take 20 million bytes and the marks 88 million, about 108 million in all.
    const { invoke } = window.ridevaBridge
    await invoke('renderer->main:keepDraft', { name: 'chat', text })
    // Compared inside the page, so that only a boolean travels back to the test.
    return (await invoke('renderer->main:retrieveDraft', 'chat')) === text
  })
  expect(kept).toBe(true)
})

test('a long message that cannot be sent fails, and holds no later one up', async ({
  app,
  page,
}) => {
  const target = join(app.files, 'long.bin')
  await app.answerDialog(target)
  const results = await page.evaluate(async () => {
    const save = () => {
      const request = { ext: 'bin', name: 'long', title: '', saveBtnLabel: '', filterNameExt: '' }
      const base64 = 'QUJD'.repeat(1_000_000)
      return window.ridevaBridge
        .invoke('renderer->main:exportBase64', { ...request, base64 })
        .catch(String)
    }
    const binding = Reflect.get(window, 'ridevaPost')
    let failed = false
    // Throws once, at the first text that begins with a plus sign. Later ones reach the real
    // binding, so the second save must succeed although the first broke off.
    Reflect.set(window, 'ridevaPost', (text: string) => {
      // The window posts short messages of its own meanwhile.
      if (failed || !text.startsWith('+')) return binding(text)
      failed = true
      throw new Error('Out of memory')
    })
    return Promise.all([save(), save()])
  })
  expect(results).toEqual(['Error: Out of memory', true])
  expect(readFileSync(target).equals(Buffer.from('ABC'.repeat(1_000_000)))).toBe(true)
})
