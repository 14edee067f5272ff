import { readEntry, tablesAround, withRowDetails } from '@window/journal/entries'
import type { DetailedEntry, EntryId } from '@window/journal/entries'
import { db } from '@window/services/database'
import { useLiveQuery } from '@window/services/useLiveQuery'
import { computed, ref, shallowRef, watch } from 'vue'
import { useReaderPlace } from './readerPlaces'

const PAGE_SIZE = 12

function readEntries(ids: EntryId[]): Promise<Map<EntryId, DetailedEntry | null>> {
  return db.transaction('r', tablesAround(ids[0]), async () => {
    const entries = await Promise.all(ids.map((id) => readEntry(id, withRowDetails)))
    return new Map(ids.map((id, index) => [id, entries[index] ?? null]))
  })
}

/**
 * Keeps the pages of a long list that are near the screen, and only those, read and live. `keys` is the
 * list as it is to be drawn. Until the list is known, that is the part of it which the reader last saw.
 */
export function useEntryPages(ids: () => readonly EntryId[] | undefined) {
  const range = ref({ first: 0, last: 0 })
  const lastSeen = shallowRef<readonly EntryId[]>([])
  const keys = shallowRef<readonly EntryId[]>([])
  /** What `keys` will be once its rows are read. */
  const next = shallowRef<readonly EntryId[]>([])
  useReaderPlace<readonly EntryId[]>(
    'rows',
    () => (ids() ? keys.value.slice(range.value.first, range.value.last + 1) : lastSeen.value),
    (rows = [], isNewJournal) => {
      lastSeen.value = rows
      // The entries of another generation are read from other tables.
      if (isNewJournal) keys.value = next.value = rows
    },
  )
  const listed = () => ids() ?? lastSeen.value
  keys.value = next.value = listed()

  function nearScreen(list: readonly EntryId[]): readonly EntryId[] {
    const ahead = PAGE_SIZE / 2
    const firstPage = Math.floor(Math.max(0, range.value.first - ahead) / PAGE_SIZE)
    const lastPage = Math.floor((range.value.last + ahead) / PAGE_SIZE)
    return list.slice(firstPage * PAGE_SIZE, (lastPage + 1) * PAGE_SIZE)
  }

  const wanted = computed<EntryId[]>((previous) => {
    const now = [...new Set([...nearScreen(next.value), ...nearScreen(keys.value)])]
    const isSame = previous?.length === now.length && now.every((id, at) => id === previous[at])
    return isSame ? previous : now
  })
  const entries = useLiveQuery(() => readEntries(wanted.value), null, [wanted])

  // A sync in order of date pushes all drawn rows out of sight several times a second. They stay until
  // those in their place are read, or the list would be blank half of the time.
  watch([listed, entries], ([latest, read]) => {
    const { first, last } = range.value
    const isRead = (list: readonly EntryId[]) =>
      list.slice(first, last + 1).every((id) => read?.has(id))
    if (keys.value === lastSeen.value || isRead(latest)) keys.value = next.value = latest
    else if (isRead(next.value)) [keys.value, next.value] = [next.value, latest]
  })

  function showRange(first: number, last: number): void {
    range.value = { first, last }
  }

  return { keys, entries, showRange }
}
