/*
 * Feeds a live query with the selected journal's tags, sorted by `compareTitles`.
 */
import { compareTitles } from '@window/journal/compareTitles'
import { tagsOfJournal, type SearchableTag } from '@window/journal/entries'
import { useMainStore } from '@window/services/mainStore'
import { useLiveQuery } from '@window/services/useLiveQuery'

/** The selected journal's tags, by name. */
export function useJournalTags() {
  const store = useMainStore()

  async function loadDrawerTags(): Promise<SearchableTag[]> {
    const tags = await tagsOfJournal(store.selectedLinkedAccountId)
    return tags.sort((one, other) => compareTitles(one.name, other.name))
  }

  // The selection lives in the store and not in the database, so it is passed as a source of its
  // own for a switch of journal.
  return useLiveQuery(loadDrawerTags, [], [() => store.selectedLinkedAccountId])
}
