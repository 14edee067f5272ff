import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { completeRestoredServer } from './afterRestore'
import { connect } from './connect'
import type { Connection } from './connection'
import { pullDeletions, sendDeletions, withLateDeletions } from './deletions'
import { pullEntries, pullFiles, pullTags } from './pull'
import { markSynced, uploadEntries } from './uploadEntries'
import { sendAgain, unlinkedFiles, uploadMedia } from './uploadMedia'

/** The sync service takes a moment to notice an object in cloud storage. */
const FILE_PROCESSING_MS = 2000

/** A file's change is passed over unless its entry is here, so the entries must come first. */
async function pullChanges(connection: Connection): Promise<void> {
  const { run } = connection
  await pullEntries(connection)
  await pullFiles(connection)
  if ((await unlinkedFiles(run)).some((file) => file.uploaded)) {
    await run.environment.wait(FILE_PROCESSING_MS)
    await pullFiles(connection)
  }
  await run.saveState({ firstTimeSynced: true })
}

/** The flow of sync drives and self-hosted drives alike. */
export async function syncSecondGeneration(run: JournalRun): Promise<void> {
  const connection = await run.step(StatusCode.CONNECT, () => connect(run))
  if (!connection) return
  await run.step(StatusCode.PULL_DELETIONS, () => pullDeletions(connection))
  await sendDeletions(connection)
  await run.step(StatusCode.INVALIDATE, () => connection.client.invalidate())
  // Uploads name their tags, and an old name would bring back what was renamed or deleted.
  const hasTags = await run.step(StatusCode.PULL_CHANGES, () => pullTags(connection))
  await uploadEntries(connection)
  await markSynced(run)
  const unnamed = (await unlinkedFiles(run)).filter((file) => file.uploaded)
  await uploadMedia(connection)
  if (!hasTags) return
  await withLateDeletions(connection, () =>
    run.step(StatusCode.PULL_CHANGES, async () => {
      await pullChanges(connection)
      await sendAgain(run, unnamed)
    }),
  )
  await run.step(StatusCode.PULL_CHANGES, () => completeRestoredServer(connection))
  await markSynced(run)
}
