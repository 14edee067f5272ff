import { accountFolder } from '@shared/fileAddresses'
import type { EntryV1, LinkedAccount, MediaFileV1 } from '@shared/journal/records'
import { deleteUnusedTags } from '@shared/journal/tags'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { firstGenerationCopy, secondGenerationCopy, type EntryCopy } from './entryCopies'
import { copyIntoIncoming } from './fileMoves'
import { rememberMove } from './whereabouts'

const COPIERS = {
  drive: firstGenerationCopy,
  sync: secondGenerationCopy,
  self: secondGenerationCopy,
}

/** Each transaction waits for the disk, and for the open views to read the journal anew. */
const MOST_TOGETHER = 25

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

/** A photo or a newer text that is still only on Google Drive would never follow its entry. */
async function refuseUnfetched({ linkedAccountId, jId }: EntryV1): Promise<void> {
  const awaited = await db.filesToDownloadV1
    .where({ linkedAccountId })
    .and(({ name }) => name.startsWith(jId))
    .first()
  if (awaited) throw new Error(`The file ${awaited.name} is not here yet`)
}

/** The files are in both journals while one transaction moves the rows, so no crash parts them. */
async function moveTogether(entries: EntryV1[], target: LinkedAccount): Promise<void> {
  if (!target.src || !target.linkedAccountId) throw new Error('The target is not a journal')
  const store = hostMediaStore()
  const moves: (EntryCopy & { entry: EntryV1; files: MediaFileV1[] })[] = []
  try {
    for (const entry of entries) {
      await refuseUnfetched(entry)
      const prefixes = folderOf(entry.linkedAccountId)
      const files = await mediaFilesOfEntryV1(db, entry.linkedAccountId, entry.jId)
      const copy = COPIERS[target.src](target.linkedAccountId, entry, files)
      moves.push({ ...copy, entry, files })
      for (const { file, name } of copy.renamed) {
        const from = { prefixes, name: file.name }
        const copied = await copyIntoIncoming(from, { prefixes: copy.folder, name })
        if (!copied) throw new Error(`The file ${file.name} could not be moved`)
      }
    }
    const ids = await db.transaction('rw', db.tables, async () => {
      const added = []
      for (const { entry, files, addRows } of moves) {
        added.push(await addRows())
        await removeOriginal(entry, files)
      }
      return added
    })
    for (const [index, { entry, renamed }] of moves.entries()) {
      const fileNames = new Map(renamed.map(({ file, name }) => [file.mId, name]))
      const { linkedAccountId } = target
      rememberMove(entry.jId, { linkedAccountId, id: ids[index]!, fileNames })
    }
  } catch (error) {
    for (const { folder, renamed } of moves) {
      for (const { name } of renamed) await store.deleteIncoming(folder, name)
    }
    throw error
  }
  for (const { linkedAccountId, name } of moves.flatMap(({ files }) => files)) {
    const prefixes = folderOf(linkedAccountId)
    if (!(await store.deleteIncoming(prefixes, name))) await store.deleteStored(prefixes, name)
  }
}

/** Where one of several cannot be moved, each goes alone, and the first that fails is named. */
async function moveEntries(ids: string[], target: LinkedAccount): Promise<void> {
  const entries = (await db.entriesV1.bulkGet(ids)).filter((entry) => entry !== undefined)
  const [entry] = entries
  if (!entry) return
  try {
    await moveTogether(entries, target)
  } catch (error) {
    if (ids.length === 1) throw new EntryNotMoved(entry, error)
    for (const id of ids) await moveEntries([id], target)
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
 * Moves a first-generation journal. At the first failure it rejects, and every entry is then whole
 * in one of the two journals.
 */
export async function moveJournal(
  source: string,
  target: LinkedAccount,
  onProgress: (moved: number, total: number) => void = () => {},
): Promise<void> {
  const ids = await db.entriesV1.where({ linkedAccountId: source }).primaryKeys()
  const media = await db.mediaFilesV1.where({ linkedAccountId: source }).toArray()
  const illustrated = new Set(media.map(({ jId }) => jId))
  let together: string[] = []
  for (const [index, jId] of ids.entries()) {
    together.push(jId)
    const isLast = index === ids.length - 1
    // A crash leaves copies of no more than one entry's files behind.
    if (together.length < MOST_TOGETHER && !illustrated.has(jId) && !isLast) continue
    onProgress(index + 1 - together.length, ids.length)
    await moveEntries(together, target)
    together = []
  }
  await clearEmptyJournal(source)
}
