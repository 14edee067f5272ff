/*
 * Checks with fake timers that reopening at 299 ms cancels the removal, and that setting `shown`
 * to false closes like `close`.
 */
import { expect, test, vi } from 'vitest'
import { useDialog } from './useDialog'

vi.useFakeTimers()

test('a dialog is gone 300 ms after closing, unless it is opened again before', () => {
  const onGone = vi.fn()
  const { shown, open, close } = useDialog(onGone)
  open()
  close()
  vi.advanceTimersByTime(299)
  open()
  vi.advanceTimersByTime(1000)
  expect(onGone).not.toHaveBeenCalled()

  shown.value = false
  vi.advanceTimersByTime(300)
  expect(onGone).toHaveBeenCalledOnce()
})
