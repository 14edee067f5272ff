import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { Dexie, type ObservabilitySet, type Table } from 'dexie'
import { onScopeDispose } from 'vue'
import { entriesTable } from './entries'

/**
 * Tells when an entry of the selected journal, or of another in the same table, has been written or
 * deleted, or a row of the other tables given. For long answers, of which a live query would remember
 * every row.
 */
export function useEntryChanges(
  onChange: (changed: ObservabilitySet) => void,
  tablesOf = (journal: string): Table[] => [entriesTable(journal)],
): void {
  const store = useMainStore()

  function follow(changed: ObservabilitySet): void {
    const tables = tablesOf(store.selectedLinkedAccountId)
    const parts = ['all', ...tables.map(({ name }) => `idb://${db.name}/${name}/`)]
    const isFollowed = (part: string) => parts.some((start) => part.startsWith(start))
    if (Object.keys(changed).some(isFollowed)) Dexie.ignoreTransaction(() => onChange(changed))
  }
  Dexie.on.storagemutated.subscribe(follow)
  onScopeDispose(() => Dexie.on.storagemutated.unsubscribe(follow))
}
