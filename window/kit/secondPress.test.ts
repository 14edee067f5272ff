/*
 * Drives the key guard with a mocked clock and bare event targets. The three targets share the
 * guard's module state, so each expectation builds on the presses before it. A dropped press shows
 * as false, because dispatchEvent returns false once the default is prevented.
 */
import { expect, test, vi } from 'vitest'
import { SEEN_AFTER_MS, useSecondPress } from './secondPress'

const element = (isPressed: boolean) =>
  Object.assign(new EventTarget(), { matches: () => isPressed })

test('Enter acts elsewhere two seconds after the focus has moved or where it does no harm, and goes on only in a text', () => {
  const now = vi.spyOn(performance, 'now')
  const [button, other, text] = [element(true), element(true), element(false)]
  useSecondPress(button, () => 0)
  useSecondPress(other, () => 0)
  useSecondPress(text, () => SEEN_AFTER_MS)
  const acts = (target: EventTarget, seconds: number, repeat = false) => {
    now.mockReturnValue(seconds * 1000)
    const press = new Event('keydown', { cancelable: true })
    return target.dispatchEvent(Object.assign(press, { key: 'Enter', repeat }))
  }

  expect(acts(button, 10)).toBe(true)
  // Dropped presses do not restart the wait: 12.1 is measured from the press at 10.
  expect([10.2, 11, 11.9, 12.1].map((at) => acts(text, at))).toEqual([false, false, false, true])

  expect(acts(button, 14)).toBe(true)
  // The focus move resets the start to 17, so 18 is dropped although the button was pressed at 14.
  now.mockReturnValue(17_000)
  text.dispatchEvent(new Event('focusin'))
  expect([18, 20].map((at) => acts(text, at))).toEqual([false, true])

  expect(acts(button, 20)).toBe(true)
  // Repeats ignore the elapsed time, so even 2.5 seconds is not enough.
  expect([20.5, 21.5, 22.5].map((at) => acts(text, at, true))).toEqual([false, false, false])
  expect([acts(other, 23, true), acts(button, 23, true), acts(other, 23)]).toEqual([
    false,
    false,
    true,
  ])

  expect([acts(text, 26), acts(text, 26.5, true)]).toEqual([true, true])
})
