/*
 * Resolves font ids against a fake Windows platform and a stubbed fetch, so each expected pair
 * shows whether a stylesheet, a keyword or the fallback answered.
 */
import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { resolveFontRule } from './editorFonts'

vi.mock('@window/services/host/bridge', () => ({ bridge: {} }))

beforeEach(() => {
  setActivePinia(createPinia())
  useMainStore().platform = 'win32'
  vi.stubGlobal('fetch', async (url: string) => {
    // A rejected request and the 404 below must both end in the fallback pair.
    if (url.includes('openDyslexic')) throw new TypeError('Failed to fetch')
    return new Response('rules', { status: url.includes('verlag') ? 404 : 200 })
  })
})

// Menlo is listed for darwin alone, so here it counts as unknown.
test.each([
  ['gotham-rounded', ['rules', 'Nunito']],
  ['ui-serif', ['', 'serif']],
  ['segoe-ui', ['', 'Segoe UI, sans-serif']],
  ['menlo', ['', 'sans-serif']],
  ['verlag', ['', 'sans-serif']],
  ['open-dyslexic', ['', 'sans-serif']],
])('on Windows the font %s resolves to %j', async (id, rule) => {
  expect(await resolveFontRule(id)).toEqual(rule)
})
