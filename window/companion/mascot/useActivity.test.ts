/*
 * Drives useActivity with fake timers and a fake session, to check how long activities stay and
 * what text follows them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { inPage, openFakeSession } from '../conversation/testing/fakeDatabase'
import { useActivity } from './useActivity'

test('each activity shows for a second, in order, and the last while it lasts', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { live, write } = openFakeSession()
  const activity = inPage(() => useActivity(live, () => 'Tovin'))
  function textAfter(milliseconds: number) {
    vi.advanceTimersByTime(milliseconds)
    return activity.activityText
  }

  // The third write matches the activity still on show, so it is not queued again.
  for (const text of ['Searching', 'Sorting', 'Searching']) {
    write('metadata', { status: 'thinking', activity: { text } })
  }
  write('metadata', { status: 'thinking', activity: { text: 'Counting' } })
  // The waits add up: Searching at 999 ms, Sorting at 1000, Counting at 2000, and still Counting
  // at 11000 because nothing replaced it.
  expect([999, 1, 1000, 9000].map(textAfter)).toEqual([
    'Searching',
    'Sorting',
    'Counting',
    'Counting',
  ])

  write('metadata', { status: 'typing' })
  expect(activity.activityText).toBe('Tovin is writing…')
  write('metadata', { status: 'idle' })
  expect(activity.activityText).toBe('')
})
