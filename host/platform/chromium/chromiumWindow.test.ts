/*
 * Drives `ChromiumWindow` without a browser. The `send` mock records the browser commands, and
 * `bounds` is what the browser reports as the window's state, so a test changes that object to
 * move the window. While loading, the window registers a message handler and a dialog listener;
 * the helper catches both, and the tests call them as the page and the browser would. What the
 * window does in the background is awaited by polling.
 */
import { expect, test, vi } from 'vitest'
import type { BrowserSession } from './browserSession'
import { ChromiumWindow } from './chromiumWindow'
import { linkToPage } from './pageLink'

// Turns `linkToPage` into a mock that merely records its arguments, among them the window's
// message handler.
vi.mock('./pageLink')

async function openWindow() {
  const bounds = { windowState: 'normal', width: 1000, height: 700 }
  const send = vi.fn(async (method: string, _options?: unknown) =>
    method === 'Browser.getWindowBounds' ? { bounds } : {},
  )
  const onCloseRefused = vi.fn()
  const options = { url: '', minWidth: 900, minHeight: 680, onResize: vi.fn(), onCloseRefused }
  const owner = { shortcuts: new Map(), onFocusChanged: vi.fn() }
  const window = new ChromiumWindow(options as never, owner as never)
  const page = { send, on: vi.fn() }
  const session = { page, topFrameId: 'top', openPreview: (): unknown => undefined }
  await window.load(session as unknown as BrowserSession, 'system')
  // The third argument is the private handler of this window. The last call is taken because
  // earlier tests may have left theirs in the mock.
  const post = vi.mocked(linkToPage).mock.lastCall![2]
  const sent = (method: string) => send.mock.calls.filter(([name]) => name === method)
  const [, onDialog] = page.on.mock.calls.find(
    ([event]) => event === 'Page.javascriptDialogOpening',
  )!
  return {
    window,
    session,
    bounds,
    post,
    sent,
    onResize: options.onResize,
    onCloseRefused,
    onFocusChanged: owner.onFocusChanged,
    askToClose: () => onDialog({ type: 'beforeunload' }),
  }
}

test('a window that comes back has the keys again, but takes them from no other', async () => {
  const { bounds, post, sent } = await openWindow()

  // The numbers are running totals. Hidden while normal, the window gets no focus command; hidden
  // while minimized, it gets one; the third round adds none, because the state is asked for anew
  // at each hiding.
  for (const [hiddenAs, focused] of [
    ['normal', 0],
    ['minimized', 1],
    ['normal', 1],
  ] as const) {
    bounds.windowState = hiddenAs
    // Awaited, since the window asks for its bounds while it is hidden and must know the answer
    // before it is shown.
    await post({ type: 'visibility', visible: false }, null as never)
    await post({ type: 'visibility', visible: true }, null as never)
    expect(sent('Page.bringToFront')).toHaveLength(focused)
  }
})

test('a window whose print preview the lock has closed has the keys again', async () => {
  const { window, session, post, sent } = await openWindow()
  // `closed` has already resolved, so it wins the race against the timer and no reload is sent. An
  // unfocused preview is what makes the window minimize itself.
  session.openPreview = () => ({ focused: false, cancel() {}, closed: Promise.resolve() })
  window.closeSurfaces()
  await expect.poll(() => sent('Browser.setWindowBounds')).toHaveLength(1)
  // The page that is going does not tell that it is hidden.
  await post({ type: 'visibility', visible: true }, null as never)
  expect(sent('Page.bringToFront')).toHaveLength(1)
})

test("the lock closes the browser's menu, however late the desktop minimises the window", async () => {
  const { window, bounds, post, sent, onFocusChanged } = await openWindow()
  const states = () =>
    sent('Browser.setWindowBounds').map(([, change]) => Object(change).bounds.windowState)
  // The page answers a call with the field of that name, and with undefined for other names.
  const page = { hasBrowserMenu: false, hasFocus: true, regainFocus: false }
  const call = vi.fn(async (method: string) => Reflect.get(page, method))
  await post({ type: 'loaded' }, { call } as never)
  window.closeSurfaces()
  // `hasBrowserMenu` is the last call made. Once its false has arrived, the window must have been
  // left alone.
  await expect.poll(() => call.mock.settledResults.at(-1)?.value).toBe(false)
  expect(states()).toEqual([])

  page.hasBrowserMenu = true
  window.closeSurfaces()
  // A second `hasFocus` shows that the window is waiting: while the page still has the focus, it
  // must not be restored.
  await expect
    .poll(() => call.mock.calls.filter(([name]) => name === 'hasFocus').length)
    .toBeGreaterThan(1)
  expect(states()).toEqual(['minimized'])
  bounds.windowState = 'minimized'
  page.hasFocus = false
  // This loss of focus is part of closing the menu and must not be passed on; the last line of the
  // test expects a single call, with true.
  await post({ type: 'focus', focused: false }, null as never)
  await expect.poll(states).toEqual(['minimized', 'normal'])
  // The browser still reports the window as minimized, and raising it now would be too soon.
  expect(sent('Page.bringToFront')).toHaveLength(0)
  bounds.windowState = 'normal'
  await expect.poll(() => sent('Page.bringToFront')).toHaveLength(1)
  page.regainFocus = true
  await expect.poll(() => onFocusChanged.mock.calls).toEqual([[true]])
})

test('a window keeps its least size, but does not outgrow a small screen that it fills', async () => {
  const { bounds, post, sent, onResize } = await openWindow()
  // Running totals again, for a height of 500 where 680 is the least. Maximized is remembered but
  // not resized, fullscreen is neither, and normal is both.
  for (const [windowState, times, remembered] of [
    ['maximized', 0, 1],
    ['fullscreen', 0, 1],
    ['normal', 1, 2],
  ] as const) {
    Object.assign(bounds, { windowState, width: 1000, height: 500 })
    await post({ type: 'resize' }, null as never)
    expect(sent('Browser.setWindowBounds'), windowState).toHaveLength(times)
    expect(onResize, windowState).toHaveBeenCalledTimes(remembered)
  }
  const [, change] = sent('Browser.setWindowBounds')[0]!
  expect(change).toMatchObject({ bounds: { width: 1000, height: 680 } })
})

test('a window closes once it has the last keys, also when the browser asks twice', async () => {
  const { post, sent, askToClose } = await openWindow()
  // Any answer to `inputHandled` that is not true, here undefined, means that the page does not
  // hang.
  await post({ type: 'loaded' }, { call: async () => undefined } as never)

  askToClose()
  await expect.poll(() => sent('Page.close')).toHaveLength(1)
  askToClose()
  askToClose()
  // The first question is refused, to let the page take its last keys. After that each yes keeps
  // the flag set, so repeated questions are accepted too.
  const answers = sent('Page.handleJavaScriptDialog').map(([, answer]) => answer)
  expect(answers).toEqual([{ accept: false }, { accept: true }, { accept: true }])
})

test("the keys that close a window ask the page, not by the browser's question", async () => {
  const { window, post, sent, onCloseRefused } = await openWindow()
  await post({ type: 'loaded' }, { call: async () => undefined } as never)
  const press = () => post({ type: 'shortcut', accelerator: 'CommandOrControl+W' }, null as never)

  // Has to follow `loaded`, which makes the window closable again.
  window.setClosable(false)
  await press()
  expect(onCloseRefused).toHaveBeenCalledOnce()
  expect(sent('Page.close')).toHaveLength(0)
  window.setClosable(true)
  await press()
  expect(sent('Page.close')).toHaveLength(1)
})
