/*
 * Gives a live list of tags that starts empty and is loaded again when another journal is
 * selected.
 */
import { useMainStore } from '@window/services/mainStore'
import { useLiveQuery } from '@window/services/useLiveQuery'
import { tagsOfJournal, type SearchableTag } from '@window/views/journal/entries'

/** The selected journal's tags, by name. */
export function useJournalTags() {
  const store = useMainStore()

  async function loadDrawerTags(): Promise<SearchableTag[]> {
    const tags = await tagsOfJournal(store.selectedLinkedAccountId)
    // The comparison is by character code, not by locale: 'Zoo' comes before 'apple'. Equal names
    // give 0 and keep their order.
    return tags.sort((one, other) => (one.name < other.name ? -1 : Number(one.name > other.name)))
  }

  return useLiveQuery(loadDrawerTags, [], [() => store.selectedLinkedAccountId])
}
