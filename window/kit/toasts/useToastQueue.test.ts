import { expect, test, vi } from 'vitest'
import { useToastQueue } from './useToastQueue'

vi.useFakeTimers()

test('each message gets its three seconds, and the last one stays while it fades', () => {
  const { open, text, visible } = useToastQueue()
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return [text.value, visible.value]
  }
  open({ message: 'one' })
  open({ message: 'ignored', messageKey: 'button.close' })
  expect(after(2999)).toEqual(['one', true])
  expect(after(1)).toEqual(['Close', true])
  expect(after(3000)).toEqual(['Close', false])
  open({ message: 'three' })
  expect(after(2999)).toEqual(['three', true])
})
