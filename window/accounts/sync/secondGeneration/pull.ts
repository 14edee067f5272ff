import { SyncState } from '@shared/journal/enums'
import { changedHere, wasBroughtBack } from '@shared/journal/standing'
import { tagTitlesV2 } from '@shared/journal/tags'
import { addEntriesV2FromSync } from '@shared/journal/v2/serverEntries'
import type { RemoteEntry, RemoteFile } from '../../clients/wire'
import { decryptEntry } from '../entryCipher'
import type { AfterCommit, JournalRun } from '../journalRun'
import { followChanges } from './changeList'
import type { Connection } from './connection'
import {
  detachFromServer,
  findSetBack,
  hasUnsentEdit,
  isTrashed,
  matchTag,
  rowsOfFile,
} from './localState'
import { takeOver } from './takeOver'

export async function pullTags(connection: Connection): Promise<true> {
  await followChanges(connection, 'tagChanges', {
    async apply(tag) {
      if (tag.id) await matchTag(connection.run, tag)
    },
  })
  return true
}

/** The alias finds an entry whose create was never answered, or that was deleted and restored. */
async function localRowOf(run: JournalRun, remote: RemoteEntry, afterCommit: AfterCommit) {
  const { db, linkedAccountId } = run
  const known = await db.entriesV2.get({ linkedAccountId, externalId: remote.id })
  if (known || !remote.alias) return known
  const namesakes = await db.entriesV2.where({ alias: remote.alias }).toArray()
  const row = namesakes.find((entry) => entry.linkedAccountId === linkedAccountId)
  if (!row) return undefined
  const wasDeleted = row.externalId && !wasBroughtBack(remote.uploadIds)
  if (wasDeleted) await detachFromServer(run, row.id, afterCommit)
  await db.entriesV2.update(row.id, { externalId: remote.id })
  return db.entriesV2.get(row.id)
}

export async function takeEntry(run: JournalRun, remote: RemoteEntry, afterCommit: AfterCommit) {
  if (await isTrashed(run, 'entry', remote)) return
  const local = await localRowOf(run, remote, afterCommit)
  // The list of changed files skips a file whose entry has no server id here yet, as this one had.
  const files = local ? await withoutStoredFiles(run, remote.files ?? []) : []
  for (const file of files) await takeFile(run, file, afterCommit)
  // What only this device still has must not go, whichever version the server calls it.
  const setBack = await findSetBack(run, local, remote)
  if (local && hasUnsentEdit(local) && !setBack) return
  const completes = local?.synced === SyncState.PARTIALLY_SYNCED && remote.text != null
  if (local?.version === remote.version && !completes) return
  // Another device has found out that the server was restored. It may lack more of what is here.
  if (wasBroughtBack(remote.uploadIds?.slice(-1))) await run.saveState({ wasSetBack: true })
  if (local && (local.synced === SyncState.NOT_SYNCED || setBack) && remote.text == null) {
    // Its text or its media are here only, and need a whole entry. The next upload fetches the rest.
    const standing = setBack && changedHere(local, await tagTitlesV2(run.db, local))
    const refused = { dateModified: new Date().toISOString(), ...(setBack && { version: -1 }) }
    return void (await run.db.entriesV2.update(local.id, { ...standing, ...refused }))
  }
  await takeOver(run, local, remote)
}

/** Adds the entries whose id and alias nothing here has, which on a first pull is all of them. */
async function addUnknownEntries(run: JournalRun, page: RemoteEntry[]): Promise<RemoteEntry[]> {
  const { db, linkedAccountId } = run
  const trash = await db.trashesV2.where({ linkedAccountId }).toArray()
  const rows = await Promise.all(
    page.flatMap(({ id: externalId, alias }) => [
      db.entriesV2.get({ linkedAccountId, externalId }),
      alias ? db.entriesV2.get({ alias }) : undefined,
    ]),
  )
  const known = new Set([...trash, ...rows].flatMap((row) => [row?.externalId, row?.alias]))
  const unknown = page.filter(({ id, alias }) => {
    const isKnown = known.has(id) || (alias && known.has(alias))
    known.add(id).add(alias)
    return !isKnown
  })
  const tags = new Map(unknown.flatMap(({ tags }) => tags ?? []).map((tag) => [tag.id, tag]))
  await Promise.all([...tags.values()].map((tag) => tag.id && matchTag(run, tag)))
  await addEntriesV2FromSync(db, linkedAccountId, unknown)
  return page.filter((entry) => !unknown.includes(entry))
}

export function readEntry({ cipher }: Connection, entry: RemoteEntry): Promise<RemoteEntry> {
  if (!entry.id) throw new Error('The entry has no id')
  return decryptEntry(entry, cipher)
}

/** An entry keeps its alias. Under the id of another one, its text would take the place of that one's words. */
export async function requireOwnAlias(
  { db, linkedAccountId }: JournalRun,
  { id: externalId, alias }: RemoteEntry,
): Promise<true> {
  const row = await db.entriesV2.get({ linkedAccountId, externalId })
  if (!alias || !row?.alias || row.alias === alias) return true
  const namesakes = await db.entriesV2.where({ alias }).toArray()
  if (namesakes.every((entry) => entry.linkedAccountId !== linkedAccountId)) return true
  throw new Error('The server gives an entry the id of another one')
}

export function pullEntries(connection: Connection): Promise<void> {
  return followChanges(connection, 'entryChanges', {
    prepare: (entry) => readEntry(connection, entry),
    applyInBulk: (page) => addUnknownEntries(connection.run, page),
    check: (entry) => requireOwnAlias(connection.run, entry),
    apply: (entry, afterCommit) => takeEntry(connection.run, entry, afterCommit),
  })
}

async function takeFile(run: JournalRun, remote: RemoteFile, afterCommit: AfterCommit) {
  const { db, linkedAccountId } = run
  const { id: externalId, entryRef, fileMetadataDate, createdAt, mimeType, ext, position } = remote
  if (!externalId || !entryRef || (await isTrashed(run, 'file', remote))) return
  // An entry that arrives later brings its files with it.
  const entry = await db.entriesV2.get({ linkedAccountId, externalId: entryRef })
  if (!entry) return

  const [row] = await rowsOfFile(run, entry.id, remote)
  await db.mediaFilesV2.put({
    ...(row ?? { fileName: `external-${externalId}${ext}`, alias: remote.alias ?? null }),
    ...{ linkedAccountId, jId: entry.id, externalId, uploaded: 1, offered: undefined },
    ...{ fileMetadataDate, createdAt, mimeType, ext, position },
  })
  if (row && !row.externalId) {
    afterCommit(() => run.files.deleteIncoming(['mediaFilesV2', linkedAccountId], row.fileName))
  }
}

/** Most files have already come with their entries. */
async function withoutStoredFiles({ db, linkedAccountId }: JournalRun, page: RemoteFile[]) {
  const fields = ['fileMetadataDate', 'createdAt', 'mimeType', 'ext', 'position'] as const
  const named = page.filter(({ id }) => id)
  const rows = await Promise.all(
    named.map(({ id: externalId }) => db.mediaFilesV2.get({ linkedAccountId, externalId })),
  )
  return named.filter((file, at) => !fields.every((field) => rows[at]?.[field] === file[field]))
}

/** Also gives the files uploaded here their ids. Only then does their local copy go. */
export function pullFiles(connection: Connection): Promise<void> {
  return followChanges(connection, 'fileChanges', {
    applyInBulk: (page) => withoutStoredFiles(connection.run, page),
    apply: (file, afterCommit) => takeFile(connection.run, file, afterCommit),
  })
}
