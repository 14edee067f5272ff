import { Dexie } from 'dexie'
import type { EntryId } from './entries'
import { withTouched, type TouchedEntries } from './touchedEntries'

interface Readers<T> {
  /** Those whose rows are read; the entries' by default. */
  tables?: string[]
  whole(journal: string): Promise<T>
  /** Undefined when the whole has to be read. */
  changes(journal: string, before: T, changed: readonly EntryId[]): Promise<T | undefined>
}

interface Known<T> {
  answer: T | undefined
  /** Since the answer was read. */
  touched: TouchedEntries
}

/**
 * For what takes long to read of a whole journal. It is read once, and then only for the entries that
 * have been written since.
 */
export function knownJournal<T>(read: Readers<T>) {
  const known = new Map<string, Known<T>>()
  let reading: Promise<unknown> = Promise.resolve()

  // Dexie tells of every write, also of the sync worker's.
  Dexie.on.storagemutated.subscribe((changed) => {
    for (const journal of known.values())
      journal.touched = withTouched(journal.touched, changed, read.tables)
  })

  async function follow(journal: string): Promise<T> {
    const { answer: before, touched = null } = known.get(journal) ?? {}
    const latest: Known<T> = { answer: before, touched: new Set() }
    known.set(journal, latest)
    try {
      // An unsound row may have no place in the answer.
      const next =
        before &&
        touched &&
        (await read.changes(journal, before, [...touched]).catch(() => undefined))
      return (latest.answer = next ?? (await read.whole(journal)))
    } catch (error) {
      latest.touched = null
      throw error
    }
  }

  return {
    /** Also while the answer is brought up to date. */
    isKnown: (journal: string): boolean => known.get(journal)?.answer !== undefined,
    ask(journal: string): Promise<T> {
      const answer = reading.then(() => follow(journal))
      reading = answer.catch(() => {})
      return answer
    },
  }
}
