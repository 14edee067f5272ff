import { sentimentLevel } from '@shared/journal/display'
import { isSecondGeneration } from '@shared/journal/generation'
import { activityOf, entriesTable, entryIdOf } from '@window/journal/entries'
import type { Entry, EntryId } from '@window/journal/entries'
import { newestEntries } from '@window/journal/queries'
import { timelineOrder } from '@window/journal/timelineOrder'
import { db } from '@window/services/database'
import { cmp, Dexie, type IndexableType } from 'dexie'
import type { LocationQuery } from 'vue-router'
import { phraseFinder } from './plainText'
import { isTagAmong } from './searchAddress'

/** Every kind of condition must hold; within a list, any one value does. */
export interface SearchCriteria {
  text: string
  favourite: boolean
  tags: string[]
  activities: number[]
  sentiments: number[]
}

const FIRST_BATCH = 50
const BATCH = 200

export function parseCriteria(query: LocationQuery): SearchCriteria {
  const value = (key: string) => String(query[key] ?? '')
  const list = (key: string) => value(key).split(',').filter(Boolean)
  return {
    text: value('query').trim(),
    favourite: value('favourite') === 'true',
    tags: list('tags'),
    activities: list('activity').map(Number),
    sentiments: list('sentiment').map(Number),
  }
}

async function localTagIds(linkedAccountId: string, keys: string[]): Promise<number[]> {
  if (!isSecondGeneration(linkedAccountId)) return keys.map(Number)
  const tags = await db.tagWordsV2.where({ linkedAccountId }).toArray()
  return tags.filter((tag) => isTagAmong(keys, tag, true)).map(({ id }) => id)
}

async function idsWithTags(journal: string, tagIds: number[]): Promise<EntryId[]> {
  // One request for each tag; for several together the database would be asked entry by entry.
  const found = await Promise.all(
    tagIds.map((id) => entriesTable(journal).where('tagWordIds').equals(id).primaryKeys()),
  )
  return [...new Set(found.flat())]
}

function matcher(criteria: SearchCriteria, tagIds: number[]): (entry: Entry) => boolean {
  const { text, favourite, tags, activities, sentiments } = criteria
  const levels = sentiments.map(sentimentLevel)
  const holdsPhrase = phraseFinder(text)
  return (entry) =>
    (!favourite || entry.favourite) &&
    (tags.length === 0 || entry.tagWordIds.some((id) => tagIds.includes(id))) &&
    (activities.length === 0 || activities.includes(activityOf(entry))) &&
    (levels.length === 0 || levels.includes(sentimentLevel(entry.sentiment))) &&
    (!text ||
      holdsPhrase(entry.text ?? entry.previewText, entry.type) ||
      holdsPhrase(entry.address, 'html'))
}

const asksOnlyForTags = ({ text, favourite, activities, sentiments }: SearchCriteria) =>
  !text && !favourite && activities.length + sentiments.length === 0

async function visitEntries(
  journal: string,
  ids: EntryId[],
  visit: (entry: Entry) => void,
  signal?: AbortSignal,
) {
  for (let from = 0; from < ids.length && !signal?.aborted; from += BATCH) {
    const rows = await entriesTable(journal).bulkGet(ids.slice(from, from + BATCH))
    for (const entry of rows) if (entry) visit(entry)
  }
}

/**
 * Visits the table's rows, some twice. Rows are far faster to read by their own keys than through
 * an index, and with a reader at each end the database works while a batch is being visited.
 */
async function scanEntries(journal: string, visit: (entry: Entry) => void, signal?: AbortSignal) {
  const edges: Record<'low' | 'high', IndexableType> = { low: Dexie.minKey, high: Dexie.maxKey }

  async function readFrom(edge: keyof typeof edges): Promise<void> {
    while (!signal?.aborted && cmp(edges.low, edges.high) < 0) {
      const unread = entriesTable(journal).where(':id').between(edges.low, edges.high, false, false)
      const rows = await (edge === 'low' ? unread : unread.reverse()).limit(BATCH).toArray()
      const last = rows.at(-1)
      if (!last) return
      edges[edge] = entryIdOf(last)
      rows.forEach(visit)
    }
  }

  await Promise.all([readFrom('low'), readFrom('high')])
}

interface SearchOptions {
  /** Gets the matches among the newest entries, which are the head of the whole answer. */
  onFirst?: (ids: EntryId[]) => unknown
  signal?: AbortSignal
}

/** The ids of the matching entries, newest first. */
export async function searchEntries(
  journal: string,
  criteria: SearchCriteria,
  { onFirst, signal }: SearchOptions = {},
): Promise<EntryId[]> {
  const tagIds = await localTagIds(journal, criteria.tags)
  const matches = matcher(criteria, tagIds)
  if (onFirst) {
    const first = (await newestEntries(journal, FIRST_BATCH)).filter(matches)
    if (first.length > 0) await onFirst(first.map(entryIdOf))
  }

  const tagged = criteria.tags.length > 0 && (await idsWithTags(journal, tagIds))
  const inOrder = async (found: Set<EntryId>) =>
    (await timelineOrder.ask(journal)).filter((id) => found.has(id))
  if (tagged && asksOnlyForTags(criteria)) return inOrder(new Set(tagged))

  const found = new Set<EntryId>()
  const keepMatch = (entry: Entry) => {
    if (entry.linkedAccountId === journal && matches(entry)) found.add(entryIdOf(entry))
  }
  if (tagged) await visitEntries(journal, tagged, keepMatch, signal)
  else await scanEntries(journal, keepMatch, signal)
  return inOrder(found)
}
