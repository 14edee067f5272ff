/*
 * Checks when `untilPrintable` stops waiting, with fake timers and plain objects as the page and
 * its pictures. Each test starts the wait, moves the clock on and only then awaits the result,
 * since time stands still otherwise.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { untilPrintable } from './printReadiness'

let focused = true

beforeEach(() => {
  vi.useFakeTimers()
  // Reads the variable at each call, so a test can give the focus back during the wait.
  vi.stubGlobal('document', { hasFocus: () => focused })
  focused = true
})

/** A preview page whose pictures arrive at these seconds. */
function pageWith(...arrivals: number[]): Document {
  const start = Date.now()
  const images = arrivals.map((seconds) => ({
    naturalWidth: 1,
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
  const waiting = untilPrintable(pageWith(...arrivals)).then(drawn)
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 500)
  expect(drawn).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(drawn).toHaveBeenCalled()
  await waiting
})

test('asks again for the pictures that the browser refused, but once only', async () => {
  let waiting = 0
  const answers: string[] = []
  /** Refused at first, and then drawn or refused once more. */
  const picture = (isSound: boolean) => ({
    complete: true,
    naturalWidth: 0,
    getAttribute: () => 'photo',
    setAttribute(_name: string, address: string) {
      expect(++waiting).toBeLessThan(1000)
      this.complete = false
      setTimeout(() => {
        waiting--
        answers.push(address)
        this.complete = true
        this.naturalWidth = isSound ? 1 : 0
      }, 1000)
    },
  })
  // At 200 pictures a round, 1500 take eight rounds of about a second, well within the 15 s below.
  // Only the first is refused again.
  const images = Array.from({ length: 1500 }, (_, index) => picture(index > 0))
  const page = { defaultView: {}, fonts: { status: 'loaded' }, images, querySelectorAll: () => [] }
  const waits = untilPrintable(page as unknown as Document)
  await vi.advanceTimersByTimeAsync(15_000)
  await waits
  expect(answers).toEqual(images.map(() => 'photo'))
  expect(images.filter(({ naturalWidth }) => !naturalWidth)).toHaveLength(1)
})

test('waits for whoever is using another program', async () => {
  focused = false
  const printable = vi.fn()
  const waiting = untilPrintable(pageWith()).then(printable)
  // Ten minutes, far beyond the limit for pictures, because the wait for the focus has none.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(printable).not.toHaveBeenCalled()
  focused = true
  await vi.advanceTimersByTimeAsync(1000)
  await waiting
})
