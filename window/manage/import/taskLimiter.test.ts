/*
 * Drives the limiter with tasks that record their start, and checks their order, the counts and
 * what clearing leaves behind. Each test waits for `done()` before it looks at the outcome, since
 * the tasks settle asynchronously.
 */
import { expect, test } from 'vitest'
import { createTaskLimiter } from './taskLimiter'

test('runs tasks one after another, and goes on after one that fails', async () => {
  const limiter = createTaskLimiter(1)
  const log: string[] = []
  const task = (name: string) => async () => {
    log.push(`${name} begins`)
    await Promise.resolve()
    log.push(`${name} ends`)
    if (name === 'a') throw new Error(name)
    return name
  }
  const results = Promise.allSettled([limiter.add(task('a')), limiter.add(task('b'))])
  // The first task starts inside `add`, so one is running, and the size counts it together with
  // the queued one.
  expect([limiter.active(), limiter.size()]).toEqual([1, 2])
  expect(limiter.done()).toBe(limiter.done())

  await limiter.done()
  expect(log).toEqual(['a begins', 'a ends', 'b begins', 'b ends'])
  expect(await results).toMatchObject([{ reason: new Error('a') }, { value: 'b' }])
})

test('clearing drops only what has not started', async () => {
  const limiter = createTaskLimiter(2)
  const started: number[] = []
  for (const number of [1, 2, 3]) void limiter.add(async () => started.push(number))
  // With a limit of 2, tasks 1 and 2 have started by now and only 3 is still queued.
  limiter.clear()
  await limiter.done()
  expect([started, limiter.size()]).toEqual([[1, 2], 0])
})
