import { expect, test, vi } from 'vitest'
import type { BrowserSession } from './browserSession'
import { ChromiumWindow } from './chromiumWindow'
import { linkToPage } from './pageLink'

vi.mock('./pageLink')

test('a window that comes back has the keys again, but takes them from no other', async () => {
  let windowState = 'normal'
  const send = vi.fn(async (method: string) =>
    method === 'Browser.getWindowBounds' ? { bounds: { windowState } } : {},
  )
  const window = new ChromiumWindow({ url: '' } as never, {} as never)
  const page = { send, on: vi.fn() }
  await window.load({ page, topFrameId: 'top' } as unknown as BrowserSession, 'system')
  const post = vi.mocked(linkToPage).mock.calls[0]![2]
  const timesFocused = () => send.mock.calls.filter(([name]) => name === 'Page.bringToFront').length

  for (const [hiddenAs, focused] of [
    ['normal', 0],
    ['minimized', 1],
    ['normal', 1],
  ] as const) {
    windowState = hiddenAs
    await post({ type: 'visibility', visible: false }, null as never)
    await post({ type: 'visibility', visible: true }, null as never)
    expect(timesFocused()).toBe(focused)
  }
})
