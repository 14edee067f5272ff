/*
 * Checks when the job list is read again and which reply wins, with fake timers instead of real
 * waiting. `watchJobs` runs `useJobs` in an effect scope of its own, which a test can stop as a
 * closing dialog would.
 */
import type { SyncDriveJob } from '@window/accounts/clients/jobs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { printJobs, type JobKind } from './jobKinds'
import { useJobs } from './useJobs'

const listOf = (...statuses: string[]) =>
  statuses.map((status): SyncDriveJob => ({ id: status, status, createdAt: '' }))

function watchJobs() {
  const list = vi.fn<JobKind['list']>().mockResolvedValue(listOf('pending'))
  const scope = effectScope()
  return { list, scope, ...scope.run(() => useJobs({ ...printJobs, list }, () => 'drive'))! }
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test.each(['the job ends', 'the dialog goes'])(
  'the list is read every 25 s until %s',
  async (end) => {
    const { list, load, scope } = watchJobs()
    await load()
    await vi.advanceTimersByTimeAsync(50_000)
    // One read comes from `load`, the others at 25 s and 50 s.
    expect(list).toHaveBeenCalledTimes(3)

    if (end === 'the job ends') list.mockResolvedValue(listOf('done'))
    // The fourth read happens in both cases, and either brings the finished job, which pauses the
    // rereading, or precedes the end of the scope.
    await vi.advanceTimersByTimeAsync(25_000)
    if (end === 'the dialog goes') scope.stop()
    await vi.advanceTimersByTimeAsync(100_000)
    expect(list).toHaveBeenCalledTimes(4)
  },
)

test('a list that was overtaken is dropped', async () => {
  const { list, load, jobs } = watchJobs()
  // The first read answers after 100 ms and the second at once, so the older list arrives last and
  // must not replace the empty one.
  list.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 100, listOf('done'))))
  list.mockResolvedValueOnce(listOf())
  await Promise.all([load(), load(), vi.advanceTimersByTimeAsync(100)])
  expect(jobs.value).toEqual([])
})
