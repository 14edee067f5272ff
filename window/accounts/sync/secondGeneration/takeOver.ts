/*
 * Settles tags first, then content: tag ids and names are matched to the server's, the row is read
 * anew, and it is either overwritten or merged. In a merge, the server's entry is stored first and
 * the merged content is written over it.
 */
import { SyncState } from '@shared/journal/enums'
import type { EntryV2 } from '@shared/journal/records'
import { mergeWithServer, mergeWithSetBack, tagsAsSent } from '@shared/journal/standing'
import { deleteUnusedTags, tagIdsV2, tagTitlesV2 } from '@shared/journal/tags'
import { copyEntryV2 } from '@shared/journal/v2/entries'
import { serverContentOf, upsertEntryV2FromSync } from '@shared/journal/v2/serverEntries'
import type { RemoteEntry } from '../../clients/wire'
import type { JournalRun } from '../journalRun'
import { findRenamedTag, findSetBack, matchTag } from './localState'

/** Brings a row up to the server's entry. What was changed here meanwhile stays, to be sent. */
export async function takeOver(run: JournalRun, row: EntryV2 | undefined, remote: RemoteEntry) {
  const { db, linkedAccountId } = run
  const sentTags = row && tagsAsSent(row, remote.uploadIds)
  // Must precede matchTag, which finds a renamed tag only by its id. If a and b were sent and the
  // server lists a and c, b's row gets c's id here and its new title below.
  if (sentTags) await findRenamedTag(run, sentTags, remote.tags ?? [])
  for (const tag of remote.tags ?? []) if (tag.id) await matchTag(run, tag)
  // A tag that has got another name has it also in what the row is based on.
  const local = row && (await db.entriesV2.get(row.id))
  const setBack = await findSetBack(run, local, remote)
  // With no row, nothing unsent or no text from the server, there is nothing to merge.
  if (!local || !(setBack || local.synced === SyncState.NOT_SYNCED) || remote.text == null) {
    return void (await upsertEntryV2FromSync(db, linkedAccountId, local, remote))
  }
  const theirs = serverContentOf(remote)
  const localTags = await tagTitlesV2(db, local)
  const merged = setBack
    ? mergeWithSetBack(local, localTags, theirs)
    : { ...mergeWithServer(local, localTags, theirs, remote.uploadIds), seen: [theirs] }
  // The copy is made before the row takes the server's content.
  if (merged.isConflict) await copyEntryV2(db, local)
  await upsertEntryV2FromSync(db, linkedAccountId, local, remote)
  const { fields, tags, dateModified } = merged.content
  await db.entriesV2.update(local.id, {
    ...(merged.isChanged && { ...fields, tagWordIds: await tagIdsV2(db, linkedAccountId, tags) }),
    dateModified: String(dateModified),
    synced: SyncState.NOT_SYNCED,
    seen: merged.seen,
  })
  // These are the tag ids from before the upsert, so tags that the merge dropped can go.
  await deleteUnusedTags(db, 'V2', local.tagWordIds)
}
