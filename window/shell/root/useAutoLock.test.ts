import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { useAutoLock } from './useAutoLock'

vi.useFakeTimers()

test.each([
  { timeout: 1, passcode: 'digest', secondsAway: 60, locks: 1 },
  { timeout: 1, passcode: 'digest', secondsAway: 59, locks: 0 },
  { timeout: 1, passcode: null, secondsAway: 60, locks: 0 },
  { timeout: -1, passcode: 'digest', secondsAway: 9000, locks: 0 },
])('%j', async ({ timeout, passcode, secondsAway, locks }) => {
  setActivePinia(createPinia())
  useMainStore().$patch({ timeout, passcode })
  const focused = ref(true)
  const lock = vi.fn()
  useAutoLock(focused, lock)

  focused.value = false
  await vi.advanceTimersByTimeAsync(secondsAway * 1000)
  focused.value = true
  await vi.advanceTimersByTimeAsync(600_000)
  expect(lock).toHaveBeenCalledTimes(locks)
})
