import type { EntryId } from './entries'
import { timelineIds } from './queries'
import { timelineOrder } from './timelineOrder'
import { useEntriesAnswer } from './useEntriesAnswer'

/** The first screen is painted from the newest entries, however long the journal is. */
const FIRST_PAGE = 40

/** The selected journal's entries, newest first; only the first of them until all are wanted. */
export function useTimelineIds(areAllWanted: () => boolean = () => true) {
  return useEntriesAnswer<readonly EntryId[]>(
    (journal) =>
      areAllWanted() || timelineOrder.isKnown(journal)
        ? timelineOrder.ask(journal)
        : timelineIds(journal, FIRST_PAGE),
    [areAllWanted],
  )
}
