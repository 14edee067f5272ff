import type { EntryV1, EntryV2 } from './records'

export const LOCAL_JOURNAL_ID = ''

/** How the first generation, and its files on Drive, store an absent coordinate or temperature. */
export const ABSENT_V1 = Number.MAX_VALUE

/** Sync and self-hosted drives use the second generation of every record. */
export function isSecondGeneration(linkedAccountId: string): boolean {
  return linkedAccountId.startsWith('sync-') || linkedAccountId.startsWith('self-')
}

export function isEntryV1(entry: EntryV1 | EntryV2): entry is EntryV1 {
  return 'jId' in entry
}

/** A stored coordinate or temperature of either generation, or null when it stands for none. */
export function measuredValue(value: number | null | undefined): number | null {
  return value && value < 1000 ? value : null
}
