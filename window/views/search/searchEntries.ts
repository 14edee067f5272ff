import { sentimentLevel } from '@shared/journal/display'
import { isSecondGeneration } from '@shared/journal/generation'
import { activityOf, entriesTable, entryIdOf, tagsOfJournal } from '@window/journal/entries'
import type { Entry, EntryId } from '@window/journal/entries'
import { newestEntries } from '@window/journal/queries'
import { timelineOrder } from '@window/journal/timelineOrder'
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

/** Leaves out what names a tag of another journal, as the address does while the journal is switched. */
async function localTagIds(journal: string, keys: string[]): Promise<number[]> {
  if (keys.length === 0) return []
  const tags = await tagsOfJournal(journal)
  return tags
    .filter((tag) => isTagAmong(keys, tag, isSecondGeneration(journal)))
    .map(({ id }) => id)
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

export interface SearchOptions {
  /** Gets the matches so far, which are the head of the whole answer, each time that they have doubled. */
  onFound?: (ids: EntryId[]) => unknown
  signal?: AbortSignal
}

/** The ids of the matching entries, newest first. */
export async function searchEntries(
  journal: string,
  criteria: SearchCriteria,
  { onFound, signal }: SearchOptions = {},
): Promise<readonly EntryId[]> {
  // Side by side: while a sync writes, each further request would wait for another of its turns.
  const [tagIds, newest] = await Promise.all([
    localTagIds(journal, criteria.tags),
    // The order of a whole journal may be yet to be read.
    onFound ? newestEntries(journal, FIRST_BATCH) : [],
  ])
  const matches = matcher(criteria, tagIds)
  const first = newest.filter(matches)
  if (first.length > 0) await onFound?.(first.map(entryIdOf))

  const tagged = criteria.tags.length > 0 && new Set(await idsWithTags(journal, tagIds))
  const order = await timelineOrder.ask(journal)
  const ids = tagged ? order.filter((id) => tagged.has(id)) : order
  if (asksOnlyForTags(criteria)) return ids

  const found: EntryId[] = []
  let shown = 0
  const read = (from: number) => entriesTable(journal).bulkGet(ids.slice(from, from + BATCH))
  let reading = read(0)
  for (let from = 0; from < ids.length && !signal?.aborted; from += BATCH) {
    const rows = await reading
    // The database works while this batch is looked through.
    reading = read(from + BATCH)
    const matching = rows.filter((entry) => entry !== undefined).filter(matches)
    found.push(...matching.map(entryIdOf))
    if (matching.length > 0 && found.length >= 2 * shown) {
      shown = found.length
      await onFound?.([...found])
    }
  }
  return found
}

/** The whole answer after these entries have been written or deleted, without a look at the others. */
export async function searchAgain(
  journal: string,
  criteria: SearchCriteria,
  before: readonly EntryId[],
  changed: readonly EntryId[],
): Promise<readonly EntryId[]> {
  const matches = matcher(criteria, await localTagIds(journal, criteria.tags))
  const found = new Set(before)
  const rows = await entriesTable(journal).bulkGet([...changed])
  for (const [at, id] of changed.entries()) {
    const row = rows[at]
    if (row?.linkedAccountId === journal && matches(row)) found.add(id)
    else found.delete(id)
  }
  return (await timelineOrder.ask(journal)).filter((id) => found.has(id))
}
