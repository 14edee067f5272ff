import { accountFolder } from '../../fileAddresses'
import type { JournalDatabase } from '../database'
import type { MediaStore } from '../mediaStore'
import { fileExtension, mimeTypeForExtension } from '../mediaTypes'
import type { MediaFileV2 } from '../records'

const VARIANTS = ['small', 'medium', 'large', 'original']

const folderOf = (linkedAccountId: string) => ['mediaFilesV2', accountFolder(linkedAccountId)]

/** Two devices can give one position to a file each. These are then in one order on all devices. */
function inOrder(one: MediaFileV2, other: MediaFileV2): number {
  const [first, second] = [one, other].map((file) => file.createdAt + file.externalId)
  return one.position - other.position || (first! < second! ? -1 : 1)
}

/** In the order of their positions. */
export async function mediaFilesOfEntryV2(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: number,
): Promise<MediaFileV2[]> {
  return (await db.mediaFilesV2.where({ linkedAccountId, jId }).toArray()).sort(inOrder)
}

/** A file in the store, and its place among those that were added with it. */
interface NewFile {
  fileName: string
  offset: number
}

/** Moves working copies into the store, and gives those that arrived. */
export async function storeMediaFilesV2(
  linkedAccountId: string,
  paths: readonly string[],
  files: MediaStore,
): Promise<NewFile[]> {
  const stored: NewFile[] = []
  for (const [offset, path] of paths.entries()) {
    const fileName = path.slice(path.lastIndexOf('/') + 1)
    if (await files.moveIn(folderOf(linkedAccountId), fileName, path))
      stored.push({ fileName, offset })
  }
  return stored
}

/** Gives stored files their rows, after those that the entry has. */
export async function addMediaFilesV2(
  db: JournalDatabase,
  linkedAccountId: string,
  jId: number,
  newFiles: readonly NewFile[],
): Promise<void> {
  // Deletions leave gaps, so the number of files may be a position that is still taken.
  const last = (await mediaFilesOfEntryV2(db, linkedAccountId, jId)).at(-1)
  const firstPosition = last ? last.position + 1 : 0
  const now = new Date().toISOString()
  for (const { fileName, offset } of newFiles) {
    const extension = fileExtension(fileName)
    await db.mediaFilesV2.add({
      externalId: '',
      linkedAccountId,
      jId,
      fileMetadataDate: now,
      createdAt: now,
      fileName,
      mimeType: mimeTypeForExtension(extension),
      ext: `.${extension}`,
      position: firstPosition + offset,
      alias: fileName,
      uploaded: 0,
    })
  }
}

/** Deletes the sizes fetched from the server; false when one of them could not be deleted. */
export async function deleteMediaFileV2Variants(
  file: MediaFileV2,
  files: MediaStore,
): Promise<boolean> {
  let deleted = true
  for (const variant of VARIANTS) {
    const folder = [...folderOf(file.linkedAccountId), variant]
    const name = await files.findVariant(folder, `${file.id}.`)
    if (name && !(await files.deleteVariant(folder, name))) deleted = false
  }
  return deleted
}

/** The best copy here of an uploaded file. The reduced ones of a video or a sound are mere pictures. */
export async function largestMediaFileV2Variant(
  { id, linkedAccountId, mimeType }: MediaFileV2,
  files: MediaStore,
): Promise<{ prefixes: string[]; name: string } | undefined> {
  for (const variant of mimeType.startsWith('image/') ? VARIANTS.toReversed() : ['original']) {
    const prefixes = [...folderOf(linkedAccountId), variant]
    const name = await files.findVariant(prefixes, `${id}.`)
    if (name) return { prefixes, name }
  }
  return undefined
}

/** A reduced picture can be of another type. */
export function typeOfVariant(
  { ext, mimeType }: Pick<MediaFileV2, 'ext' | 'mimeType'>,
  name: string,
) {
  const extension = fileExtension(name)
  if (ext === `.${extension}`) return { ext, mimeType }
  return { ext: `.${extension}`, mimeType: mimeTypeForExtension(extension) }
}

/**
 * Part of a transaction. The file itself goes once it has ended: a crash may leave a file without a row,
 * but never a row without its file.
 */
export async function deleteMediaRowV2(
  db: JournalDatabase,
  { id }: MediaFileV2,
  trash = false,
): Promise<void> {
  // Read again: the sync may have uploaded the file since the caller read its row.
  const row = await db.mediaFilesV2.get(id)
  if (!row) return
  const { jId, linkedAccountId, externalId, alias, offered } = row
  await db.mediaFilesV2.delete(id)
  if (trash && (externalId || offered)) {
    await db.trashesV2.add({ jId, linkedAccountId, externalId, alias, type: 'file' })
  }
}

export async function deleteMediaContentV2(file: MediaFileV2, files: MediaStore): Promise<void> {
  await deleteMediaFileV2Variants(file, files)
  await files.deleteIncoming(folderOf(file.linkedAccountId), file.fileName)
}
