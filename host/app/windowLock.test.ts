/*
 * Checks that `ask` outlasts a lock and leaves no listeners behind on the lock's own signal.
 */
import { expect, test, vi } from 'vitest'
import { WindowLock } from './windowLock'

test('a dialog that the lock closes is shown again after it, whatever was chosen meanwhile', async () => {
  const lock = new WindowLock()
  const dialogs: { closing: AbortSignal; choose(path: string): void }[] = []
  const asked = lock.ask<string>(
    (closing) => new Promise((choose) => dialogs.push({ closing, choose })),
  )
  await expect.poll(() => dialogs.length).toBe(1)
  lock.set(true)
  lock.set(true)
  expect(dialogs[0]?.closing.aborted).toBe(true)
  // This answer comes after the abort, so `ask` discards it and waits for the unlock to show the
  // dialog again.
  dialogs[0]?.choose('/seen-while-locked')

  lock.set(false)
  await expect.poll(() => dialogs.length).toBe(2)
  dialogs[1]?.choose('/chosen')
  expect(await asked).toBe('/chosen')
})

test('takes the answers of many dialogs between two locks', async () => {
  const warn = vi.spyOn(process, 'emitWarning')
  const lock = new WindowLock()
  // Twelve exceeds the ten listeners at which Node usually draws the line.
  for (let asked = 0; asked < 12; asked++) await lock.ask(() => Promise.resolve('/chosen'))
  expect(warn).not.toHaveBeenCalled()
})
