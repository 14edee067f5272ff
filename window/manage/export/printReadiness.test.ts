import { beforeEach, expect, test, vi } from 'vitest'
import { untilDrawn } from './printReadiness'

beforeEach(() => void vi.useFakeTimers())

/** A preview page whose pictures arrive at these seconds. */
function pageWith(...arrivals: number[]): Document {
  const start = Date.now()
  const images = arrivals.map((seconds) => ({
    get complete() {
      return Date.now() >= start + seconds * 1000
    },
  }))
  const page = { defaultView: {}, fonts: { status: 'loaded' }, images, querySelectorAll: () => [] }
  return page as unknown as Document
}

test.each([
  ['for a year of photos, however long it takes', [15, 30, 45, 60, 75], 75],
  ['not for ever for a picture that never comes', [15, Infinity], 35],
])('waits %s', async (_, arrivals, seconds) => {
  const drawn = vi.fn()
  const waiting = untilDrawn(pageWith(...arrivals)).then(drawn)
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 500)
  expect(drawn).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(drawn).toHaveBeenCalled()
  await waiting
})
