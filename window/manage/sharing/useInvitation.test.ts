/*
 * Feeds `useInvitation` mocked invitations with short lives, and moves a fake clock to see which
 * code is shown at each moment.
 */
import { inviteToSyncDrive } from '@window/accounts/clients/syncDrives'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useInvitation } from './useInvitation'

vi.mock('@window/accounts/clients/syncDrives')

test('a code is shown until its own expiry', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { code, invite } = useInvitation(() => 'drive')
  async function receive(inviteCode: string, life: number) {
    vi.mocked(inviteToSyncDrive).mockResolvedValue({ inviteCode, expiry: Date.now() + life })
    await invite()
  }
  const codeAfter = (time: number) => vi.advanceTimersByTimeAsync(time).then(() => code.value)

  await receive('first', 1000)
  await receive('second', 5000)
  // This is well past the 1000 ms of the first code, whose timer was cleared when the second
  // arrived and so cannot blank it.
  expect(await codeAfter(4999)).toBe('second')
  expect(await codeAfter(1)).toBe('')
  // An expiry that has already passed leaves no time, so the code is not shown even at first.
  await receive('stale', -1)
  expect(await codeAfter(0)).toBe('')
})
