/*
 * Syncs the linked journals in turn, each through its own JournalRun, with the flow chosen by the
 * prefix of its account id. What a flow throws is caught per journal, so the next one still gets
 * its turn.
 */
import type { SyncProgress } from '@window/services/sessionState'
import type { SyncEnvironment } from './environment'
import { syncGoogleDrive } from './googleDrive/syncGoogleDrive'
import { JournalRun } from './journalRun'
import { syncSecondGeneration } from './secondGeneration/syncSecondGeneration'
import { StatusCode } from './statusCodes'

const KINDS = ['drive', 'sync', 'self'] as const

async function syncJournal(run: JournalRun): Promise<void> {
  run.log('Started')
  run.showProgress(true)
  try {
    await (run.kind === 'drive' ? syncGoogleDrive(run) : syncSecondGeneration(run))
  } catch (error) {
    if (!run.signal.aborted) run.fail(StatusCode.UNKNOWN, error)
  }
  // A run that was cut short is no success, and leaves the last status standing.
  const wasCancelled = run.signal.aborted
  // A failure noted before the abort is still saved. An uncancelled run without one saves its
  // empty status too, replacing an older failure.
  if (run.status || !wasCancelled) {
    await run.saveState({ lastSyncStatus: run.status, lastSyncDate: new Date() })
  }
  run.log(wasCancelled ? 'Cancelled' : `Finished ${run.status || 'without errors'}`)
  run.showProgress(false)
}

/** One run over all linked journals that are not paused, one after another. */
export async function syncAllAccounts(environment: SyncEnvironment): Promise<void> {
  const { linkedAccounts } = environment.db
  const progress: SyncProgress = {}
  for (const id of await linkedAccounts.toCollection().primaryKeys()) {
    // Read again at its turn, so a journal paused or unlinked during an earlier one's run is
    // skipped.
    const account = await linkedAccounts.get(id)
    const kind = KINDS.find((prefix) => account?.linkedAccountId.startsWith(`${prefix}-`))
    if (!account || !kind || account.pauseSync || environment.signal.aborted) continue
    const run = new JournalRun(environment, account, kind, (counts) => {
      progress[account.linkedAccountId] = counts
      // Sends a fresh copy that keeps the counts of journals already done.
      environment.progress({ ...progress })
    })
    await syncJournal(run)
  }
}
