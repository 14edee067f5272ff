/*
 * Holds the user's allowance as last received and computes the tokens left from it. Refreshes may
 * overlap or outlive a change of drive, so only the latest answer for the same drive is kept.
 */
import { computed, reactive, shallowRef } from 'vue'
import { isPlainObject, type Fields } from '../core/checks'
import { errorNotice } from '../core/notices'
import { createCounter, type Scope } from '../core/scope'
import { describeServiceError } from './errorTexts'

const STALE_AFTER_MS = 300_000

type ZuzoUsage = Fields

/**
 * Never below zero: a limit of 1000 with 700 used and 400 reserved gives 0, not -100. A missing
 * field makes the sum NaN, which also gives 0.
 */
function tokensLeftOf({ limit, usedTokens, reservedTokens }: ZuzoUsage): number {
  const left = Number(limit) - Number(usedTokens) - Number(reservedTokens)
  return Number.isFinite(left) ? Math.max(0, left) : 0
}

/** Today's AI allowance. `ask` gives nothing while there is no drive to ask about. */
export function useUsage(scope: Scope, ask: () => Promise<unknown> | undefined) {
  const usage = shallowRef<ZuzoUsage>()
  const requests = createCounter()
  let receivedAt = 0

  async function refreshUsage() {
    const request = ask()
    if (!request) return
    const isLatest = requests.next()
    const isSameDrive = scope.drive.capture()
    try {
      const reply = await request
      if (!isLatest() || !isSameDrive()) return
      usage.value = isPlainObject(reply) ? reply : undefined
      // Set only on success, so after a failure refreshWhenStale judges by the earlier answer.
      receivedAt = Date.now()
    } catch (error) {
      if (isLatest() && isSameDrive()) errorNotice(describeServiceError(error))
    }
  }

  async function refreshWhenStale() {
    if (Date.now() - receivedAt >= STALE_AFTER_MS) await refreshUsage()
  }

  function forget() {
    usage.value = undefined
    receivedAt = 0
  }

  // Undefined, not 0, while no allowance is known.
  const tokensLeft = computed(() => usage.value && tokensLeftOf(usage.value))

  return reactive({ tokensLeft, refreshUsage, refreshWhenStale, forget })
}
