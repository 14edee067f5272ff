/*
 * Runs the queue on fake timers, so each step continues from the time the previous one reached.
 */
import { expect, test, vi } from 'vitest'
import { useToastQueue } from './useToastQueue'

vi.useFakeTimers()

test('each message stays long enough to be read, and the last one while it fades', () => {
  const { open, text, visible } = useToastQueue()
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return [text.value, visible.value]
  }
  open({ message: 'one' })
  // The key takes precedence over the message, hence "Close" below.
  open({ message: 'ignored', messageKey: 'button.close' })
  expect(after(2999)).toEqual(['one', true])
  expect(after(1)).toEqual(['Close', true])
  expect(after(3000)).toEqual(['Close', false])
  open({ message: 'three' })
  open({ message: 'three' })
  expect(after(3000)).toEqual(['three', false])
  // 200 letters at 50 ms each give 10,000 ms, above the 3,000 minimum.
  open({ message: 'long '.repeat(40) })
  expect(after(9999)[1]).toBe(true)
  expect(after(1)[1]).toBe(false)
})
