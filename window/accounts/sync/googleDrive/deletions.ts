import { parseMediaFileV1Name } from '@shared/journal/ids'
import { fileExtension, mimeTypeForExtension } from '@shared/journal/mediaTypes'
import type { TrashV1 } from '@shared/journal/records'
import { contentOf, knewContent, knewVersion } from '@shared/journal/standing'
import type { DriveFile, GoogleDriveClient } from '../../clients/googleDrive'
import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { asQueued, enqueue } from './changes'
import { parseEntryFile } from './entryFile'

const trashOf = ({ db, linkedAccountId }: JournalRun) =>
  db.trashesV1.where({ linkedAccountId }).toArray()

const entryOf = ({ jId, name = '' }: TrashV1) => jId || parseMediaFileV1Name(name).jId

async function isContradicted(drive: GoogleDriveClient, row: TrashV1, file: DriveFile) {
  if (knewVersion(row, Number(file.version))) return false
  const text = await drive.readText(file.id)
  if (text === null) return false
  const { fields, tags } = parseEntryFile(text)
  return !knewContent(row, contentOf(fields, tags))
}

/** Drops the deletion of an entry and of its media, and has all of them fetched again. */
async function restoreEntry(run: JournalRun, { jId }: TrashV1, file: DriveFile): Promise<void> {
  await run.transaction(async () => {
    const rows = (await trashOf(run)).filter((row) => entryOf(row) === jId)
    await run.db.trashesV1.bulkDelete(rows.map(({ id }) => id))
    await enqueue(run, asQueued(file))
    for (const { jId: isEntry, googleFId, name = '', version = -1 } of rows) {
      if (isEntry || !googleFId) continue
      const mimeType = mimeTypeForExtension(fileExtension(name))
      await enqueue(run, { googleFId, name, mimeType, version, hasThumbnail: true })
    }
  })
}

export async function sendDeletions(run: JournalRun, drive: GoogleDriveClient): Promise<void> {
  async function send(row: TrashV1): Promise<void> {
    const { id, googleFId, name = '', jId } = row
    const file = googleFId ? await drive.describe(googleFId) : await drive.find(name)
    if (file && jId && (await isContradicted(drive, row, file))) {
      return restoreEntry(run, row, file)
    }
    if (file) await drive.delete(file.id)
    await run.db.trashesV1.delete(id)
  }
  const entries = (await trashOf(run)).filter(({ jId }) => jId)
  await run.each(StatusCode.SEND_DELETIONS, entries, 2, send)
  // The media of an entry that may yet come back must be there then.
  const rows = await trashOf(run)
  const undecided = new Set(rows.map(({ jId }) => jId))
  const media = rows.filter((row) => !undecided.has(entryOf(row)))
  await run.each(StatusCode.SEND_DELETIONS, media, 2, send)
}
