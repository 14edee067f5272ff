import { accountFolder } from '@shared/fileAddresses'
import type { EntryV1, LinkedAccount, MediaFileV1 } from '@shared/journal/records'
import { deleteUnusedTags } from '@shared/journal/tags'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { firstGenerationCopy, secondGenerationCopy } from './entryCopies'
import { copyIntoIncoming } from './fileMoves'
import { rememberMove } from './whereabouts'

const COPIERS = {
  drive: firstGenerationCopy,
  sync: secondGenerationCopy,
  self: secondGenerationCopy,
}

/** Names the entry, which the user may have to mend before the move can go on. */
export class EntryNotMoved extends Error {
  constructor(
    readonly entry: EntryV1,
    cause: unknown,
  ) {
    super(cause instanceof Error ? cause.message : String(cause), { cause })
  }
}

const folderOf = (journal: string) => ['mediaFilesV1', accountFolder(journal)]

/** Rejects when the entry is no longer what was copied. */
async function removeOriginal(entry: EntryV1, files: MediaFileV1[]): Promise<void> {
  const { linkedAccountId, jId } = entry
  const current = [await db.entriesV1.get(jId), await mediaFilesOfEntryV1(db, linkedAccountId, jId)]
  if (JSON.stringify(current) !== JSON.stringify([entry, files])) {
    throw new Error(`The entry ${jId} changed while it was being moved`)
  }
  await db.entriesV1.delete(jId)
  await db.mediaFilesV1.bulkDelete(files.map(({ mId }) => mId))
  await deleteUnusedTags(db, 'V1', entry.tagWordIds)
}

/** The files are in both journals while one transaction moves the rows, so no crash parts them. */
async function moveEntry(entry: EntryV1, target: LinkedAccount): Promise<void> {
  if (!target.src || !target.linkedAccountId) throw new Error('The target is not a journal')
  const store = hostMediaStore()
  const prefixes = folderOf(entry.linkedAccountId)
  const files = await mediaFilesOfEntryV1(db, entry.linkedAccountId, entry.jId)
  const { folder, renamed, addRows } = COPIERS[target.src](target.linkedAccountId, entry, files)
  try {
    for (const { file, name } of renamed) {
      const copied = await copyIntoIncoming(
        { prefixes, name: file.name },
        { prefixes: folder, name },
      )
      if (!copied) throw new Error(`The file ${file.name} could not be moved`)
    }
    const id = await db.transaction('rw', db.tables, async () => {
      const added = await addRows()
      await removeOriginal(entry, files)
      return added
    })
    const fileNames = new Map(renamed.map(({ file, name }) => [file.mId, name]))
    rememberMove(entry.jId, { linkedAccountId: target.linkedAccountId, id, fileNames })
  } catch (error) {
    for (const { name } of renamed) await store.deleteIncoming(folder, name)
    throw error
  }
  for (const { name } of files) {
    if (!(await store.deleteIncoming(prefixes, name))) await store.deleteStored(prefixes, name)
  }
}

/** Leaves everything alone when an entry was written meanwhile. */
async function clearEmptyJournal(linkedAccountId: string): Promise<void> {
  const tables = [db.mediaFilesV1, db.trashesV1, db.tagWordsV1]
  const isEmpty = await db.transaction('rw', [db.entriesV1, ...tables], async () => {
    if ((await db.entriesV1.where({ linkedAccountId }).count()) > 0) return false
    for (const table of tables) await table.where({ linkedAccountId }).delete()
    return true
  })
  if (!isEmpty) return
  const request = { baseFolder: 'userData', prefixes: folderOf(linkedAccountId) }
  await bridge.invoke('renderer->main:deletePersistResources', JSON.stringify(request))
}

/**
 * Moves a first-generation journal entry by entry. At the first failure it rejects, and every
 * entry is then whole in one of the two journals.
 */
export async function moveJournal(
  source: string,
  target: LinkedAccount,
  onProgress: (moved: number, total: number) => void = () => {},
): Promise<void> {
  const ids = await db.entriesV1.where({ linkedAccountId: source }).primaryKeys()
  const unfetched = await db.filesToDownloadV1.where({ linkedAccountId: source }).toArray()
  for (const [index, jId] of ids.entries()) {
    onProgress(index, ids.length)
    const entry = await db.entriesV1.get(jId)
    if (!entry) continue
    // A photo or a newer text that is still only on Google Drive would never follow its entry.
    const awaited = unfetched.find(({ name }) => name.startsWith(jId))
    if (awaited) throw new EntryNotMoved(entry, `The file ${awaited.name} is not here yet`)
    await moveEntry(entry, target).catch((error: unknown) => {
      throw new EntryNotMoved(entry, error)
    })
  }
  await clearEmptyJournal(source)
}
