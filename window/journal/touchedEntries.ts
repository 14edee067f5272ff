import { db } from '@window/services/database'
import { cmp, RangeSet, type ObservabilitySet } from 'dexie'
import type { EntryId } from './entries'

/** When more entries have changed, reading everything again is faster than asking for each. */
const FEW = 100

const ENTRIES = ['entriesV1', 'entriesV2']

/** The entries that have been written since something was read; null when they are too many. */
export type TouchedEntries = ReadonlySet<EntryId> | null

function touchedIn(changed: ObservabilitySet, tables: readonly string[]): EntryId[] | null {
  if (changed.all) return null
  const ranges = tables.flatMap((table) => {
    const part = changed[`idb://${db.name}/${table}/`]
    return part ? [...RangeSet(part)] : []
  })
  const isList = ranges.every(({ from, to }) => cmp(from, to) === 0)
  return isList ? ranges.map(({ from }) => from as EntryId) : null
}

/** Of other tables than the entries', it gives the rows that have been written. */
export function withTouched(
  before: TouchedEntries,
  changed: ObservabilitySet,
  tables = ENTRIES,
): TouchedEntries {
  const ids = before && touchedIn(changed, tables)
  const all = before && ids && new Set([...before, ...ids])
  return all && all.size <= FEW ? all : null
}
