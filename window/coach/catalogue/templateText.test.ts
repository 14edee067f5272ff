/*
 * Checks which replies become a template's offline copy, and that a silent server is given up on.
 * A stubbed fetch gives the record at one address and the text at the other, and the mocked save
 * shows what would be kept.
 */
import { config } from '@window/services/config'
import { saveOfflineTemplate } from '@window/services/database'
import { expect, test, vi } from 'vitest'
import { fetchTemplateText } from './templateText'

// The mock has to return a promise, because the code under test chains a catch to it.
vi.mock('@window/services/database', () => ({ saveOfflineTemplate: vi.fn(async () => {}) }))

test('only a text of bearable length replaces the offline copy of a template', async () => {
  Object.assign(config, { coachBaseUrl: 'https://coach.example.com' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const template = { name: 'Gratitude', url: 'https://coach.example.com/gratitude.html' }
  // Eight characters 100,000 times make 800,000, above the limit of 500,000.
  const endless = '<p>q</p>'.repeat(100_000)
  for (const reply of ['{}', 'null', '{"error":"busy"}', '', endless, '<h1>Gratitude</h1>']) {
    const answer = async (url: URL) =>
      url.href === template.url ? new Response(reply) : Response.json(template)
    vi.stubGlobal('fetch', answer)
    await fetchTemplateText('gratitude')
  }
  expect(saveOfflineTemplate).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ name: 'Gratitude', content: '<h1>Gratitude</h1>' }),
  )
})

test('a template that never comes is not waited for without end', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A signal that has already been aborted spares the test the real wait.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort())
  const template = { name: 'Gratitude', url: 'https://coach.example.com/gratitude.html' }
  vi.stubGlobal('fetch', async (url: URL, { signal }: RequestInit) => {
    if (url.href !== template.url) return Response.json(template)
    // Settles only through the signal, so a fetch without the timeout would leave this test
    // hanging.
    return new Promise((_, reject) => signal?.aborted && reject(signal.reason))
  })
  expect(await fetchTemplateText('gratitude')).toBeUndefined()
})
