import { SyncState } from '@shared/journal/enums'
import type { FileToDownloadV1 } from '@shared/journal/records'
import { deleteUnusedTags, tagIdsV1 } from '@shared/journal/tags'
import { entryV1ToJson } from '@shared/journal/v1/json'
import type { GoogleDriveClient } from '../../clients/googleDrive'
import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { isEntryFile, isTrashed, queuedFiles, trashRowsOf } from './changes'
import { parseEntryFile } from './entryFile'

const DOWNLOADS_AT_ONCE = 6

const jIdOf = ({ name }: FileToDownloadV1) => name.slice(0, -'.json'.length)

async function needsDownload(run: JournalRun, drive: GoogleDriveClient, file: FileToDownloadV1) {
  const { googleFId } = file
  if (await isTrashed(run, file)) return false
  const local = await run.db.entriesV1.get(jIdOf(file))
  if (!local) return true
  if (local.linkedAccountId !== run.linkedAccountId) {
    throw new Error(`The entry ${local.jId} belongs to another journal`)
  }
  if (local.googleFId !== googleFId) {
    // Two devices can bring a deleted entry back at once. All of them settle on the newer file.
    if (local.googleFId && (await drive.find(file.name))?.id !== googleFId) return false
    await run.db.entriesV1.update(local.jId, { googleFId, version: -1, offered: undefined })
    return local.synced !== SyncState.NOT_SYNCED
  }
  return local.synced !== SyncState.NOT_SYNCED && local.version < file.version
}

/** A damaged file is reported once, and comes again when it changes. */
function readEntry(run: JournalRun, file: FileToDownloadV1, content: string) {
  try {
    return parseEntryFile(content)
  } catch {
    // The parser's own message would quote the file.
    run.fail(StatusCode.READ_ENTRY, new Error(`${file.name} is not an entry`))
    return undefined
  }
}

async function downloadEntry(run: JournalRun, drive: GoogleDriveClient, file: FileToDownloadV1) {
  const { db, linkedAccountId } = run
  const { googleFId, version } = file
  const content = (await needsDownload(run, drive, file)) ? await drive.readText(googleFId) : null
  const entry = content === null ? undefined : readEntry(run, file, content)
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
  await run.each(StatusCode.READ_ENTRY, files, DOWNLOADS_AT_ONCE, (file) =>
    downloadEntry(run, drive, file),
  )
}

async function uploadEntry(run: JournalRun, drive: GoogleDriveClient, jId: string) {
  const { db, linkedAccountId } = run
  const snapshot = async () => ({
    entry: await db.entriesV1.get(jId),
    json: JSON.stringify(await entryV1ToJson(db, linkedAccountId, jId)),
  })
  const sent = await run.transaction(async () => {
    await db.entriesV1
      .where({ jId })
      .and((row) => !row.googleFId)
      .modify({ offered: true })
    return snapshot()
  })
  if (!sent.entry) return
  const content = new Blob([sent.json], { type: 'application/json' })
  const name = `${jId}.json`
  const file = await drive.write(name, content, sent.entry.googleFId)

  await run.transaction(async () => {
    const { entry, json } = await snapshot()
    const key = { linkedAccountId, googleFId: file.id }
    await trashRowsOf(run, { ...key, name }).delete()
    // Deleted while it was on its way, perhaps under the id of a file that this one replaces.
    if (!entry) return void (await db.trashesV1.add({ ...key, jId }))
    const synced = json === sent.json ? SyncState.SYNCED : SyncState.NOT_SYNCED
    await db.entriesV1.update(jId, {
      ...key,
      version: Number(file.version),
      synced,
      offered: undefined,
    })
  })
}

export async function uploadEntries(run: JournalRun, drive: GoogleDriveClient): Promise<void> {
  const { db, linkedAccountId } = run
  const waiting = db.entriesV1.where({ linkedAccountId, synced: SyncState.NOT_SYNCED })
  await run.each(StatusCode.UPLOAD_ENTRY, await waiting.primaryKeys(), 2, (jId) =>
    uploadEntry(run, drive, jId),
  )
}
