import { useMainStore } from '@window/services/mainStore'
import { shallowRef, watch, type ShallowRef } from 'vue'
import type { EntryId } from './entries'
import { timelineIds } from './queries'
import { isOrderKnown, orderedIds } from './timelineOrder'
import { useEntryChanges } from './useEntryChanges'

/** The first screen is painted from the newest entries, however long the journal is. */
const FIRST_PAGE = 40

/** The selected journal's entries, newest first; only the first of them until all are wanted. */
export function useTimelineIds(
  areAllWanted: () => boolean = () => true,
): Readonly<ShallowRef<readonly EntryId[] | undefined>> {
  const store = useMainStore()
  const ids = shallowRef<readonly EntryId[]>()
  let [asked, shown] = [0, 0]

  async function read(): Promise<void> {
    const turn = ++asked
    const journal = store.selectedLinkedAccountId
    const isWhole = areAllWanted() || isOrderKnown(journal)
    try {
      const found = await (isWhole ? orderedIds(journal) : timelineIds(journal, FIRST_PAGE))
      if (turn < shown || journal !== store.selectedLinkedAccountId) return
      shown = turn
      ids.value = found
    } catch (error) {
      console.error('Timeline:', error)
    }
  }

  watch([() => store.selectedLinkedAccountId, areAllWanted], read, { immediate: true })
  useEntryChanges(() => void read())
  return ids
}
