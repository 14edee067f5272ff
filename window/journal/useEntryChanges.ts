import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { Dexie, type ObservabilitySet } from 'dexie'
import { onScopeDispose } from 'vue'
import { entriesTable } from './entries'

/**
 * Tells when an entry of the selected journal, or of another in the same table, has been written or
 * deleted. For long answers, of which a live query would remember every row.
 */
export function useEntryChanges(onChange: (changed: ObservabilitySet) => void): void {
  const store = useMainStore()

  function follow(changed: ObservabilitySet): void {
    const { name } = entriesTable(store.selectedLinkedAccountId)
    const isEntry = (part: string) => part === 'all' || part.startsWith(`idb://${db.name}/${name}/`)
    if (Object.keys(changed).some(isEntry)) Dexie.ignoreTransaction(() => onChange(changed))
  }
  Dexie.on.storagemutated.subscribe(follow)
  onScopeDispose(() => Dexie.on.storagemutated.unsubscribe(follow))
}
