/*
 * Checks when useEntriesAnswer asks its question again: after a failure, after a write to the
 * journal's table, and during a long run of writes. Each test counts the calls of a mocked
 * question or looks at the answer it leaves.
 */
import 'fake-indexeddb/auto'
import { promiseTimeout } from '@vueuse/core'
import { db } from '@window/services/database'
import { Dexie, RangeSet } from 'dexie'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useEntriesAnswer } from './useEntriesAnswer'

test('a question that failed is asked again, since a damaged database may be mended by then', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Fails once and then succeeds, so the expected value can only come from a second call.
  const ask = vi.fn().mockRejectedValueOnce(new Error('Damaged')).mockResolvedValue(['entry'])
  const answer = effectScope().run(() => useEntriesAnswer(ask))
  await vi.advanceTimersByTimeAsync(2000)
  expect(answer?.value).toEqual(['entry'])
})

test('only what is written to the journal’s own table has it asked again', async () => {
  // The test before left fake timers on, and waitFor below needs time to pass.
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

test('a sync that writes all the time is left most of it, and its last write is followed', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  let written = 0
  const ask = vi.fn(async () => {
    // Noted before the wait, so an answer tells what had been written when its question began.
    const seen = written
    await promiseTimeout(50)
    return seen
  })
  const scope = effectScope()
  const answer = scope.run(() => useEntriesAnswer(ask))
  await vi.advanceTimersByTimeAsync(1000)
  for (written = 1; written < 100; written++) {
    // Stands for a change to everything, whatever the table.
    Dexie.on.storagemutated.fire({ all: new RangeSet(-Infinity, [[]]) })
    await vi.advanceTimersByTimeAsync(10)
    // The first change is followed at once.
    if (written === 7) expect(answer?.value).toBeGreaterThan(0)
  }
  // The writes last about 990 ms. Questions of 50 ms asked back to back would number nearly
  // twenty, so fewer than seven shows pauses between them.
  expect(ask.mock.calls.length).toBeLessThan(7)
  await vi.advanceTimersByTimeAsync(1000)
  // The loop ends with 100, so this answer comes from a question begun after it.
  expect(answer?.value).toBe(written)
  scope.stop()
})
