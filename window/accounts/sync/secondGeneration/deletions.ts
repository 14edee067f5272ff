/*
 * Carries deletions both ways between this device and the server. Pulled ones are prepared ahead
 * of the page's transaction, where slow work has its place, and a remover for their type then
 * changes the rows inside it. Those made here wait as trash rows: entries are sent first, then the
 * files whose entry is no longer in the trash. In both directions a deletion yields to work it did
 * not know of, so an unsent entry stays here and one that changed on the server comes back.
 */
import { SyncState } from '@shared/journal/enums'
import type { EntryV2, MediaFileV2, TagWordV2, TrashV2 } from '@shared/journal/records'
import {
  changedHere,
  isAsSent,
  isBasedOnTag,
  knewContent,
  knewVersion,
} from '@shared/journal/standing'
import { deleteUnusedTags, tagTitlesV2 } from '@shared/journal/tags'
import { mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import { serverContentOf, upsertEntryV2FromSync } from '@shared/journal/v2/serverEntries'
import type { RemoteDeletion, RemoteEntry, RemoteFile } from '../../clients/wire'
import { decryptEntry } from '../entryCipher'
import type { AfterCommit, JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { followChanges, STORED_AT_ONCE } from './changeList'
import type { Connection } from './connection'
import { detachFromServer, dropFiles, hasUnsentEdit, rowsOfFile, takeBackFiles } from './localState'

/**
 * Runs inside the page's transaction, so it may wait for the database only; work on stored files
 * goes to `afterCommit`.
 */
type Remover = (
  run: JournalRun,
  deletion: RemoteDeletion,
  afterCommit: AfterCommit,
) => Promise<void>

/** The alias finds an entry whose create was never answered. */
async function localRowOf({ db, linkedAccountId }: JournalRun, { id, alias }: RemoteDeletion) {
  const known = await db.entriesV2.get({ linkedAccountId, externalId: id })
  if (known || !alias) return known
  const namesakes = await db.entriesV2.where({ alias }).toArray()
  return namesakes.find((row) => row.linkedAccountId === linkedAccountId && !row.externalId)
}

/** Whether something of it is here only. */
const isUnsent = (entry: EntryV2, files: MediaFileV2[]) =>
  (entry.synced === SyncState.NOT_SYNCED && !isAsSent(entry)) ||
  (entry.text !== null && files.some((file) => !file.externalId))

/** Copying its files takes time, which a transaction has not. */
async function prepareEntry(run: JournalRun, deletion: RemoteDeletion) {
  const entry = await localRowOf(run, deletion)
  if (!entry) return
  // Asked only once the entry is known to be here, so a deletion that concerns nothing local does
  // not end the run.
  await run.leaveOpenEntry()
  const files = await mediaFilesOfEntryV2(run.db, run.linkedAccountId, entry.id)
  if (isUnsent(entry, files)) await takeBackFiles(run, files)
}

const removeEntry: Remover = async (run, deletion, afterCommit) => {
  const { db, linkedAccountId } = run
  // Looked up again, because the window may have saved or deleted the entry since prepareEntry saw
  // it.
  const entry = await localRowOf(run, deletion)
  if (!entry) return
  const files = await mediaFilesOfEntryV2(db, linkedAccountId, entry.id)
  if (isUnsent(entry, files)) {
    await db.entriesV2.update(entry.id, changedHere(entry, await tagTitlesV2(db, entry)))
    return detachFromServer(run, entry.id, afterCommit)
  }
  await dropFiles(run, files, afterCommit)
  await db.entriesV2.delete(entry.id)
  // Comes after the entry's row is gone, so that this entry no longer counts as a use of its tags.
  await deleteUnusedTags(db, 'V2', entry.tagWordIds)
}

const removeFile: Remover = async (run, deletion, afterCommit) => {
  const { db, linkedAccountId } = run
  const { id, entryRef } = deletion
  const entry = entryRef && (await db.entriesV2.get({ linkedAccountId, externalId: entryRef }))
  const files = entry
    ? await rowsOfFile(run, entry.id, deletion)
    : await db.mediaFilesV2.where({ linkedAccountId, externalId: id }).toArray()
  await dropFiles(run, files, afterCommit)
}

const entriesWith = ({ db }: JournalRun, tag: TagWordV2) =>
  db.entriesV2.where('tagWordIds').equals(tag.id).primaryKeys()

/**
 * Must run in a transaction, as both callers see to: whole rows are read and written back, and a
 * save in between would be lost. Entries deleted since their ids were listed come back undefined
 * and are skipped. For tag 7, an entry with tagWordIds [3, 7] keeps [3].
 */
async function takeTagFrom({ db }: JournalRun, tag: TagWordV2, ids: number[]) {
  const entries = (await db.entriesV2.bulkGet(ids)).filter((entry) => entry !== undefined)
  const changed = entries
    // One that was added here since is wanted all the same.
    .filter((entry) => !hasUnsentEdit(entry) || isBasedOnTag(entry, tag.title))
    .map((entry) => ({
      ...entry,
      tagWordIds: entry.tagWordIds.filter((id) => id !== tag.id),
      // Whoever gives the entry another of that name has not been contradicted here.
      seen: entry.seen?.map((content) => ({
        ...content,
        tags: content.tags.filter((title) => title !== tag.title),
      })),
    }))
  await db.entriesV2.bulkPut(changed)
}

const tagOf = ({ db, linkedAccountId }: JournalRun, { id: externalId }: RemoteDeletion) =>
  db.tagWordsV2.get({ linkedAccountId, externalId })

/** In one transaction, thousands of entries would keep all others from being opened for a minute. */
async function takeTagInParts(run: JournalRun, deletion: RemoteDeletion) {
  const tag = await tagOf(run, deletion)
  const ids = tag ? await entriesWith(run, tag) : []
  // With 60 entries the parts are 25, 25 and 10. If the run stops halfway, the page's token is not
  // saved yet, so the deletion comes again and entriesWith finds only those that still have the
  // tag.
  for (let from = 0; tag && from < ids.length; from += STORED_AT_ONCE) {
    const some = ids.slice(from, from + STORED_AT_ONCE)
    await run.transaction(() => takeTagFrom(run, tag, some))
  }
}

const removeTag: Remover = async (run, deletion) => {
  const tag = await tagOf(run, deletion)
  if (!tag) return
  // Takes what takeTagInParts left, such as an entry that got the tag after the ids were listed.
  await takeTagFrom(run, tag, await entriesWith(run, tag))
  // An entry with an unsent edit may keep the tag. Without its server id the row then counts as
  // not uploaded; if no entry uses it, the next line removes it.
  await run.db.tagWordsV2.update(tag.id, { externalId: '' })
  await deleteUnusedTags(run.db, 'V2', [tag.id])
}

/**
 * A type that is not named here is passed over without a failure, so it does not hold back the
 * page's token.
 */
const REMOVERS: Record<string, Remover> = { entry: removeEntry, file: removeFile, tag: removeTag }

const PREPARERS: Record<string, (run: JournalRun, deletion: RemoteDeletion) => Promise<void>> = {
  entry: prepareEntry,
  tag: takeTagInParts,
}

export function pullDeletions(connection: Connection): Promise<void> {
  return followChanges(connection, 'deletionChanges', {
    async prepare(deletion) {
      // A failure here leaves the item out of `apply` and keeps the token where it was, so the
      // deletion is tried again in a later run.
      if (deletion.id) await PREPARERS[deletion.type]?.(connection.run, deletion)
      return deletion
    },
    async apply(deletion, afterCommit) {
      // Looking up an empty id would find some row that is not uploaded yet.
      if (deletion.id) await REMOVERS[deletion.type]?.(connection.run, deletion, afterCommit)
    },
  })
}

/**
 * Tells whether the server's entry holds something the deletion did not know of. A file that is
 * missing from the trash rows is enough; a row without a server id is matched by alias. Content is
 * decrypted and compared only when the version is not a known one.
 */
async function isContradicted({ cipher }: Connection, rows: TrashV2[], remote: RemoteEntry) {
  const isKnown = (file: RemoteFile) =>
    rows.some(({ type, externalId, alias }) =>
      externalId ? externalId === file.id : type === 'file' && alias === file.alias,
    )
  if (remote.files?.some((file) => !isKnown(file))) return true
  const [deletion] = rows.filter(({ type }) => type === 'entry')
  if (!deletion || knewVersion(deletion, remote.version)) return false
  return !knewContent(deletion, serverContentOf(await decryptEntry(remote, cipher)))
}

/** Deletes the server's copy, unless it has become another since the deletion. */
async function sendEntryDeletion(connection: Connection, { jId, externalId }: TrashV2) {
  const { run, client, cipher } = connection
  const { db, linkedAccountId } = run
  // A query rather than a result: it covers the trash rows of the entry and of its files, and is
  // run once for the comparison and again to delete them.
  const rows = db.trashesV2.where({ linkedAccountId }).and((row) => row.jId === jId)
  const remote = await client.findEntry(externalId)
  const comesBack = remote && (await isContradicted(connection, await rows.toArray(), remote))
  if (remote && !comesBack) {
    const fileIds = (remote.files ?? []).map(({ id }) => id)
    // If this throws, the trash rows are still there and the deletion is sent again later.
    await client.deleteEntry(externalId, remote.version, fileIds)
  }
  // Decrypted ahead of the transaction, which may wait for the database only.
  const restored = comesBack ? await decryptEntry(remote, cipher) : null
  await run.transaction(async () => {
    // The files have gone with the entry, or come back with it.
    await rows.delete()
    if (restored) await upsertEntryV2FromSync(db, linkedAccountId, null, restored)
  })
}

export async function sendDeletions(connection: Connection): Promise<void> {
  const { run, client } = connection
  const { db, linkedAccountId } = run
  const trash = () => db.trashesV2.where({ linkedAccountId }).toArray()
  const isEntry = ({ type }: TrashV2) => type === 'entry'
  const isSendable = ({ externalId }: TrashV2) => externalId !== ''
  const entries = (await trash()).filter((row) => isEntry(row) && isSendable(row))
  await run.each(StatusCode.SEND_DELETIONS, entries, 2, (row) => sendEntryDeletion(connection, row))
  // The files of an entry that may yet come back must be there then.
  const rows = await trash()
  // Read anew after the sending: entries that were dealt with have lost their rows, and those left
  // failed, were not reached or have no server id. If entry 8 failed, its files wait, while a file
  // deleted from entry 9 alone is sent.
  const undecided = new Set(rows.filter(isEntry).map(({ jId }) => jId))
  const files = rows.filter((row) => !undecided.has(row.jId) && isSendable(row))
  await run.each(StatusCode.SEND_DELETIONS, files, 2, async ({ id, externalId }) => {
    await client.deleteFile(externalId)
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
  // Noted before the pull, so that an entry deleted while it runs is not taken for one that never
  // arrived.
  const waiting = await db.trashesV2.where({ linkedAccountId, externalId: '' }).primaryKeys()
  await pull()
  // After a failure the pull may be incomplete, and an id that is still missing proves nothing.
  if (run.status) return
  await db.trashesV2
    .where('id')
    .anyOf(waiting)
    .and(({ type, externalId }) => type === 'entry' && !externalId)
    .delete()
  await sendDeletions(connection)
}
