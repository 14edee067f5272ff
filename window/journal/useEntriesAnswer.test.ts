import 'fake-indexeddb/auto'
import { db } from '@window/services/database'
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

test('only what is written to the journal’s own table has it asked again', async () => {
  vi.useRealTimers()
  setActivePinia(createPinia())
  const ask = vi.fn().mockResolvedValue([])
  await db.open()
  const scope = effectScope()
  scope.run(() => useEntriesAnswer(ask))
  await db.table('entriesV2').add({ linkedAccountId: 'sync-1' })
  expect(ask).toHaveBeenCalledTimes(1)
  await db.table('entriesV1').add({ linkedAccountId: '', jId: '1' })
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2))
  scope.stop()
})
