import 'fake-indexeddb/auto'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useEntriesAnswer } from './useEntriesAnswer'

test('a question that failed is asked again, since a damaged database may be mended by then', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const ask = vi.fn().mockRejectedValueOnce(new Error('Damaged')).mockResolvedValue(['entry'])
  const answer = effectScope().run(() => useEntriesAnswer(ask))
  await vi.advanceTimersByTimeAsync(2000)
  expect(answer?.value).toEqual(['entry'])
})
