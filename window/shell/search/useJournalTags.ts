import { isSecondGeneration } from '@shared/journal/generation'
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { useLiveQuery } from '@window/services/useLiveQuery'
import type { SearchableTag } from './useSearch'

/** The selected journal's tags, by name. */
export function useJournalTags() {
  const store = useMainStore()

  async function loadDrawerTags(): Promise<SearchableTag[]> {
    const linkedAccountId = store.selectedLinkedAccountId
    if (isSecondGeneration(linkedAccountId)) {
      const rows = await db.tagWordsV2.where({ linkedAccountId }).sortBy('title')
      return rows.map((tag) => ({ ...tag, name: tag.title }))
    }
    const rows = await db.tagWordsV1.where({ linkedAccountId }).sortBy('titleLower')
    return rows.map((tag) => ({ ...tag, name: tag.titleLower }))
  }

  return useLiveQuery(loadDrawerTags, [], [() => store.selectedLinkedAccountId])
}
