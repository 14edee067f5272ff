import { db } from '@window/services/database'
import { cmp, RangeSet, type ObservabilitySet } from 'dexie'
import type { EntryId } from './entries'

/** When more entries have changed, reading everything again is faster than asking for each. */
const FEW = 100

/** The entries that have been written since something was read; null when they are too many. */
export type TouchedEntries = ReadonlySet<EntryId> | null

function touchedIn(changed: ObservabilitySet): EntryId[] | null {
  if (changed.all) return null
  const ranges = ['entriesV1', 'entriesV2'].flatMap((table) => {
    const part = changed[`idb://${db.name}/${table}/`]
    return part ? [...RangeSet(part)] : []
  })
  const isList = ranges.every(({ from, to }) => cmp(from, to) === 0)
  return isList ? ranges.map(({ from }) => from as EntryId) : null
}

export function withTouched(before: TouchedEntries, changed: ObservabilitySet): TouchedEntries {
  const ids = before && touchedIn(changed)
  const all = before && ids && new Set([...before, ...ids])
  return all && all.size <= FEW ? all : null
}
