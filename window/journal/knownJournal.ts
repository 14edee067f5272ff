import { Dexie } from 'dexie'
import type { EntryId } from './entries'
import { withTouched, type TouchedEntries } from './touchedEntries'

interface Readers<T> {
  whole(journal: string): Promise<T>
  /** Undefined when the whole has to be read. */
  changes(journal: string, before: T, changed: readonly EntryId[]): Promise<T | undefined>
}

/**
 * For what takes long to read of a whole journal. It is read once, and then only for the entries that
 * have been written since.
 */
export function knownJournal<T>(read: Readers<T>) {
  let known: { journal: string; answer: T } | undefined
  let touched: TouchedEntries = new Set()
  let reading: Promise<unknown> = Promise.resolve()

  // Dexie tells of every write, also of the sync worker's.
  Dexie.on.storagemutated.subscribe((changed) => {
    touched = withTouched(touched, changed)
  })

  async function follow(journal: string): Promise<T> {
    const changed = touched && [...touched]
    const before = known?.journal === journal ? known.answer : undefined
    touched = new Set()
    try {
      // An unsound row may have no place in the answer.
      const next =
        before && changed && (await read.changes(journal, before, changed).catch(() => undefined))
      const answer = next ?? (await read.whole(journal))
      known = { journal, answer }
      return answer
    } catch (error) {
      touched = null
      throw error
    }
  }

  return {
    /** Also while the answer is brought up to date. */
    isKnown: (journal: string): boolean => known?.journal === journal,
    ask(journal: string): Promise<T> {
      const answer = reading.then(() => follow(journal))
      reading = answer.catch(() => {})
      return answer
    },
  }
}
