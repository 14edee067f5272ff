import { db } from '@window/services/database'
import { cmp, Dexie, RangeSet, type ObservabilitySet } from 'dexie'
import type { EntryId } from './entries'

/** When more entries have changed, reading everything again is faster than asking for each. */
const FEW = 100

function touchedIn(changed: ObservabilitySet): EntryId[] | null {
  if (changed.all) return null
  const ranges = ['entriesV1', 'entriesV2'].flatMap((table) => {
    const part = changed[`idb://${db.name}/${table}/`]
    return part ? [...RangeSet(part)] : []
  })
  const isList = ranges.every(({ from, to }) => cmp(from, to) === 0)
  return isList ? ranges.map(({ from }) => from as EntryId) : null
}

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
  /** The entries that were written since; null when they are too many. */
  let touched: Set<EntryId> | null = new Set()
  let reading: Promise<unknown> = Promise.resolve()

  // Dexie tells of every write, also of the sync worker's.
  Dexie.on.storagemutated.subscribe((changed) => {
    const ids = touchedIn(changed)
    const all = touched && ids && new Set([...touched, ...ids])
    touched = all && all.size <= FEW ? all : null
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
