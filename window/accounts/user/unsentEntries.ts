import { until } from '@vueuse/core'
import { AppEvent, bus } from '@window/services/bus'
import { db } from '@window/services/database'
import { findUnsent } from '../moving/rescueUnsent'
import { syncRunning } from '../syncRunning'

/** Long enough for some photos. Nobody who wants to leave can wait for a first upload of a journal. */
const SENDING_LIMIT_MS = 60_000

/** The entries of all linked journals that their servers lack, or have without a change or a photo. */
export async function countUnsent(): Promise<number> {
  const journals = await db.linkedAccounts.toArray()
  const unsent = await Promise.all(
    journals.map(({ linkedAccountId }) => findUnsent(linkedAccountId)),
  )
  return unsent.flat().length
}

/** Sends them, as far as that is possible, and counts those that are left. */
export async function sendUnsent(): Promise<number> {
  if ((await countUnsent()) === 0) return 0
  // A run under way may have passed over the latest.
  await until(syncRunning).toBe(false, { timeout: SENDING_LIMIT_MS })
  bus.emit(AppEvent.REQUEST_SYNC)
  await until(syncRunning).toBe(false, { timeout: SENDING_LIMIT_MS })
  return countUnsent()
}
