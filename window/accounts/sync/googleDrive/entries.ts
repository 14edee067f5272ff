import { SyncState } from '@shared/journal/enums'
import type { EntryV1, FileToDownloadV1 } from '@shared/journal/records'
import {
  changedHere,
  contentOf,
  digestOf,
  IN_STEP,
  mergeWithServer,
  NEVER_SEEN,
  sending,
} from '@shared/journal/standing'
import { parseMediaFileV1Name } from '@shared/journal/ids'
import { deleteUnusedTags, tagIdsV1, tagTitlesV1 } from '@shared/journal/tags'
import { copyEntryV1ToAccount } from '@shared/journal/v1/entries'
import { entryV1ToJson } from '@shared/journal/v1/json'
import { uploadIdsOf, type DriveFile, type GoogleDriveClient } from '../../clients/googleDrive'
import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { isEntryFile, isTrashed, queuedFiles, trashRowsOf } from './changes'
import { DamagedFile, readEntryFile, readEntryIfAny } from './entryFile'

const DOWNLOADS_AT_ONCE = 6
/** Each is based on a newer state of the file than the one before it. */
const MAX_ATTEMPTS = 5

const jIdOf = ({ name }: FileToDownloadV1) => name.slice(0, -'.json'.length)

/** Every device that keeps this text makes the same entry of it, so that it is there once. */
async function addFurtherEntry(
  { db, linkedAccountId }: JournalRun,
  original: EntryV1,
): Promise<void> {
  const { jId, text } = original
  const digest = digestOf({ fields: { text }, tags: [], dateModified: '' }, jId)
  const furtherId = `${parseInt(jId)}-${digest.padEnd(16, '0')}`
  const there = await db.entriesV1.get(furtherId)
  if (there?.text === text) return
  // One that has been changed since is no longer this text.
  await copyEntryV1ToAccount(db, linkedAccountId, original, there ? undefined : furtherId)
}

async function deleteUnchanged(drive: GoogleDriveClient, { id, version }: DriveFile) {
  if ((await drive.describe(id))?.version === version) await drive.delete(id)
}

/** Deletes a file that nobody would look at again, once all that it holds is here. */
async function clearOlderFile(
  run: JournalRun,
  drive: GoogleDriveClient,
  jId: string,
  file: DriveFile,
): Promise<void> {
  const { db, linkedAccountId } = run
  const entry = await readEntryIfAny(drive, file.id)
  const stillExists = await run.transaction(async () => {
    const local = await db.entriesV1.get(jId)
    if (!entry || !local) return Boolean(local)
    const tags = await tagTitlesV1(db, local)
    const older = { ...local, ...entry.fields, ...NEVER_SEEN }
    const merged = mergeWithServer(older, entry.tags, contentOf(local, tags))
    if (merged.isConflict) {
      const tagWordIds = await tagIdsV1(db, linkedAccountId, entry.tags)
      await addFurtherEntry(run, { ...older, tagWordIds })
    }
    if (merged.isChanged) {
      const { fields, photos, tags: allTags } = merged.content
      const tagWordIds = await tagIdsV1(db, linkedAccountId, allTags)
      const standing = { ...changedHere(local, tags), dateModified: Date.now() }
      await db.entriesV1.update(jId, { ...fields, ...standing, photos, tagWordIds })
    }
    return true
  })
  if (stillExists) await deleteUnchanged(drive, file)
}

/** Two devices can bring a deleted entry back at once, each in a file of its own. */
async function settleOnNewest(
  run: JournalRun,
  drive: GoogleDriveClient,
  local: EntryV1,
  { googleFId, name }: FileToDownloadV1,
): Promise<void> {
  const { entriesV1 } = run.db
  const { jId } = local
  const [newest, ...older] = await drive.findAll(name)
  if (newest && newest.id !== local.googleFId) {
    // Whoever has deleted the file of this row has made a further entry of its text.
    const own = older.find(({ id }) => id === local.googleFId)
    if (own) {
      if (Number(own.version) !== local.version) await catchUp(run, drive, jId, own)
      const stillExists = await entriesV1.update(jId, NEVER_SEEN)
      if (stillExists) await deleteUnchanged(drive, own)
    }
    await catchUp(run, drive, jId, newest)
  }
  const other = older.find(({ id }) => id === googleFId)
  if (other) await clearOlderFile(run, drive, jId, other)
}

async function needsDownload(run: JournalRun, drive: GoogleDriveClient, file: FileToDownloadV1) {
  const { googleFId, version } = file
  if (await isTrashed(run, file)) return false
  const local = await run.db.entriesV1.get(jIdOf(file))
  if (!local) return true
  if (local.linkedAccountId !== run.linkedAccountId) {
    throw new Error(`The entry ${local.jId} belongs to another journal`)
  }
  if (local.googleFId === googleFId) {
    return local.synced !== SyncState.NOT_SYNCED && local.version < version
  }
  if (local.googleFId) await settleOnNewest(run, drive, local, file)
  else {
    const found = await drive.describe(googleFId)
    if (found) await catchUp(run, drive, local.jId, found)
  }
  return false
}

/** A damaged file is reported once, and comes again when it changes. */
function reportDamage(run: JournalRun, error: unknown): null {
  if (!(error instanceof DamagedFile)) throw error
  run.fail(StatusCode.READ_ENTRY, error)
  return null
}

async function downloadEntry(run: JournalRun, drive: GoogleDriveClient, file: FileToDownloadV1) {
  const { db, linkedAccountId } = run
  const { googleFId, version } = file
  const entry = (await needsDownload(run, drive, file))
    ? await readEntryFile(drive, googleFId).catch((error) => reportDamage(run, error))
    : null
  await run.transaction(async () => {
    await db.filesToDownloadV1.delete(file.id)
    const jId = jIdOf(file)
    const local = await db.entriesV1.get(jId)
    // Either may have happened during the download.
    if (!entry || local?.synced === SyncState.NOT_SYNCED || (await isTrashed(run, file))) return
    const tagWordIds = await tagIdsV1(db, linkedAccountId, entry.tags)
    const origin = { linkedAccountId, jId, googleFId, version, synced: SyncState.SYNCED }
    await db.entriesV1.put({ ...entry.fields, ...origin, tagWordIds })
    await deleteUnusedTags(db, 'V1', local?.tagWordIds ?? [])
  })
}

/** The newest first, so that the timeline fills from the top. */
export async function downloadEntries(run: JournalRun, drive: GoogleDriveClient): Promise<void> {
  const files = (await queuedFiles(run)).filter(isEntryFile)
  files.sort((a, b) => parseInt(b.name) - parseInt(a.name))
  // Of two files of one name, the second must find the entry of the first.
  const byName = new Map<string, FileToDownloadV1[]>()
  for (const file of files) byName.set(file.name, [...(byName.get(file.name) ?? []), file])
  await run.each(StatusCode.READ_ENTRY, [...byName.values()], DOWNLOADS_AT_ONCE, async (named) => {
    for (const file of named) await downloadEntry(run, drive, file)
  })
}

/** Brings a changed row up to the file on Drive. What was changed here stays, to be sent. */
async function catchUp(
  run: JournalRun,
  drive: GoogleDriveClient,
  jId: string,
  file: Pick<DriveFile, 'id' | 'version' | 'appProperties'>,
) {
  const { db, linkedAccountId } = run
  const place = { googleFId: file.id, version: Number(file.version) }
  const entry = await readEntryIfAny(drive, file.id)
  if (!entry) return void (await db.entriesV1.update(jId, place))
  const theirs = contentOf(entry.fields, entry.tags)
  await run.transaction(async () => {
    const local = await db.entriesV1.get(jId)
    if (!local) return
    const tags = await tagTitlesV1(db, local)
    const merged = mergeWithServer(local, tags, theirs, uploadIdsOf(file))
    if (merged.isConflict) await addFurtherEntry(run, local)
    const { fields, photos, dateModified } = merged.content
    await db.entriesV1.put({
      ...{ ...local, ...fields, photos, dateModified: Number(dateModified) },
      ...(merged.isChanged ? { seen: [theirs] } : IN_STEP),
      ...place,
      tagWordIds: await tagIdsV1(db, linkedAccountId, merged.content.tags),
    })
    await deleteUnusedTags(db, 'V1', local.tagWordIds)
  })
}

/** Also those that have not arrived here. Earlier releases only queued them. */
async function photosOf(run: JournalRun, { jId, photos }: EntryV1, here: string[]) {
  const isAwaited = ({ name }: FileToDownloadV1) => parseMediaFileV1Name(name).jId === jId
  const awaited = async () => {
    const files = (await queuedFiles(run)).filter((file) => !isEntryFile(file) && isAwaited(file))
    return files.map(({ name }) => name)
  }
  return [...new Set([...here, ...(photos ?? (await awaited()))])].sort()
}

async function uploadEntry(
  run: JournalRun,
  drive: GoogleDriveClient,
  jId: string,
  attempts = MAX_ATTEMPTS,
): Promise<void> {
  if (attempts === 0) throw new Error(`${jId} keeps changing on Drive`)
  const { db, linkedAccountId } = run
  const snapshot = async () => {
    const entry = await db.entriesV1.get(jId)
    const json = await entryV1ToJson(db, linkedAccountId, jId)
    if (entry && json) json.photos = await photosOf(run, entry, json.photos)
    return { entry, json }
  }
  const snapshotToSend = await run.transaction(async () => {
    const { entry, json } = await snapshot()
    if (!json || entry?.synced !== SyncState.NOT_SYNCED) return undefined
    // Marked before it leaves, since the answer may be lost.
    const { seen, uploadId } = sending(entry, json.tags)
    await db.entriesV1.update(jId, { seen })
    return { sent: entry, json, uploadId }
  })
  if (!snapshotToSend) return
  const { sent, json, uploadId } = snapshotToSend
  const content = new Blob([JSON.stringify(json)], { type: 'application/json' })
  const name = `${jId}.json`
  const base = { id: sent.googleFId, version: sent.version, uploadId }
  const { file, isWritten } = await drive.writeOver(name, content, base)
  if (!isWritten) {
    await catchUp(run, drive, jId, file)
    return uploadEntry(run, drive, jId, attempts - 1)
  }

  await run.transaction(async () => {
    const now = await snapshot()
    const key = { linkedAccountId, googleFId: file.id, version: Number(file.version) }
    const deletions = trashRowsOf(run, { ...key, name })
    const deletion = await deletions.first()
    await deletions.delete()
    // Deleted while it was on its way, perhaps under the id of a file that this one replaces.
    if (!now.entry) {
      return void (await db.trashesV1.add({ ...key, jId, name, seen: deletion?.seen }))
    }
    const isSame = JSON.stringify(now.json) === JSON.stringify(json)
    const { photos } = json
    const standing = isSame
      ? { ...IN_STEP, photos }
      : { seen: [contentOf({ ...sent, photos }, json.tags)] }
    await db.entriesV1.update(jId, { ...key, ...standing })
  })
}

export async function uploadEntries(run: JournalRun, drive: GoogleDriveClient): Promise<void> {
  const { db, linkedAccountId } = run
  const tried = new Set<string>()
  const untried = async () => {
    const waiting = db.entriesV1.where({ linkedAccountId, synced: SyncState.NOT_SYNCED })
    return (await waiting.primaryKeys()).filter((jId) => !tried.has(jId))
  }
  // A conflict makes a further entry, which must not wait for the next run.
  for (let jIds = await untried(); jIds.length > 0; jIds = await untried()) {
    for (const jId of jIds) tried.add(jId)
    await run.each(StatusCode.UPLOAD_ENTRY, jIds, 2, (jId) => uploadEntry(run, drive, jId))
  }
}
