import { LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'

/**
 * Settings from a backup may name a journal that is not here, which would look like an empty local one. They
 * stay as they are: the journal, too, may be brought back.
 */
export async function leaveMissingJournal(): Promise<void> {
  const store = useMainStore()
  // The service's list settles it for those who are signed in.
  if (store.user || store.selectedLinkedAccountId === LOCAL_JOURNAL_ID) return
  const journals = await db.linkedAccounts.toArray()
  const isHere = journals.some((row) => row.linkedAccountId === store.selectedLinkedAccountId)
  if (!isHere) store.selectedLinkedAccountId = LOCAL_JOURNAL_ID
}
