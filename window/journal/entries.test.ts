/*
 * Checks against an in-memory IndexedDB how a journal's files are read and how many tags a list
 * row loads. The first import has to stay ahead of the database's, because Dexie picks up the
 * global `indexedDB` when it loads.
 */
import 'fake-indexeddb/auto'
import type { EntryV1, MediaFileV1 } from '@shared/journal/records'
import { db } from '@window/services/database'
import { expect, test } from 'vitest'
import { mediaIdOf, mediaOfJournal, withDetails, withRowDetails } from './entries'

test('a long journal’s files are read in parts: each once, no others, the oldest first', async () => {
  // The 2000 rows fill two parts exactly, so a third, empty read ends the loop. Since 7 and 2000
  // share no factor, no id repeats, yet ids and dates run differently: index 300 gets id 100.
  const files = Array.from({ length: 2000 }, (_, index) => ({
    mId: `${(index * 7) % 2000}`,
    linkedAccountId: '',
    uploadDate: new Date(index),
  }))
  const other = { ...files[0]!, mId: 'other', linkedAccountId: 'drive-1' }
  await db.mediaFilesV1.bulkAdd([...files.toReversed(), other] as MediaFileV1[])
  expect((await mediaOfJournal('')).map(mediaIdOf)).toEqual(files.map(({ mId }) => mId))
  expect(await mediaOfJournal('drive-1')).toHaveLength(1)
  expect(await mediaOfJournal('drive-2')).toEqual([])
})

test('a row reads only the tags that it has a place for, and keeps those of its entry', async () => {
  const titles = Array.from({ length: 60 }, (_, index) => `tag ${index}`)
  const rows = titles.map((titleLower) => ({ linkedAccountId: '', titleLower }))
  const tagWordIds = await db.tagWordsV1.bulkAdd(rows, { allKeys: true })
  const entry = { jId: 'entry', linkedAccountId: '', tagWordIds } as EntryV1
  const row = await withRowDetails(entry)
  expect(row.tags.map(({ name }) => name)).toEqual(titles.slice(0, 50))
  expect(row.entry.tagWordIds).toHaveLength(60)
  expect((await withDetails(entry)).tags).toHaveLength(60)
})
