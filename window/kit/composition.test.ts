/*
 * Drives the composition tracker with hand-made key and input events and checks when `composed()`
 * resolves.
 */
import { expect, test, vi } from 'vitest'
import { composed, composition } from './composition'

vi.useFakeTimers()

/**
 * Time stamps of the strokes, advanced by `press` alone; the fake timers move separately.
 */
let now = 1000
const input = (inputType: string) => composition.input({ inputType } as InputEvent)

function press(after: number, inputType = 'insertText'): void {
  now += after
  composition.keydown({ timeStamp: now } as KeyboardEvent)
  input(inputType)
}

/**
 * Starts one wait and returns a probe for whether it has ended; advancing by 0 first lets a wait
 * that needs no delay finish.
 */
async function moving(): Promise<() => boolean> {
  let moved = false
  void composed().then(() => (moved = true))
  await vi.advanceTimersByTimeAsync(0)
  return () => moved
}

test('the focus moves only between two strokes', async () => {
  expect((await moving())()).toBe(true)

  press(500)
  const afterLetter = await moving()
  expect(afterLetter()).toBe(false)
  press(20)
  press(150, 'insertCompositionText')
  await vi.advanceTimersByTimeAsync(1000)
  expect(afterLetter()).toBe(false)
  press(150, 'insertCompositionText')
  composition.compositionend()
  await vi.advanceTimersByTimeAsync(0)
  expect(afterLetter()).toBe(false)
  press(150)
  await vi.advanceTimersByTimeAsync(0)
  expect(afterLetter()).toBe(true)

  // With no further stroke the wait is expected to hold at 299 ms and end at 300.
  press(20)
  const afterRest = await moving()
  await vi.advanceTimersByTimeAsync(299)
  expect(afterRest()).toBe(false)
  await vi.advanceTimersByTimeAsync(1)
  expect(afterRest()).toBe(true)
})
