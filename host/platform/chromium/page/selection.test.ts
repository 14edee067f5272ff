/*
 * Runs `selectBlankAtHostKey` against a bare `EventTarget` and checks that only the nameless key
 * selects the blank and is kept from later listeners.
 */
import { expect, test, vi } from 'vitest'

test("the blank is selected at the host's own key, and no key of the user's is taken", async () => {
  const page = new EventTarget()
  const blank = { select: vi.fn(), remove() {} }
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page))
  vi.stubGlobal('HTMLElement', class {})
  vi.stubGlobal('document', {
    hasFocus: () => true,
    createElement: () => blank,
    body: { append() {} },
  })
  // Imported only after the stubs, because the module adds a focus listener as it loads.
  const { selectBlankAtHostKey } = await import('./selection')
  selectBlankAtHostKey()

  const heard: string[] = []
  page.addEventListener('keydown', (event) => heard.push((event as KeyboardEvent).key))
  for (const key of ['Enter', '', 'a']) {
    page.dispatchEvent(Object.assign(new Event('keydown'), { key }))
  }
  expect(heard).toEqual(['Enter', 'a'])
  expect(blank.select).toHaveBeenCalledOnce()
})
