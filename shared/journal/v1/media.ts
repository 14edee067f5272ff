import { accountFolder } from '../../fileAddresses'
import type { JournalDatabase } from '../database'
import { CompressedState, SyncState } from '../enums'
import { newMediaFileV1Ids } from '../ids'
import type { MediaStore } from '../mediaStore'
import { fileExtension, mimeTypeForExtension } from '../mediaTypes'
import type { MediaFileV1 } from '../records'

const folderOf = (linkedAccountId: string) => ['mediaFilesV1', accountFolder(linkedAccountId)]

/** In the order in which they were attached. Their ids tell that only of those that came at once. */
export async function mediaFilesOfEntryV1(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: string,
): Promise<MediaFileV1[]> {
  const files = await db.mediaFilesV1.where({ linkedAccountId, jId }).toArray()
  return files.sort((a, b) => Number(a.uploadDate) - Number(b.uploadDate))
}

/** Moves working copies into the store, and gives the rows of those that arrived. */
export async function storeMediaFilesV1(
  linkedAccountId: string,
  jId: string,
  paths: readonly string[],
  files: MediaStore,
): Promise<MediaFileV1[]> {
  const rows: MediaFileV1[] = []
  const ids = newMediaFileV1Ids(jId, paths.length)
  for (const [position, path] of paths.entries()) {
    const mId = ids[position]!
    // A bare name may lie in a folder whose name has a dot.
    const extension = /\.[^./]+$/.test(path) ? fileExtension(path) : 'bin'
    const name = `${mId}.${extension}`
    if (!(await files.moveIn(folderOf(linkedAccountId), name, path))) continue
    rows.push({
      linkedAccountId,
      mId,
      jId,
      googleFId: '',
      name,
      ext: `.${extension}`,
      mimeType: mimeTypeForExtension(extension),
      uploadDate: new Date(),
      version: -1,
      compressed: CompressedState.COMPRESSED_NO,
      synced: SyncState.NOT_SYNCED,
    })
  }
  return rows
}

export function deletePersistedMediaFileV1(file: MediaFileV1, files: MediaStore): Promise<boolean> {
  return files.deleteStored(folderOf(file.linkedAccountId), file.name)
}

/**
 * Part of a transaction. The file itself goes once it has ended: a crash may leave a file without a row,
 * but never a row without its file.
 */
export async function deleteMediaRowV1(
  db: JournalDatabase,
  { linkedAccountId, mId }: MediaFileV1,
  trash = false,
): Promise<void> {
  // Read again: the sync may have uploaded the file since the caller read its row.
  const row = await db.mediaFilesV1.get({ linkedAccountId, mId })
  if (!row) return
  const { googleFId, name, offered } = row
  await db.mediaFilesV1.delete(mId)
  if (trash && (googleFId || offered)) {
    await db.trashesV1.add({ jId: '', linkedAccountId, googleFId, name })
  }
}

export async function deleteMediaContentV1(file: MediaFileV1, files: MediaStore): Promise<void> {
  await deletePersistedMediaFileV1(file, files)
  await files.deleteIncoming(folderOf(file.linkedAccountId), file.name)
}
