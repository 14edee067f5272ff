import { useMainStore } from '@window/services/mainStore'
import { shallowRef, watch, type ShallowRef, type WatchSource } from 'vue'
import { useEntryChanges } from './useEntryChanges'

/**
 * The latest answer of the selected journal, which is asked again after each change of an entry. For long
 * answers, of which a live query would remember every row.
 */
export function useEntriesAnswer<T>(
  ask: (journal: string) => Promise<T>,
  sources: WatchSource[] = [],
): Readonly<ShallowRef<T | undefined>> {
  const store = useMainStore()
  const latest = shallowRef<T>()
  let [asked, shown] = [0, 0]

  async function follow(): Promise<void> {
    const turn = ++asked
    const journal = store.selectedLinkedAccountId
    try {
      const answer = await ask(journal)
      if (turn < shown || journal !== store.selectedLinkedAccountId) return
      shown = turn
      latest.value = answer
    } catch (error) {
      console.error('Entries:', error)
    }
  }

  watch([() => store.selectedLinkedAccountId, ...sources], follow, { immediate: true })
  useEntryChanges(() => void follow())
  return latest
}
