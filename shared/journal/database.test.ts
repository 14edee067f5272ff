/*
 * Fills a version 3 database that indexes `text`, then opens it as a JournalDatabase, whose
 * version 4 must keep both rows and drop that index.
 */
import 'fake-indexeddb/auto'
import { Dexie } from 'dexie'
import { expect, test } from 'vitest'
import { JournalDatabase } from './database'

test('a journal of an earlier release keeps its entries, and no whole text as a key', async () => {
  const earlier = new Dexie('main')
  earlier.version(3).stores({ entriesV1: 'jId, text', entriesV2: '++id, text' })
  await earlier.table('entriesV1').add({ jId: 'a', text: 'first' })
  await earlier.table('entriesV2').add({ text: 'second' })
  earlier.close()

  const db = new JournalDatabase()
  expect(await db.entriesV1.toArray()).toMatchObject([{ jId: 'a', text: 'first' }])
  expect(await db.entriesV2.toArray()).toMatchObject([{ id: 1, text: 'second' }])
  // The reads above have opened the database and so run the upgrade; without an open connection
  // there would be no indexes to list.
  const stored = db.backendDB().transaction(['entriesV1', 'entriesV2'])
  for (const table of ['entriesV1', 'entriesV2'])
    expect([...stored.objectStore(table).indexNames]).not.toContain('text')
})
