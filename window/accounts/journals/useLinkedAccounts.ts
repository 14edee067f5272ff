/*
 * Gives components the linked accounts and the selected one, both of which follow changes in the
 * database and the store. `selected` is undefined while no account matches, as with the local
 * journal.
 */
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { useLiveQuery } from '@window/services/useLiveQuery'
import { computed } from 'vue'

export function useLinkedAccounts() {
  const store = useMainStore()
  /** Sync drives, then self-hosted drives, then Google Drive journals. */
  const accounts = useLiveQuery(() => db.linkedAccounts.orderBy('src').reverse().toArray(), [])
  const selected = computed(() =>
    accounts.value.find((account) => account.linkedAccountId === store.selectedLinkedAccountId),
  )
  return { accounts, selected }
}
