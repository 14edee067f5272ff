import type { Day } from '@window/journal/dateLabels'
import { idsOfDays } from '@window/journal/queries'
import { db } from '@window/services/database'

/** The ids of a first-generation journal's entries, oldest first. With tags, of those that have at least one of them. */
export async function entriesToExport(
  linkedAccountId: string,
  [first, last]: [Day, Day],
  tagIds: number[],
): Promise<string[]> {
  const ids = (await idsOfDays(linkedAccountId, first, last)).map(String)
  if (tagIds.length === 0) return ids
  const tagged = new Set(await db.entriesV1.where('tagWordIds').anyOf(tagIds).primaryKeys())
  return ids.filter((id) => tagged.has(id))
}
