import { accountFolder } from '@shared/fileAddresses'
import type { EntryV1, LinkedAccount } from '@shared/journal/records'
import { deleteUnusedTags } from '@shared/journal/tags'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { journalIsCopied } from '@window/services/copy/keepCopies'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { hostMediaStore } from '@window/services/host/mediaStore'
import {
  firstGenerationCopies,
  secondGenerationCopies,
  type EntryCopies,
  type Original,
} from './entryCopies'
import { copyIntoIncoming } from './fileMoves'

const COPIERS = {
  drive: firstGenerationCopies,
  sync: secondGenerationCopies,
  self: secondGenerationCopies,
}

/**
 * Each transaction waits for the disk, and for the open views to read the journal anew. But whoever
 * opens an entry meanwhile waits for the transaction.
 */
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

/** With their files as they are now. */
function readOriginals(ids: string[]): Promise<Original[]> {
  return db.transaction('r', db.entriesV1, db.mediaFilesV1, async () => {
    const entries = (await db.entriesV1.bulkGet(ids)).filter((entry) => entry !== undefined)
    const files = await Promise.all(
      entries.map(({ linkedAccountId, jId }) => mediaFilesOfEntryV1(db, linkedAccountId, jId)),
    )
    return entries.map((entry, index) => ({ entry, files: files[index]! }))
  })
}

/** Rejects when any is no longer what was copied. */
async function removeOriginals(originals: Original[]): Promise<void> {
  const ids = originals.map(({ entry }) => entry.jId)
  if (JSON.stringify(await readOriginals(ids)) !== JSON.stringify(originals)) {
    throw new Error(`An entry changed while it was being moved: ${ids.join()}`)
  }
  await db.entriesV1.bulkDelete(ids)
  const files = originals.flatMap((original) => original.files)
  await db.mediaFilesV1.bulkDelete(files.map(({ mId }) => mId))
  // Another device may bring its entry back, and Drive announces no file twice.
  await db.filesToDownloadV1.bulkAdd(
    files
      .filter(({ googleFId }) => googleFId)
      .map(({ linkedAccountId, googleFId, name, mimeType, version }) => {
        return { linkedAccountId, googleFId, name, mimeType, version, hasThumbnail: true }
      }),
  )
  const tagIds = new Set(originals.flatMap(({ entry }) => entry.tagWordIds))
  await deleteUnusedTags(db, 'V1', [...tagIds])
}

/** A photo or a newer text that is still only on Google Drive would never follow its entry. */
async function refuseUnfetched(originals: Original[]): Promise<void> {
  const journals = new Set(originals.map(({ entry }) => entry.linkedAccountId))
  const awaited = await db.filesToDownloadV1
    .where('linkedAccountId')
    .anyOf([...journals])
    .toArray()
  const file = awaited.find(({ name }) => originals.some(({ entry }) => name.startsWith(entry.jId)))
  if (file) throw new Error(`The file ${file.name} is not here yet`)
}

/** Files of different entries are copied side by side. */
async function copyFiles({ folder, renamed }: EntryCopies): Promise<void> {
  const uncopied = await Promise.all(
    renamed.map(async (files) => {
      for (const { file, name } of files) {
        const from = { prefixes: folderOf(file.linkedAccountId), name: file.name }
        if (!(await copyIntoIncoming(from, { prefixes: folder, name }))) return file.name
      }
      return undefined
    }),
  )
  const name = uncopied.find(Boolean)
  if (name) throw new Error(`The file ${name} could not be moved`)
}

async function deleteCopies({ folder, renamed }: EntryCopies): Promise<void> {
  const store = hostMediaStore()
  await Promise.all(renamed.flat().map(({ name }) => store.deleteIncoming(folder, name)))
}

async function deleteOriginalFiles(originals: Original[]): Promise<void> {
  if (!(await journalIsCopied())) return
  const store = hostMediaStore()
  const files = originals.flatMap((original) => original.files)
  await Promise.all(
    files.map(async ({ linkedAccountId, name }) => {
      const prefixes = folderOf(linkedAccountId)
      if (!(await store.deleteIncoming(prefixes, name))) await store.deleteStored(prefixes, name)
    }),
  )
}

/**
 * The files are in both journals while one transaction moves the rows, so no crash parts them. The next
 * entries need not wait for what is done in `cleaning`.
 */
async function moveTogether(
  originals: Original[],
  target: LinkedAccount,
  cleaning: Promise<void>[],
): Promise<void> {
  const { src, linkedAccountId } = target
  if (!src || !linkedAccountId) throw new Error('The target is not a journal')
  await refuseUnfetched(originals)
  const copies = await COPIERS[src](linkedAccountId, originals)
  try {
    await copyFiles(copies)
    await db.transaction('rw', db.tables, async () => {
      const isLinked = (await db.linkedAccounts.where({ linkedAccountId }).count()) > 0
      if (!isLinked) throw new Error('The target is no longer linked')
      await copies.addRows()
      await removeOriginals(originals)
    })
  } catch (error) {
    await deleteCopies(copies)
    throw error
  }
  cleaning.push(deleteOriginalFiles(originals))
}

/** Where one of several cannot be moved, each goes alone, and the first that fails is named. */
async function moveEntries(
  ids: string[],
  target: LinkedAccount,
  cleaning: Promise<void>[],
): Promise<void> {
  const originals = await readOriginals(ids)
  const [first] = originals
  if (!first) return
  try {
    await moveTogether(originals, target, cleaning)
  } catch (error) {
    if (ids.length === 1) throw new EntryNotMoved(first.entry, error)
    for (const id of ids) await moveEntries([id], target, cleaning)
  }
}

/**
 * Leaves everything alone when an entry was written meanwhile. What was deleted before still has to go from
 * Google Drive.
 */
async function clearEmptyJournal(linkedAccountId: string): Promise<void> {
  if (!(await journalIsCopied())) return
  const tables = [db.mediaFilesV1, db.tagWordsV1]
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
  const cleaning: Promise<void>[] = []
  try {
    for (let from = 0; from < ids.length; from += MOST_TOGETHER) {
      onProgress(from, ids.length)
      await moveEntries(ids.slice(from, from + MOST_TOGETHER), target, cleaning)
    }
  } finally {
    await Promise.all(cleaning)
  }
  await clearEmptyJournal(source)
}
