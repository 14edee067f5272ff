import { readEntry, tablesAround, type DetailedEntry, type EntryId } from '@window/journal/entries'
import { db } from '@window/services/database'
import { useLiveQuery } from '@window/services/useLiveQuery'
import { computed, ref } from 'vue'

const PAGE_SIZE = 12

function readEntries(ids: EntryId[]): Promise<Map<EntryId, DetailedEntry | null>> {
  return db.transaction('r', tablesAround(ids[0]), async () => {
    const entries = await Promise.all(ids.map(readEntry))
    return new Map(ids.map((id, index) => [id, entries[index] ?? null]))
  })
}

/** Keeps the pages of a long list that are near the screen, and only those, read and live. */
export function useEntryPages(ids: () => readonly EntryId[]) {
  const firstPage = ref(0)
  const lastPage = ref(0)

  const wanted = computed<EntryId[]>((previous) => {
    const next = ids().slice(firstPage.value * PAGE_SIZE, (lastPage.value + 1) * PAGE_SIZE)
    const isSame = previous?.length === next.length && next.every((id, at) => id === previous[at])
    return isSame ? previous : next
  })

  function showRange(first: number, last: number): void {
    const ahead = PAGE_SIZE / 2
    firstPage.value = Math.floor(Math.max(0, first - ahead) / PAGE_SIZE)
    lastPage.value = Math.floor((last + ahead) / PAGE_SIZE)
  }

  return { entries: useLiveQuery(() => readEntries(wanted.value), null, [wanted]), showRange }
}
