// A changed file is only queued, together with the page token; fetching it may take many runs.
import { SyncState } from '@shared/journal/enums'
import { isMediaFileV1Name } from '@shared/journal/ids'
import type { FileToDownloadV1, MediaFileV1 } from '@shared/journal/records'
import { changedHere } from '@shared/journal/standing'
import { deleteUnusedTags, tagTitlesV1 } from '@shared/journal/tags'
import { deleteMediaContentV1, mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import type { DriveFile, GoogleDriveClient } from '../../clients/googleDrive'
import type { AfterCommit, JournalRun } from '../journalRun'

type QueuedFile = Omit<FileToDownloadV1, 'id' | 'linkedAccountId'>

export const isEntryFile = ({ name }: { name: string }) =>
  name.endsWith('.json') && !isMediaFileV1Name(name)

export function queuedFiles({ db, linkedAccountId }: JournalRun): Promise<FileToDownloadV1[]> {
  return db.filesToDownloadV1.where({ linkedAccountId }).toArray()
}

/**
 * The trash rows of a file: by its id, or by its name when it was deleted before it had one. An
 * entry's deletion is meant for every file of the entry, also for one that another device has made.
 */
export function trashRowsOf(
  { db, linkedAccountId }: JournalRun,
  { googleFId, name }: Pick<QueuedFile, 'googleFId' | 'name'>,
) {
  return db.trashesV1
    .where({ linkedAccountId })
    .and((row) =>
      row.jId || !row.googleFId
        ? name === (row.name || `${row.jId}.json`)
        : row.googleFId === googleFId,
    )
}

/** A photo that was deleted before it had an id gets it, in case its entry comes back. */
export async function isTrashed(run: JournalRun, file: QueuedFile): Promise<boolean> {
  const row = await trashRowsOf(run, file).first()
  if (row && !row.googleFId && !row.jId) {
    await run.db.trashesV1.update(row.id, { googleFId: file.googleFId })
  }
  return Boolean(row)
}

export function asQueued({
  id,
  name,
  mimeType,
  hasThumbnail = false,
  version,
}: DriveFile): QueuedFile {
  return { googleFId: id, name, mimeType, hasThumbnail, version: Number(version) }
}

/** An entry's name becomes its id here, by which it is opened and the host keeps its copy. */
const canBeId = (name: string) => /^[^.].{0,500}$/s.test(name)

/** A photo that never arrives would bring its entry back after each deletion. */
const canBeStored = (name: string) =>
  /^[^./\\\0][^/\\\0]*$/.test(name) && new Blob([name]).size <= 200

export async function enqueue(
  { db, linkedAccountId }: JournalRun,
  file: QueuedFile,
): Promise<void> {
  if (!(isEntryFile(file) ? canBeId(file.name) : canBeStored(file.name))) return
  const queued = await db.filesToDownloadV1.get({ linkedAccountId, googleFId: file.googleFId })
  await db.filesToDownloadV1.put({ ...queued, ...file, linkedAccountId })
}

async function dropMedia(run: JournalRun, file: MediaFileV1, afterCommit: AfterCommit) {
  await run.db.mediaFilesV1.delete(file.mId)
  afterCommit(() => deleteMediaContentV1(file, run.files))
}

export const folderOf = (run: JournalRun) => ['mediaFilesV1', run.linkedAccountId]

/** What is here of a file that has gone from Drive may be all that is left of it. */
async function sendAgain(run: JournalRun, { mId, name }: MediaFileV1) {
  const isCopied = await run.askStore('copyPersistedFile', {
    prefixesFrom: ['files', ...folderOf(run)],
    prefixesTo: ['incomingFiles', ...folderOf(run)],
    nameFrom: name,
    nameTo: name,
  })
  if (!isCopied) return
  const unsent = { googleFId: '', version: -1, synced: SyncState.NOT_SYNCED }
  await run.db.mediaFilesV1.update(mId, unsent)
  await run.files.deleteStored(folderOf(run), name)
}

/** Nobody deletes so many entries without leaving one. */
const MANY_ENTRIES = 10

/** Google offers its users to delete all that an application keeps on their Drive. They still want it here. */
async function isEmptied({ db, linkedAccountId }: JournalRun, drive: GoogleDriveClient) {
  const count = await db.entriesV1.where({ linkedAccountId }).count()
  return count > MANY_ENTRIES && !(await drive.hasFiles())
}

async function takeRemoval(
  run: JournalRun,
  googleFId: string,
  isFolderEmptied: boolean,
  afterCommit: AfterCommit,
) {
  const { db, linkedAccountId } = run
  const key = { linkedAccountId, googleFId }
  await db.filesToDownloadV1.where(key).delete()
  const file = await db.mediaFilesV1.get(key)
  const owner = file && (await db.entriesV1.get(file.jId))
  // Its entry was deleted first, but was changed here and goes up again.
  if (file && (isFolderEmptied || owner?.googleFId === '')) afterCommit(() => sendAgain(run, file))
  else if (file) await dropMedia(run, file, afterCommit)

  const entry = await db.entriesV1.get(key)
  if (!entry) return
  const media = await mediaFilesOfEntryV1(db, linkedAccountId, entry.jId)
  const isChanged = entry.synced === SyncState.NOT_SYNCED || media.some((row) => !row.googleFId)
  if (isFolderEmptied || isChanged) {
    // It goes up again as a new file.
    const standing = changedHere(entry, await tagTitlesV1(db, entry))
    await db.entriesV1.update(entry.jId, { ...standing, googleFId: '', version: -1 })
    return
  }
  await db.entriesV1.delete(entry.jId)
  await deleteUnusedTags(db, 'V1', entry.tagWordIds)
  for (const row of media) {
    await dropMedia(run, row, afterCommit)
    // Should another device bring the entry back, its files on Drive are not announced again.
    const { name, mimeType, version } = row
    await enqueue(run, { googleFId: row.googleFId, name, mimeType, version, hasThumbnail: true })
  }
}

/** Files that were deleted here come back in the list too, but have no rows. */
async function isAnyHere({ db, linkedAccountId }: JournalRun, gone: string[]): Promise<boolean> {
  for (const googleFId of gone) {
    const key = { linkedAccountId, googleFId }
    if ((await db.entriesV1.get(key)) ?? (await db.mediaFilesV1.get(key))) return true
  }
  return false
}

/** The account can be linked anew over entries that are here, without its place in the changes. */
async function takeMissedRemovals(
  run: JournalRun,
  drive: GoogleDriveClient,
  listed: ReadonlySet<string>,
): Promise<void> {
  const { db, linkedAccountId } = run
  const isFolderEmptied = listed.size === 0 && (await isEmptied(run, drive))
  for (const table of [db.entriesV1, db.mediaFilesV1]) {
    const rows: { googleFId: string }[] = await table.where({ linkedAccountId }).toArray()
    for (const { googleFId } of rows) {
      if (!googleFId || listed.has(googleFId) || (await drive.describe(googleFId))) continue
      await run.leaveOpenEntry()
      await run.transaction((afterCommit) =>
        takeRemoval(run, googleFId, isFolderEmptied, afterCommit),
      )
    }
  }
}

/** A journal's first run. Gives the place in the change list from before the listing began. */
export async function listAllFiles(run: JournalRun, drive: GoogleDriveClient): Promise<string> {
  const pageToken = await drive.startPageToken()
  const listed = new Set<string>()
  let nextPageToken: string | undefined
  do {
    const page = await drive.list(nextPageToken)
    await run.transaction(async () => {
      for (const file of page.files) await enqueue(run, asQueued(file))
    })
    for (const { id } of page.files) listed.add(id)
    nextPageToken = page.nextPageToken
  } while (nextPageToken)
  await takeMissedRemovals(run, drive, listed)
  await run.saveState({ pageToken })
  return pageToken
}

export async function followChanges(run: JournalRun, drive: GoogleDriveClient, start: string) {
  let next: string | undefined = start
  while (next) {
    const { changes, nextPageToken, newStartPageToken } = await drive.changes(next)
    const pageToken = nextPageToken ?? newStartPageToken
    if (!pageToken) throw new Error('Drive gave no page token')
    const gone = changes.flatMap(({ removed, fileId }) => (removed && fileId ? [fileId] : []))
    const isTaking = await isAnyHere(run, gone)
    if (isTaking) await run.leaveOpenEntry()
    const isFolderEmptied = isTaking && (await isEmptied(run, drive))
    await run.transaction(async (afterCommit) => {
      for (const { fileId, removed, file } of changes) {
        if (removed && fileId) await takeRemoval(run, fileId, isFolderEmptied, afterCommit)
        else if (file) await enqueue(run, asQueued(file))
      }
      await run.saveState({ pageToken })
    })
    next = nextPageToken
  }
}
