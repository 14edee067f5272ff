import { useMainStore } from '@window/services/mainStore'
import { useLiveQuery } from '@window/services/useLiveQuery'
import type { WatchSource } from 'vue'

/** A live query of the selected journal; undefined until its first answer. */
export function useJournalQuery<T>(
  query: (journal: string) => T | Promise<T>,
  sources: WatchSource[] = [],
) {
  const store = useMainStore()
  const journal = () => store.selectedLinkedAccountId
  return useLiveQuery(async () => query(journal()), undefined, [journal, ...sources])
}
