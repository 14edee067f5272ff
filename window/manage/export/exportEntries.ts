import type { EntryV1 } from '@shared/journal/records'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { db } from '@window/services/database'
import type { ExportEntryBundle } from './exportDocument'

/** Oldest first. With tags, the entries that have at least one of them. */
export async function entriesBetween(
  linkedAccountId: string,
  { start, end }: { start: number; end: number },
  tagIds: number[],
): Promise<EntryV1[]> {
  const entries = await db.entriesV1
    .where('[linkedAccountId+dateOfJournal]')
    .between([linkedAccountId, start], [linkedAccountId, end], true, true)
    .toArray()
  if (tagIds.length === 0) return entries
  return entries.filter(({ tagWordIds }) => tagWordIds.some((id) => tagIds.includes(id)))
}

export function loadExportMedia(entries: EntryV1[]): Promise<ExportEntryBundle[]> {
  return Promise.all(
    entries.map(async (entryV1) => ({
      entryV1,
      mediaFilesV1: await mediaFilesOfEntryV1(db, entryV1.linkedAccountId, entryV1.jId),
    })),
  )
}
