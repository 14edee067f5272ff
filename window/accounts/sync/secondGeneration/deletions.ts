import { SyncState } from '@shared/journal/enums'
import { deleteUnusedTags } from '@shared/journal/tags'
import { mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import type { RemoteDeletion } from '../../clients/wire'
import type { AfterCommit, JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { followChanges } from './changeList'
import type { Connection } from './connection'
import { detachFromServer, dropFiles, hasUnsentEdit } from './localState'

type Remover = (
  run: JournalRun,
  deletion: RemoteDeletion,
  afterCommit: AfterCommit,
) => Promise<void>

const removeEntry: Remover = async (run, { id: externalId }, afterCommit) => {
  const { db, linkedAccountId } = run
  const entry = await db.entriesV2.get({ linkedAccountId, externalId })
  if (!entry) return
  const files = await mediaFilesOfEntryV2(db, linkedAccountId, entry.id)
  const hasOnlyCopy = entry.text !== null && files.some((file) => !file.externalId)
  if (entry.synced === SyncState.NOT_SYNCED || hasOnlyCopy) {
    await db.entriesV2.update(entry.id, { synced: SyncState.NOT_SYNCED })
    return detachFromServer(run, entry.id, afterCommit)
  }
  await dropFiles(run, files, afterCommit)
  await db.entriesV2.delete(entry.id)
  await deleteUnusedTags(db, 'V2', entry.tagWordIds)
}

const removeFile: Remover = async (run, { id, entryRef, alias }, afterCommit) => {
  const { db, linkedAccountId } = run
  const entry = entryRef && (await db.entriesV2.get({ linkedAccountId, externalId: entryRef }))
  const files = entry
    ? await mediaFilesOfEntryV2(db, linkedAccountId, entry.id)
    : await db.mediaFilesV2.where({ linkedAccountId, externalId: id }).toArray()
  // A file can be deleted elsewhere before this computer has learnt the id of its upload.
  const deleted = files.filter((file) =>
    file.externalId ? file.externalId === id : file.alias === alias,
  )
  await dropFiles(run, deleted, afterCommit)
}

const removeTag: Remover = async ({ db, linkedAccountId }, { id: externalId }) => {
  const tag = await db.tagWordsV2.get({ linkedAccountId, externalId })
  if (!tag) return
  await db.entriesV2
    .where('tagWordIds')
    .equals(tag.id)
    .and((entry) => !hasUnsentEdit(entry))
    .modify((entry) => void (entry.tagWordIds = entry.tagWordIds.filter((id) => id !== tag.id)))
  await db.tagWordsV2.update(tag.id, { externalId: '' })
  await deleteUnusedTags(db, 'V2', [tag.id])
}

const REMOVERS: Record<string, Remover> = { entry: removeEntry, file: removeFile, tag: removeTag }

export function pullDeletions(connection: Connection): Promise<void> {
  return followChanges(connection, 'deletionChanges', {
    async apply(deletion, afterCommit) {
      // Looking up an empty id would find some row that is not uploaded yet.
      if (deletion.id) await REMOVERS[deletion.type]?.(connection.run, deletion, afterCommit)
    },
  })
}

export async function sendDeletions({ run, client }: Connection): Promise<void> {
  const { db, linkedAccountId } = run
  const rows = await db.trashesV2
    .where({ linkedAccountId })
    .and((row) => row.externalId !== '')
    .toArray()
  await run.each(StatusCode.SEND_DELETIONS, rows, 2, async ({ id, type, externalId }) => {
    await (type === 'entry' ? client.deleteEntry(externalId) : client.deleteFile(externalId))
    await db.trashesV2.delete(id)
  })
}

/**
 * Lets `pull` find the ids of what was deleted here before its upload was answered, and sends those
 * deletions. An entry that a whole pull did not bring never arrived. A file may yet be processed.
 */
export async function withLateDeletions(connection: Connection, pull: () => Promise<void>) {
  const { run } = connection
  const { db, linkedAccountId } = run
  const waiting = await db.trashesV2.where({ linkedAccountId, externalId: '' }).primaryKeys()
  await pull()
  if (run.status) return
  await db.trashesV2
    .where('id')
    .anyOf(waiting)
    .and(({ type, externalId }) => type === 'entry' && !externalId)
    .delete()
  await sendDeletions(connection)
}
