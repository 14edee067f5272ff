import { followChanges } from './changeList'
import type { Connection } from './connection'
import { pullDeletions } from './deletions'
import { sendLostEntry } from './localState'
import { readEntry, requireOwnAlias, takeEntry } from './pull'
import { uploadEntries } from './uploadEntries'

/**
 * Sends what a server lacks since it was restored from a backup. It lists no change where it has an
 * older state again, and no deletion of what it has lost, so all that is here is compared with it.
 */
export async function completeRestoredServer(connection: Connection): Promise<void> {
  const { run } = connection
  const { db, linkedAccountId } = run
  if (!(await run.savedState()).wasSetBack) return
  const listed = new Set<string>()
  await followChanges(connection, 'entryChanges', {
    fromStart: true,
    prepare(entry) {
      listed.add(entry.id)
      return readEntry(connection, entry)
    },
    check: (entry) => requireOwnAlias(run, entry),
    async apply(entry, afterCommit) {
      const isHere = await db.entriesV2.get({ linkedAccountId, externalId: entry.id })
      // Any other was deleted since the backup.
      if (isHere) await takeEntry(run, entry, afterCommit)
    },
  })
  await pullDeletions(connection)
  if (run.status) return
  await run.transaction(async () => {
    const lost = await db.entriesV2
      .where({ linkedAccountId })
      .and(({ externalId, text }) => !!externalId && text !== null && !listed.has(externalId))
      .toArray()
    for (const entry of lost) await sendLostEntry(run, entry)
  })
  await uploadEntries(connection)
  await run.saveState({ wasSetBack: false })
}
