/*
 * Checks that a repeated search reads only the entries written since it was last answered. It
 * saves entries into an in-memory IndexedDB and watches which ids are asked of the table.
 */
import 'fake-indexeddb/auto'
import { createMediaStore } from '@shared/journal/mediaStore'
import { saveEntryV1 } from '@shared/journal/v1/entries'
import { db } from '@window/services/database'
import { Dexie } from 'dexie'
import { expect, test, vi } from 'vitest'
import { answerSearch } from './searchAnswers'
import { parseCriteria } from './searchEntries'

const files = createMediaStore(async () => true)

test('an earlier search looks only at what was written since, unless it was given up', async () => {
  const save = (day: number, text: string) => {
    const entryDate = new Date(Date.UTC(2024, 0, day))
    return saveEntryV1(db, '', null, { entryDate, text, type: 'html', tags: [] }, files)
  }
  const tea = parseCriteria({ query: 'tea' })
  const first = await save(1, 'Tea')
  await save(2, 'Rum')
  // The aborted call returns nothing and keeps no ids, so the next one must search the whole
  // journal.
  expect(await answerSearch('', tea, { signal: AbortSignal.abort() })).toEqual([])
  expect(await answerSearch('', tea)).toEqual([first])

  await answerSearch('', parseCriteria({ query: 'rum' }))
  // Spied on only now, so that the reads of the first searches do not count.
  const read = vi.spyOn(db.entriesV1, 'bulkGet')
  // As the page does, which hears of the write before anyone else.
  const answer = new Promise((resolve) => {
    const searchOnce = () => {
      Dexie.on.storagemutated.unsubscribe(searchOnce)
      resolve(answerSearch('', tea))
    }
    Dexie.on.storagemutated.subscribe(searchOnce)
  })
  const last = await save(3, 'Green tea')
  expect(await answer).toEqual([last, first])
  // Flattened twice, the calls become a plain list of ids; `first` is in the answer without having
  // been read.
  expect(read.mock.calls.flat(2)).not.toContain(first)
})
