/*
 * Keeps a journal's media files grouped by entry, read whole once and then patched. Written file
 * rows lead back to their entries, and only those entries have their files read again.
 */
import { mediaIdOf, mediaOfJournal, mediaTable, mediaWithId, type EntryId } from './entries'
import { knownJournal } from './knownJournal'
import type { MediaFile } from './tiles/mediaSources'

type FilesByEntry = ReadonlyMap<EntryId, readonly MediaFile[]>

async function readFiles(journal: string): Promise<FilesByEntry> {
  const byEntry = new Map<EntryId, MediaFile[]>()
  for (const file of await mediaOfJournal(journal)) {
    byEntry.set(file.jId, [...(byEntry.get(file.jId) ?? []), file])
  }
  return byEntry
}

async function readAgain(
  journal: string,
  before: FilesByEntry,
  changed: readonly EntryId[],
): Promise<FilesByEntry> {
  if (changed.length === 0) return before
  const isChanged = new Set(changed)
  const rows = await mediaTable(journal).bulkGet([...changed])
  const entries = new Set(rows.flatMap((row) => row?.jId ?? []))
  // A deleted row no longer names its entry, and a moved one names only its new one, so the
  // earlier answer tells which entry lost the file.
  for (const [id, files] of before) {
    if (files.some((file) => isChanged.has(mediaIdOf(file)))) entries.add(id)
  }
  // A copy, so whoever holds the earlier answer does not see it change.
  const after = new Map(before)
  for (const id of entries) after.set(id, await mediaWithId(journal, id))
  return after
}

/** The files of all of the journal's entries. */
export const entryMedia = knownJournal<FilesByEntry>({
  tables: ['mediaFilesV1', 'mediaFilesV2'],
  whole: readFiles,
  changes: readAgain,
})
