import { expect, test, vi } from 'vitest'
import type { BrowserSession } from './browserSession'
import { ChromiumWindow } from './chromiumWindow'
import { linkToPage } from './pageLink'

vi.mock('./pageLink')

async function openWindow() {
  const bounds = { windowState: 'normal', width: 1000, height: 700 }
  const send = vi.fn(async (method: string, _options?: unknown) =>
    method === 'Browser.getWindowBounds' ? { bounds } : {},
  )
  const options = { url: '', minWidth: 900, minHeight: 680, onResize: vi.fn() }
  const window = new ChromiumWindow(options as never, {} as never)
  const page = { send, on: vi.fn() }
  await window.load({ page, topFrameId: 'top' } as unknown as BrowserSession, 'system')
  const post = vi.mocked(linkToPage).mock.lastCall![2]
  const sent = (method: string) => send.mock.calls.filter(([name]) => name === method)
  return { bounds, post, sent }
}

test('a window that comes back has the keys again, but takes them from no other', async () => {
  const { bounds, post, sent } = await openWindow()

  for (const [hiddenAs, focused] of [
    ['normal', 0],
    ['minimized', 1],
    ['normal', 1],
  ] as const) {
    bounds.windowState = hiddenAs
    await post({ type: 'visibility', visible: false }, null as never)
    await post({ type: 'visibility', visible: true }, null as never)
    expect(sent('Page.bringToFront')).toHaveLength(focused)
  }
})

test('a window keeps its least size, but does not outgrow a small screen that it fills', async () => {
  const { bounds, post, sent } = await openWindow()
  for (const [windowState, times] of [
    ['maximized', 0],
    ['fullscreen', 0],
    ['normal', 1],
  ] as const) {
    Object.assign(bounds, { windowState, width: 1000, height: 500 })
    await post({ type: 'resize' }, null as never)
    expect(sent('Browser.setWindowBounds'), windowState).toHaveLength(times)
  }
  const [, change] = sent('Browser.setWindowBounds')[0]!
  expect(change).toMatchObject({ bounds: { width: 1000, height: 680 } })
})
