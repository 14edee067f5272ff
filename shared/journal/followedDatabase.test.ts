/*
 * Tests what FollowedDatabase adds to Dexie against an in-memory IndexedDB. The first test replays
 * the reported changes into a map and compares it with the tables; the others look at what Dexie's
 * live queries keep in its cache and what they are told of a write. Each test opens a database
 * under its own name, so no rows pass between them.
 */
import 'fake-indexeddb/auto'
import { Dexie, liveQuery } from 'dexie'
import { expect, test, vi } from 'vitest'
import { createCodec } from '../structuredText'
import { FollowedDatabase } from './followedDatabase'

test('the saved changes hold every row as the transactions left it', async () => {
  const db = new FollowedDatabase('followed')
  db.version(1).stores({ named: 'name', numbered: '++id', outside: '++' })
  const [named, numbered, outside] = [db.table('named'), db.table('numbered'), db.table('outside')]
  // A copy built from the changes alone: a null text removes the row, any other is decoded and
  // replaces it.
  const rows = new Map<string, unknown>()
  const ids: number[] = []
  db.onSaved = (change) => {
    ids.push(change.id)
    for (const [table, key, text] of change.rows) {
      if (text === null) rows.delete(`${table} ${key}`)
      else rows.set(`${table} ${key}`, createCodec().decode(text))
    }
  }

  const later = { name: 'a', date: new Date(5) }
  await db.transaction('rw', named, numbered, async () => {
    await named.bulkAdd([later, { name: 'b' }, { name: 'c' }, { name: 'd' }])
    // Altered after the write but before the commit. The change must still hold the date 5, as the
    // table does, and not 6.
    later.date = new Date(6)
    await numbered.bulkPut([{ text: 'one' }, { text: 'two' }])
  })
  // This table's keys are not part of its rows, so a change has to bring them along. After `clear`
  // below, none of these rows may be left in the copy.
  await outside.bulkAdd([{ text: 'x' }, { text: 'y' }])
  await numbered.where('id').above(1).modify({ text: 'changed' })
  await named.update('b', { text: 'new' })
  await named.delete('c')
  await named.where('name').above('c').delete()
  await outside.clear()
  // The rejection rolls the `clear` back. If its deletions were reported all the same, "a" and "b"
  // would be missing from the copy.
  await db
    .transaction('rw', named, () => named.clear().then(() => Promise.reject()))
    .catch(() => {})

  expect(Object.fromEntries(rows)).toEqual({
    'named a': { name: 'a', date: new Date(5) },
    'named b': { name: 'b', text: 'new' },
    'numbered 1': { id: 1, text: 'one' },
    'numbered 2': { id: 2, text: 'changed' },
  })
  expect(await numbered.toArray()).toEqual([rows.get('numbered 1'), rows.get('numbered 2')])
  // The last change reported bears the highest number stored in `changes`.
  expect(ids.at(-1)).toBe((await db.table('changes').toCollection().primaryKeys()).at(-1))
})

test('what a live query reads after it was given up is not kept', async () => {
  const db = new FollowedDatabase('observed')
  db.version(1).stores({ rows: 'id, group' })
  await db.table('rows').bulkAdd([{ id: 1, group: 'a' }])
  const read = await new Promise((resolve) => {
    // The first `await` lets `subscribe` return, so that `subscription` is set when it is used.
    // The second read then runs with no subscriber left, and its result must not stay in the
    // cache.
    const subscription = liveQuery(async () => {
      await db.table('rows').get(1)
      subscription.unsubscribe()
      resolve(await db.table('rows').where({ group: 'a' }).toArray())
    }).subscribe(() => {})
  })
  expect(read).toHaveLength(1)
  expect(Object.keys(Dexie.cache)).toEqual([])
})

test('live queries are not told the texts that are written, which each would keep until it runs again', async () => {
  const db = new FollowedDatabase('told')
  db.version(1).stores({ rows: 'id, group, text, previewText' })
  const rows = db.table('rows')
  const told = vi.fn()
  Dexie.on('storagemutated', told)
  await rows.add({ id: 1, group: 'a', text: 'first words', previewText: 'first' })
  await rows.update(1, { group: 'b', text: 'other words', previewText: 'other' })
  Dexie.on.storagemutated.unsubscribe(told)
  // The new group must be told, or queries by group would miss the update.
  expect(JSON.stringify(told.mock.calls)).toContain('"b"')
  expect(JSON.stringify(told.mock.calls)).not.toMatch(/first|other/)
  // The index on `text` itself still has to follow the write.
  expect(await rows.orderBy('text').keys()).toEqual(['other words'])
})
