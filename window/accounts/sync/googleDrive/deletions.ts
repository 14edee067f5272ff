import { parseMediaFileV1Name } from '@shared/journal/ids'
import { fileExtension, mimeTypeForExtension } from '@shared/journal/mediaTypes'
import type { TrashV1 } from '@shared/journal/records'
import { contentOf, knewContent, knewVersion } from '@shared/journal/standing'
import type { DriveFile, GoogleDriveClient } from '../../clients/googleDrive'
import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import { asQueued, enqueue, isEntryFile, queuedFiles } from './changes'
import { readEntryIfAny } from './entryFile'

const trashOf = ({ db, linkedAccountId }: JournalRun) =>
  db.trashesV1.where({ linkedAccountId }).toArray()

const entryOf = ({ jId, name = '' }: TrashV1) => jId || parseMediaFileV1Name(name).jId

/** The file that was deleted, and any other of its name: whoever starts anew would fetch that one. */
async function filesOf(drive: GoogleDriveClient, { googleFId, name, jId }: TrashV1) {
  const named = jId || !googleFId ? await drive.findAll(name || `${jId}.json`) : []
  // Last, so that little time is left for another device to write to it before it is deleted.
  const file = googleFId ? await drive.describe(googleFId) : null
  return [...(file ? [file] : []), ...named.filter(({ id }) => id !== googleFId)]
}

async function isContradicted(drive: GoogleDriveClient, row: TrashV1, file: DriveFile) {
  // The versions of two files have nothing to do with each other.
  const isOther = row.version !== undefined && file.id !== row.googleFId
  if (!isOther && knewVersion(row, Number(file.version))) return false
  const entry = await readEntryIfAny(drive, file.id)
  return entry !== null && !knewContent(row, contentOf(entry.fields, entry.tags))
}

/** The entries with media that have not arrived here, so that nobody here has seen and deleted them. */
async function entriesWithUnseenMedia(run: JournalRun): Promise<Set<string>> {
  const deleted = new Set((await trashOf(run)).flatMap(({ googleFId, name }) => [googleFId, name]))
  const unseen = (await queuedFiles(run)).filter(
    (file) => !isEntryFile(file) && !deleted.has(file.googleFId) && !deleted.has(file.name),
  )
  return new Set(unseen.map(({ name }) => parseMediaFileV1Name(name).jId))
}

/** Drops the deletion of an entry and of its media, and has all of them fetched again. */
async function restoreEntry(run: JournalRun, { jId }: TrashV1, files: DriveFile[]): Promise<void> {
  await run.transaction(async () => {
    const rows = (await trashOf(run)).filter((row) => entryOf(row) === jId)
    await run.db.trashesV1.bulkDelete(rows.map(({ id }) => id))
    for (const file of files) await enqueue(run, asQueued(file))
    for (const { jId: isEntry, googleFId, name = '', version = -1 } of rows) {
      if (isEntry || !googleFId) continue
      const mimeType = mimeTypeForExtension(fileExtension(name))
      await enqueue(run, { googleFId, name, mimeType, version, hasThumbnail: true })
    }
  })
}

export async function sendDeletions(run: JournalRun, drive: GoogleDriveClient): Promise<void> {
  const incomplete = await entriesWithUnseenMedia(run)
  async function send(row: TrashV1): Promise<void> {
    const unseen: DriveFile[] = []
    for (const file of await filesOf(drive, row)) {
      const comesBack =
        row.jId && (incomplete.has(row.jId) || (await isContradicted(drive, row, file)))
      if (comesBack) unseen.push(file)
      else await drive.delete(file.id)
    }
    if (unseen.length > 0) await restoreEntry(run, row, unseen)
    else await run.db.trashesV1.delete(row.id)
  }
  const entries = (await trashOf(run)).filter(({ jId }) => jId)
  await run.each(StatusCode.SEND_DELETIONS, entries, 2, send)
  // The media of an entry that may yet come back must be there then.
  const rows = await trashOf(run)
  const undecided = new Set(rows.map(({ jId }) => jId))
  const media = rows.filter((row) => !undecided.has(entryOf(row)))
  await run.each(StatusCode.SEND_DELETIONS, media, 2, send)
}
