import { SyncState } from '@shared/journal/enums'
import type { EntryV2, MediaFileV2, TrashV2 } from '@shared/journal/records'
import { isAsSent, isSetBack, lostByServer } from '@shared/journal/standing'
import { tagTitlesV2 } from '@shared/journal/tags'
import {
  deleteMediaContentV2,
  largestMediaFileV2Variant,
  mediaFilesOfEntryV2,
  typeOfVariant,
} from '@shared/journal/v2/media'
import type { RemoteEntry, RemoteFile, RemoteTag } from '../../clients/wire'
import type { AfterCommit, JournalRun } from '../journalRun'

/**
 * An entry stays NOT_SYNCED until its media are uploaded as well. Its text is not sent again
 * meanwhile: if a photo never fits into the drive, every run would overwrite other devices' edits.
 */
export function hasUnsentEdit(entry: EntryV2): boolean {
  return entry.synced === SyncState.NOT_SYNCED && !(entry.externalId && isAsSent(entry))
}

/** A deletion that has been waiting for this record's id gets it, and can then be sent. */
export async function isTrashed(
  { db, linkedAccountId }: Pick<JournalRun, 'db' | 'linkedAccountId'>,
  type: TrashV2['type'],
  { id: externalId, alias }: RemoteEntry | RemoteFile,
): Promise<boolean> {
  const keys = [externalId, ''].map((id) => [linkedAccountId, id])
  const found = await Promise.all(
    keys.map((key) => db.trashesV2.where('[linkedAccountId+externalId]').equals(key).toArray()),
  )
  const row = found
    .flat()
    .find((row) => row.type === type && (row.externalId || row.alias === alias))
  if (row && !row.externalId) await db.trashesV2.update(row.id, { externalId })
  return Boolean(row)
}

/**
 * An entry's rows of a server's file. One that was uploaded here may not have learnt its id yet. An
 * entry can have thousands of files, so none of them reads all the others.
 */
export async function rowsOfFile(
  { db, linkedAccountId }: JournalRun,
  jId: number,
  { id, alias }: Pick<RemoteFile, 'id' | 'alias'>,
): Promise<MediaFileV2[]> {
  const rowsWith = (externalId: string) =>
    db.mediaFilesV2.where({ linkedAccountId, jId, externalId })
  const unnamed = rowsWith('').and((file) => file.alias === alias)
  return [...(await rowsWith(id).toArray()), ...(await unnamed.toArray())]
}

export async function dropFiles(run: JournalRun, files: MediaFileV2[], afterCommit: AfterCommit) {
  for (const file of files) {
    await run.db.mediaFilesV2.delete(file.id)
    afterCommit(() => deleteMediaContentV2(file, run.files))
  }
}

/**
 * Makes unsent files of those that the server has deleted with their entry. What was fetched of them to be
 * shown may be all that is left.
 */
export async function takeBackFiles(run: JournalRun, files: MediaFileV2[]): Promise<void> {
  for (const file of files) {
    const { id, externalId, alias, fileName } = file
    const original = externalId && (await largestMediaFileV2Variant(file, run.files))
    if (!original) continue
    const type = typeOfVariant(file, original.name)
    const name = `external-${externalId}${type.ext}`
    const isCopied = await run.askStore('copyPersistedFile', {
      prefixesFrom: ['thumbnailFiles', ...original.prefixes],
      prefixesTo: ['incomingFiles', 'mediaFilesV2', run.linkedAccountId],
      nameFrom: original.name,
      nameTo: name,
    })
    if (!isCopied) continue
    // By the alias, the server knows that two devices bring back the same file.
    const names = { alias: alias ?? fileName, fileName: name }
    await run.db.mediaFilesV2.update(id, { externalId: '', uploaded: 0, ...names, ...type })
  }
}

/** Whether the server has lost something of the entry. It may have lost more then. */
export async function findSetBack(
  run: JournalRun,
  local: EntryV2 | undefined,
  remote: RemoteEntry,
): Promise<boolean> {
  const isFound = local?.text != null && isSetBack(local, remote.uploadIds)
  if (isFound) await run.saveState({ wasSetBack: true })
  return isFound
}

/** Has an entry sent again that the server has lost. Of its photos, what is still here stays. */
export async function sendLostEntry(run: JournalRun, entry: EntryV2): Promise<void> {
  const { db, linkedAccountId } = run
  await db.entriesV2.update(entry.id, lostByServer(entry, await tagTitlesV2(db, entry)))
  await db.mediaFilesV2
    .where({ linkedAccountId, jId: entry.id, externalId: '' })
    .modify({ uploaded: 0 })
}

/**
 * Forgets the server's copy of an entry, which has been deleted. The alias stays: when two devices
 * bring the entry back, it is how the server knows that they mean the same one.
 */
export async function detachFromServer(run: JournalRun, id: number, afterCommit: AfterCommit) {
  const { db, linkedAccountId } = run
  await db.entriesV2.update(id, { externalId: '', version: -1, lastUploadId: undefined })
  const files = await mediaFilesOfEntryV2(db, linkedAccountId, id)
  const goneWithEntry = files.filter((file) => file.externalId)
  await dropFiles(run, goneWithEntry, afterCommit)
  await db.mediaFilesV2.where({ linkedAccountId, jId: id }).modify({ uploaded: 0 })
}

/** Also where a change here is based on the tag: it would else count as removed, and another as added. */
async function renameTag(
  { db, linkedAccountId }: JournalRun,
  id: number,
  from: string,
  to: string,
) {
  await db.tagWordsV2.update(id, { title: to })
  await db.entriesV2
    .where({ linkedAccountId, synced: SyncState.NOT_SYNCED })
    .and(({ seen }) => Boolean(seen?.some(({ tags }) => tags.includes(from))))
    .modify(({ seen = [] }) => {
      for (const content of seen) {
        content.tags = content.tags.map((title) => (title === from ? to : title))
      }
    })
}

/**
 * Learns the id of a tag that an unanswered upload has made, and that was renamed before anybody here
 * knew it: of the tags that were sent, it is the one that the server does not list.
 */
export async function findRenamedTag(
  { db, linkedAccountId }: JournalRun,
  sent: readonly string[],
  tags: readonly RemoteTag[],
) {
  const [renamed, ...others] = tags.filter(({ name }) => !sent.includes(name))
  const title = sent.find((title) => !tags.some(({ name }) => name === title))
  if (!renamed || !title || others.length > 0 || tags.length !== sent.length) return
  const isKnown = await db.tagWordsV2.get({ linkedAccountId, externalId: renamed.id })
  const namesakes = await db.tagWordsV2.where({ linkedAccountId, title }).toArray()
  const unnamed = namesakes.find((row) => !row.externalId)
  if (unnamed && !isKnown) await db.tagWordsV2.update(unnamed.id, { externalId: renamed.id })
}

/**
 * The row of a server's tag, under the name that it has there. One of that title that was made here
 * gets the server's id.
 */
export async function matchTag(run: JournalRun, tag: RemoteTag) {
  const { db, linkedAccountId } = run
  const known = await db.tagWordsV2.get({ linkedAccountId, externalId: tag.id })
  if (known && known.title !== tag.name) await renameTag(run, known.id, known.title, tag.name)
  if (known) return known
  const namesakes = await db.tagWordsV2.where({ linkedAccountId, title: tag.name }).toArray()
  const unnamed = namesakes.find((row) => !row.externalId)
  if (unnamed) await db.tagWordsV2.update(unnamed.id, { externalId: tag.id })
  return unnamed
}
