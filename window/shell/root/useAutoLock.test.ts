/*
 * Plays an absence through with fake timers and checks whether the window ends up locked. Time
 * away moves the timers and the clock together; time asleep moves the wall clock alone.
 */
import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useAutoLock } from './useAutoLock'

vi.useFakeTimers()

const chosen = { timeout: 1, passcode: 'digest', secondsAway: 0, secondsAsleep: 0, locks: false }

test.each([
  { ...chosen, secondsAway: 60, locks: true },
  { ...chosen, secondsAway: 59 },
  { ...chosen, secondsAway: 30, secondsAsleep: 30, locks: true },
  { ...chosen, secondsAsleep: 60, locks: true },
  { ...chosen, secondsAway: 60, passcode: null },
  { ...chosen, secondsAway: 9000, timeout: -1 },
])('%j', async ({ timeout, passcode, secondsAway, secondsAsleep, locks }) => {
  setActivePinia(createPinia())
  useMainStore().$patch({ timeout, passcode })
  const focused = ref(true)
  const locked = ref(false)
  const scope = effectScope()
  scope.run(() =>
    useAutoLock(
      () => focused.value || locked.value,
      () => (locked.value = true),
    ),
  )
  // Stops halfway between two checks. After 60 seconds away the latest check has seen only 59.5,
  // so the lock has to come from the return of the focus.
  await vi.advanceTimersByTimeAsync(5500)

  focused.value = secondsAway === 0
  await vi.advanceTimersByTimeAsync(secondsAway * 1000)
  vi.setSystemTime(Date.now() + secondsAsleep * 1000)
  // After a sleep, one more second lets a check run while the focus is as it was.
  await vi.advanceTimersByTimeAsync(secondsAsleep && 1000)
  focused.value = true
  await nextTick()
  await vi.advanceTimersByTimeAsync(600_000)
  expect(locked.value).toBe(locks)
  scope.stop()
})
