/*
 * Checks which images pass as a profile photo, and how long the wait for a new address lasts.
 */
import 'fake-indexeddb/auto'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { accountService } from '../../accountService'
import { avatarProblem, replaceAvatar } from './avatar'

test.each([
  ['image/jpeg', 10_485_759, /^$/],
  ['image/jpeg', 10_485_760, /size limit/],
  ['image/png', 0, /size limit/],
  ['image/gif', 1, /JPG, PNG/],
])('%s of %d bytes', (type, size, problem) => {
  expect(avatarProblem({ type, size })).toMatch(problem)
})

test('gives up on a photo whose address never changes', async () => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
  vi.spyOn(accountService, 'uploadAvatar').mockResolvedValue(true)
  const reload = vi.spyOn(accountService, 'reloadCurrentUser').mockResolvedValue()
  // Attached before the clock moves, or the rejection would come while nothing handles it.
  const failure = expect(replaceAvatar(new Blob())).rejects.toThrow('timed out')
  // Twenty attempts, each after 1500 ms, end at exactly 30,000 ms.
  await vi.advanceTimersByTimeAsync(30_000)
  await failure
  expect(reload).toHaveBeenCalledTimes(20)
})
