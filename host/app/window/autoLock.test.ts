/*
 * Checks when the host tells the page to lock, with a timeout of one minute. Each row gives the
 * seconds spent away and asleep, and the clocks are faked so that the limit can be met exactly: 59
 * seconds do not lock, 60 do.
 */
import os from 'node:os'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestHost } from '../testing/testHost'

const chosen = { timeout: 1, passcode: 'digest', secondsAway: 0, secondsAsleep: 0, locks: false }

test.each([
  { ...chosen, secondsAway: 60, locks: true },
  { ...chosen, secondsAway: 59 },
  { ...chosen, secondsAway: 30, secondsAsleep: 30, locks: true },
  { ...chosen, secondsAsleep: 60, locks: true },
  { ...chosen, secondsAway: 60, passcode: null },
  { ...chosen, secondsAway: 9000, timeout: -1 },
])('%j', async ({ timeout, passcode, secondsAway, secondsAsleep, locks }) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  let slept = 0
  // Uptime goes on during sleep while timers stand still, so the sleep is added here alone.
  const uptime = vi.spyOn(os, 'uptime').mockImplementation(() => performance.now() / 1000 + slept)
  onTestFinished(() => uptime.mockRestore())
  const { platform, window, bridge, save } = await startTestHost()
  await Promise.all([save('passcode', passcode), save('timeout', timeout)])
  const lockings = () => window.posted.filter(([channel]) => channel === 'main->renderer:lock')
  const setFocused = (focused: boolean) => platform.events.emit('focusChanged', focused)
  setFocused(true)
  // Ten minutes in focus must not lock, though the timeout is one.
  vi.advanceTimersByTime(600_500)

  if (secondsAway) setFocused(false)
  vi.advanceTimersByTime(secondsAway * 1000)
  slept = secondsAsleep
  // The date may be set at any time, and says nothing about the user.
  vi.setSystemTime(Date.now() + 9_000_000)
  // Whoever wakes the computer may close a print preview before the next check.
  setFocused(true)
  expect(lockings()).toHaveLength(locks ? 1 : 0)
  expect(window.surfacesClosed).toBe(locks)

  bridge.send('locked', true)
  setFocused(false)
  // A locked page is not told again, and its time away does not count after unlocking: the 59
  // seconds that follow stay below the minute.
  vi.advanceTimersByTime(9_000_000)
  bridge.send('locked', false)
  vi.advanceTimersByTime(59_000)
  expect(lockings()).toHaveLength(locks ? 1 : 0)
})
