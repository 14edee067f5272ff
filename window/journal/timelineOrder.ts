import { db } from '@window/services/database'
import { cmp, Dexie, RangeSet, type ObservabilitySet } from 'dexie'
import type { EntryId } from './entries'
import { placeAgain, timelineIds } from './queries'

/** When more entries have changed, reading all ids again is faster than asking where each belongs. */
const FEW = 40

let known: { journal: string; ids: readonly EntryId[] } | undefined
/** The entries that were written since; null when they are too many. */
let touched: EntryId[] | null = []
let reading: Promise<unknown> = Promise.resolve()

function touchedIn(changed: ObservabilitySet): EntryId[] | null {
  if (changed.all) return null
  const ranges = ['entriesV1', 'entriesV2'].flatMap((table) => {
    const part = changed[`idb://${db.name}/${table}/`]
    return part ? [...RangeSet(part)] : []
  })
  const isList = ranges.every(({ from, to }) => cmp(from, to) === 0)
  return isList ? ranges.map(({ from }) => from as EntryId) : null
}

// Dexie tells of every write, also of the sync worker's.
Dexie.on.storagemutated.subscribe((changed) => {
  const ids = touchedIn(changed)
  touched = touched && ids && touched.length + ids.length <= FEW ? [...touched, ...ids] : null
})

export const isOrderKnown = (journal: string): boolean => known?.journal === journal

async function read(journal: string): Promise<readonly EntryId[]> {
  const changed = touched
  touched = []
  const before = known?.journal === journal ? known.ids : undefined
  known = undefined
  // An entry without a sound date has no place.
  const placed =
    before && changed && (await placeAgain(journal, before, changed).catch(() => undefined))
  const ids = placed ?? (await timelineIds(journal))
  known = { journal, ids }
  return ids
}

/**
 * All of the journal's entries, newest first. Reading the ids of a long journal takes long, so they
 * are read once, and then only the places of those that have changed.
 */
export function orderedIds(journal: string): Promise<readonly EntryId[]> {
  const answer = reading.then(() => read(journal))
  reading = answer.catch(() => {})
  return answer
}
