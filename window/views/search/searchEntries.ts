import { sentimentLevel } from '@shared/journal/display'
import { isSecondGeneration } from '@shared/journal/generation'
import { db } from '@window/services/database'
import type { LocationQuery } from 'vue-router'
import { activityOf, entriesTable, entryIdOf, instantOf } from '../journal/entries'
import type { Entry, EntryId } from '../journal/entries'
import { newestEntries } from '../journal/queries'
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
const BATCH = 500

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

interface SearchOptions {
  /** Gets the matches among the newest entries, which are the head of the whole answer. */
  onFirst?: (ids: EntryId[]) => void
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
  if (first.length > 0) onFirst?.(first.map(entryIdOf))

  // In key order, which is far faster to read than an index; and a batch ahead of the matching.
  const table = entriesTable(journal)
  const readAfter = (id: EntryId) => table.where(':id').above(id).limit(BATCH).toArray()
  const found: { id: EntryId; instant: number }[] = []
  let batch = await readAfter(-Infinity)
  for (let last = batch.at(-1); last && !signal?.aborted; last = batch.at(-1)) {
    const next = readAfter(entryIdOf(last))
    for (const entry of batch) {
      if (entry.linkedAccountId !== journal || !matches(entry)) continue
      found.push({ id: entryIdOf(entry), instant: instantOf(entry) })
    }
    batch = await next
  }
  return found
    .sort((a, b) => a.instant - b.instant)
    .map(({ id }) => id)
    .reverse()
}
