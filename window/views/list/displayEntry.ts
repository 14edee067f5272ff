import type { EntryV2 } from '@shared/journal/records'

type Shown = 'linkedAccountId' | 'dateOfJournal' | 'timezone' | 'previewText' | 'type'

/** An entry that is shown as the sync service described it, and not stored. */
export interface DisplayEntryV2 extends Pick<EntryV2, Shown>, Partial<Omit<EntryV2, 'id' | Shown>> {
  id: string
  remoteDisplayOnly: true
}
