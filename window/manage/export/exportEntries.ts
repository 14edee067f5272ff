import { isEntryV1 } from '@shared/journal/generation'
import type { EntryV1 } from '@shared/journal/records'
import type { Day } from '@window/journal/dateLabels'
import { entriesOfDays } from '@window/journal/queries'

/** Oldest first. With tags, the entries that have at least one of them. */
export async function entriesToExport(
  linkedAccountId: string,
  [first, last]: [Day, Day],
  tagIds: number[],
): Promise<EntryV1[]> {
  const entries = (await entriesOfDays(linkedAccountId, first, last)).filter(isEntryV1)
  return entries.filter(
    ({ tagWordIds }) => tagIds.length === 0 || tagWordIds.some((id) => tagIds.includes(id)),
  )
}
