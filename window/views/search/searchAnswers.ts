import type { EntryId } from '@window/journal/entries'
import { withTouched, type TouchedEntries } from '@window/journal/touchedEntries'
import { Dexie } from 'dexie'
import { searchAgain, searchEntries } from './searchEntries'
import type { SearchCriteria, SearchOptions } from './searchEntries'

const MOST_ANSWERS = 10

interface Answer {
  /** Missing until the whole journal has been searched. */
  ids?: readonly EntryId[]
  /** What has been written since the search began. */
  touched: TouchedEntries
}

const answers = new Map<string, Answer>()

// Dexie tells of every write, also of the sync worker's.
Dexie.on.storagemutated.subscribe((changed) => {
  for (const answer of answers.values()) answer.touched = withTouched(answer.touched, changed)
})

/**
 * As `searchEntries`. One of the latest searches, to which a reader comes back, only looks through the
 * entries that have been written since.
 */
export async function answerSearch(
  journal: string,
  criteria: SearchCriteria,
  options: SearchOptions = {},
): Promise<readonly EntryId[]> {
  const name = JSON.stringify([journal, criteria])
  // Of a write that has led to this search, the subscription above may hear a little later.
  await Promise.resolve()
  const before = answers.get(name)
  const answer: Answer = { touched: new Set() }
  answers.delete(name)
  answers.set(name, answer)
  const [oldest] = answers.keys()
  if (answers.size > MOST_ANSWERS) answers.delete(oldest!)

  if (before?.ids && before.touched) {
    answer.ids = await searchAgain(journal, criteria, before.ids, [...before.touched])
    return answer.ids
  }
  const found = await searchEntries(journal, criteria, options)
  if (!options.signal?.aborted) answer.ids = found
  return found
}
