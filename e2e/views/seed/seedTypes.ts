import type { EntryInput } from '@shared/journal/records'

/** An entry to seed: of type "html", in UTC and without tags unless it says otherwise. */
export interface SeedEntry extends Partial<Omit<EntryInput, 'entryDate'>> {
  /** Anything that `new Date` reads. */
  date: string | number
  /** Paths of files on this computer. */
  media?: string[]
}

export type SeedFunction = (journal: string, entries: SeedEntry[]) => Promise<(string | number)[]>
