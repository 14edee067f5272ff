import { sentimentLevel } from '@shared/journal/display'
import { isSecondGeneration } from '@shared/journal/generation'
import { db } from '@window/services/database'
import type { LocationQuery } from 'vue-router'
import { activityOf, entriesTable, entryIdOf } from '../journal/entries'
import type { Entry, EntryId } from '../journal/entries'
import { newestEntries, timelineIds } from '../journal/queries'
import { phrasePattern, plainText } from './plainText'

/** Every kind of condition must hold; within a list, any one value does. */
export interface SearchCriteria {
  text: string
  favourite: boolean
  tags: string[]
  activities: number[]
  sentiments: number[]
}

const FIRST_BATCH = 100
const BATCH = 250
/** So that the database reads on while a batch is being matched. */
const READERS = 3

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
  return tags
    .filter(({ id, externalId }) => keys.some((key) => key === externalId || key === `local:${id}`))
    .map(({ id }) => id)
}

function matcher(criteria: SearchCriteria, tagIds: number[]): (entry: Entry) => boolean {
  const { text, favourite, tags, activities, sentiments } = criteria
  const levels = sentiments.map(sentimentLevel)
  const phrase = phrasePattern(text)
  return (entry) =>
    (!favourite || entry.favourite) &&
    (tags.length === 0 || entry.tagWordIds.some((id) => tagIds.includes(id))) &&
    (activities.length === 0 || activities.includes(activityOf(entry))) &&
    (levels.length === 0 || levels.includes(sentimentLevel(entry.sentiment))) &&
    (!text || phrase.test(plainText(entry.text ?? entry.previewText, entry.type)))
}

/** Rows are far faster to read by runs of their own keys than through an index. */
function keyRanges(ids: EntryId[]): { from: EntryId; to: EntryId }[] {
  const keys = ids.toSorted((a, b) => (a < b ? -1 : 1))
  return keys.flatMap((from, index) =>
    index % BATCH === 0 ? { from, to: keys[Math.min(index + BATCH, keys.length) - 1] ?? from } : [],
  )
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
  const matches = matcher(criteria, await localTagIds(journal, criteria.tags))
  const first = (await newestEntries(journal, FIRST_BATCH)).filter(matches)
  if (first.length > 0) await onFirst?.(first.map(entryIdOf))

  const ids = await timelineIds(journal)
  const found = new Set<EntryId>()
  const ranges = keyRanges(ids)

  async function readRanges(): Promise<void> {
    for (let range = ranges.pop(); range && !signal?.aborted; range = ranges.pop()) {
      const rows = entriesTable(journal).where(':id').between(range.from, range.to, true, true)
      for (const entry of await rows.toArray()) if (matches(entry)) found.add(entryIdOf(entry))
    }
  }

  await Promise.all(Array.from({ length: READERS }, readRanges))
  return ids.filter((id) => found.has(id))
}
