import { db } from '@window/services/database'
import { Dexie, type ObservabilitySet } from 'dexie'
import { onScopeDispose } from 'vue'

/**
 * Tells when an entry of any journal has been written or deleted. For long answers, of which a live
 * query would remember every row.
 */
export function useEntryChanges(onChange: () => void): void {
  function follow(changed: ObservabilitySet): void {
    const isEntry = (part: string) => part === 'all' || part.startsWith(`idb://${db.name}/entries`)
    if (Object.keys(changed).some(isEntry)) Dexie.ignoreTransaction(onChange)
  }
  Dexie.on.storagemutated.subscribe(follow)
  onScopeDispose(() => Dexie.on.storagemutated.unsubscribe(follow))
}
