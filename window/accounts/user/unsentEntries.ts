import type { LinkedAccount } from '@shared/journal/records'
import { until } from '@vueuse/core'
import { AppEvent, bus } from '@window/services/bus'
import { db } from '@window/services/database'
import { findUnsent } from '../moving/rescueUnsent'
import { syncRunning } from '../syncRunning'

/** Long enough for some photos. Nobody who wants to leave can wait for a first upload of a journal. */
const SENDING_LIMIT_MS = 60_000

async function unsentIn({ linkedAccountId }: LinkedAccount): Promise<number> {
  const [unsent, trashV1, trashV2] = await Promise.all([
    findUnsent(linkedAccountId),
    db.trashesV1.where({ linkedAccountId }).toArray(),
    db.trashesV2.where({ linkedAccountId }).toArray(),
  ])
  const deleted = [
    ...trashV1.filter(({ jId }) => jId),
    ...trashV2.filter(({ type }) => type === 'entry'),
  ]
  return unsent.length + deleted.length
}

/**
 * The entries of all linked journals that their servers lack, have without a change or a photo, or still have
 * although they were deleted.
 */
export async function countUnsent(): Promise<number> {
  const journals = await db.linkedAccounts.toArray()
  const counts = await Promise.all(journals.map(unsentIn))
  return counts.reduce((sum, count) => sum + count, 0)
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
