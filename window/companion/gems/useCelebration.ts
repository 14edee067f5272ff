/*
 * Fetches pending rewards and plays them one after another as bursts with a sound, while the shown
 * gem count climbs to the new balance. The first fetch waits until the greeting has settled and
 * runs once per user; a claimed daily reward forces another after its own sound. What is captured
 * from the drive scope is asked again after the waits, so a run for an earlier user stops.
 */
import { reactive, shallowRef, watch } from 'vue'
import { wholeNumber } from '../core/checks'
import type { IsCurrent, Scope } from '../core/scope'
import { usePause } from '../core/usePause'
import { useSound } from '../core/useSound'
import { burstAmounts, sumOf } from './gemRecords'
import { callGems } from './gemsClient'
import { useGemCount } from './useGemCount'
import type { Wallet } from './useWallet'

const BURST_MS = { full: 1450, reduced: 450 }
const BETWEEN_BURSTS_MS = 100
const DAILY_SOUND_LIMIT_MS = 2500

interface GemBurst {
  key: number
  amount: number
}

interface Dependencies {
  scope: Scope
  drive: { uid: string }
  wallet: Wallet
  motion: { reduced: boolean }
  /** Gems do not fly while the mascot says hello. */
  greeting: { settled: boolean }
}

/** Shows the rewards that were granted since the user last saw one, as flying gems. */
export function useCelebration({ scope, drive, wallet, motion, greeting }: Dependencies) {
  const burst = shallowRef<GemBurst>()
  const count = useGemCount(motion)
  const pause = usePause()
  const burstSound = useSound('/companion/sounds/reward-celebration.ogg')
  const dailySound = useSound('/companion/sounds/daily-reward-celebration.ogg')
  // The user for whom rewards were last asked. It is set before the request, so a failed request
  // is not repeated until a forced fetch or another user.
  let fetchedFor = ''
  let lastKey = 0

  async function playGemBursts(amounts: number[], total: number | undefined, isCurrent: IsCurrent) {
    // The total is taken to include the pending gems already, so the count starts below it: a
    // total of 100 with bursts of 5 and 10 shows 85, then 90, then 100. Without a total the bursts
    // fly and no count is shown.
    let balance = total === undefined ? undefined : total - sumOf(amounts)
    if (balance !== undefined) count.show(balance)
    for (const amount of amounts) {
      const key = ++lastKey
      burst.value = { key, amount }
      void burstSound.play()
      await pause(motion.reduced ? BURST_MS.reduced : BURST_MS.full)
      // Another run may have put up its own burst during the pause, and only the latest key may
      // clear it. Clearing comes before the check below, so that an ended run leaves no burst
      // behind.
      if (key === lastKey) burst.value = undefined
      if (!isCurrent()) return
      if (balance !== undefined) count.countGemBalanceTo((balance += amount))
      await pause(BETWEEN_BURSTS_MS)
    }
  }

  async function fetchPendingRewards(forced = false): Promise<void> {
    if (!greeting.settled || !drive.uid || (!forced && fetchedFor === drive.uid)) return
    fetchedFor = drive.uid
    const isCurrent = scope.drive.capture()
    const reply = await callGems('rewards/pending').catch(() => undefined)
    if (!reply || !isCurrent()) return
    wallet.takeBalance(reply)
    const amounts = burstAmounts(reply.rewards)
    if (amounts.length > 0) await playGemBursts(amounts, wholeNumber(reply.tokenBalance), isCurrent)
  }

  async function celebrateDailyReward(): Promise<void> {
    const isCurrent = scope.drive.capture()
    // The limit goes on without a sound that takes too long or never reports its end.
    await Promise.race([dailySound.playToEnd(), pause(DAILY_SOUND_LIMIT_MS)])
    if (isCurrent()) await fetchPendingRewards(true)
  }

  watch(
    () => greeting.settled,
    () => fetchPendingRewards(),
  )

  return reactive({ burst, count, fetchPendingRewards, celebrateDailyReward })
}

export type Celebration = ReturnType<typeof useCelebration>
