import { CompressedState, SyncState } from '@shared/journal/enums'
import { parseMediaFileV1Name } from '@shared/journal/ids'
import { fileExtension, MediaMimeType } from '@shared/journal/mediaTypes'
import type { FileToDownloadV1, MediaFileV1 } from '@shared/journal/records'
import { driveDownloadUrl, type GoogleDriveClient } from '../../clients/googleDrive'
import type { StoreFields } from '../environment'
import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { folderOf, isEntryFile, isTrashed, queuedFiles } from './changes'

const REDUCED_COPY_PIXELS = 1080

/** Puts the file into the store. Gives what its row tells of that; null when Drive has it no more. */
async function fetchFile(
  run: JournalRun,
  drive: GoogleDriveClient,
  { googleFId, name, mimeType, hasThumbnail }: FileToDownloadV1,
): Promise<{ compressed: CompressedState; uploadDate?: Date } | null> {
  // The host's download tells only that it failed. This tells why, and renews an expired token.
  const details = await drive.details(googleFId, REDUCED_COPY_PIXELS)
  if (!details) return null
  // An entry shows its media in this order, which is to be the same on every device.
  const added = details.createdTime ? { uploadDate: new Date(details.createdTime) } : {}
  const request = { prefixes: folderOf(run), name, headers: await drive.authorization() }
  const persist = (url: string, expected: StoreFields) =>
    run.askStore('persistResource', { ...request, url, ...expected })

  const reducedUrl = mimeType === MediaMimeType.JPEG && hasThumbnail && details.reducedCopyUrl
  if (reducedUrl && (await persist(reducedUrl, { isPicture: true }))) {
    return { compressed: CompressedState.COMPRESSED_YES, ...added }
  }
  const { size } = details
  if (await persist(driveDownloadUrl(googleFId), { size })) {
    return { compressed: CompressedState.COMPRESSED_NOT_REQUIRED, ...added }
  }
  throw new Error(`${name} could not be downloaded`)
}

/**
 * A file that Drive has is read from the store's main tree, so it moves there before its row
 * changes. False when there was nothing to move.
 */
async function markUploaded(run: JournalRun, row: MediaFileV1, googleFId: string, version: number) {
  const { db } = run
  const place = { prefixes: folderOf(run), name: row.name }
  const moved = await run.askStore('movePersistedIncomingFileAfterUploaded', place)
  return run.transaction(async (afterCommit) => {
    if (!(await db.mediaFilesV1.get(row.mId))) {
      // Deleted while it was on its way.
      afterCommit(() => run.files.deleteStored(place.prefixes, place.name))
      return true
    }
    const uploaded = { googleFId, version, synced: SyncState.SYNCED, offered: undefined }
    if (moved) await db.mediaFilesV1.update(row.mId, uploaded)
    return moved
  })
}

async function downloadFile(run: JournalRun, drive: GoogleDriveClient, file: FileToDownloadV1) {
  const { db, linkedAccountId } = run
  const { googleFId, name, mimeType, version } = file
  const { mId, jId } = parseMediaFileV1Name(name)
  const row = await db.mediaFilesV1.get(mId)
  const isSettled =
    row?.googleFId ||
    (await isTrashed(run, file)) ||
    (row && (await markUploaded(run, row, googleFId, version)))
  const fetched = isSettled ? null : await fetchFile(run, drive, file)

  await run.transaction(async (afterCommit) => {
    const entry = await db.entriesV1.get({ linkedAccountId, jId })
    if (fetched) {
      if (!entry) return afterCommit(() => run.files.deleteStored(folderOf(run), name))
      await db.mediaFilesV1.put({
        ...{ linkedAccountId, mId, jId, googleFId, name, mimeType, version },
        ext: `.${fileExtension(name)}`,
        uploadDate: row?.uploadDate ?? new Date(entry.dateOfJournal),
        ...fetched,
        synced: SyncState.SYNCED,
      })
    }
    await db.filesToDownloadV1.delete(file.id)
  })
}

/** A file whose entry is not here stays in the queue until it is. */
export async function downloadMedia(run: JournalRun, drive: GoogleDriveClient): Promise<void> {
  const { db, linkedAccountId } = run
  const queued = (await queuedFiles(run)).filter((file) => !isEntryFile(file))
  const jIds = new Set(await db.entriesV1.where({ linkedAccountId }).primaryKeys())
  const files = queued.filter(({ name }) => jIds.has(parseMediaFileV1Name(name).jId))
  await run.eachFile(StatusCode.DOWNLOAD_MEDIA, files, (file) => downloadFile(run, drive, file))
}

async function uploadFile(run: JournalRun, drive: GoogleDriveClient, mId: string): Promise<void> {
  const { db, linkedAccountId } = run
  const row = await db.mediaFilesV1.get(mId)
  const entryFileId = row && (await db.entriesV1.get(row.jId))?.googleFId
  if (!row || !entryFileId) return
  const { name, mimeType: type } = row
  const media = { table: 'mediaFilesV1', linkedAccountId, name, incoming: true } as const
  const content = new Blob([await run.environment.readMedia(media, drive.room)], { type })
  const stillExists = await db.mediaFilesV1.update(mId, { offered: true })
  if (!stillExists) return
  const file = await drive.write(name, content, row.uploadDate)
  // A photo that came too late for whoever has deleted its entry stays unsent, and brings it back.
  if (!(await drive.describe(entryFileId))) return
  if (!(await markUploaded(run, row, file.id, Number(file.version)))) {
    throw new Error(`${name} could not be moved after its upload`)
  }
}

export async function uploadMedia(run: JournalRun, drive: GoogleDriveClient): Promise<void> {
  const waiting = run.db.mediaFilesV1.where({ linkedAccountId: run.linkedAccountId, googleFId: '' })
  await run.eachFile(StatusCode.UPLOAD_MEDIA, await waiting.primaryKeys(), (mId) =>
    uploadFile(run, drive, mId),
  )
}
