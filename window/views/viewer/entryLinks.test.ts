/*
 * Checks that a link still leads to its entry after the entry has changed its id, table or date.
 * The first import puts an in-memory IndexedDB in place, so it has to precede the database module.
 * Both entry tables are emptied before each test, as they share one database.
 */
import 'fake-indexeddb/auto'
import { newEntryV1Id } from '@shared/journal/ids'
import { input } from '@shared/journal/testing/fixture'
import { addEntryV1 } from '@shared/journal/v1/entries'
import { convertEntriesV1ToV2 } from '@shared/journal/v2/entries'
import { db } from '@window/services/database'
import { beforeEach, expect, test } from 'vitest'
import { entryLink, findLinkedEntry } from './entryLinks'

const entryDate = new Date(2024, 0, 1)
/**
 * Stored only where a test passes it to `restore`; until then the link points to an id that is in
 * no table.
 */
const linked = newEntryV1Id(entryDate)
const link = `rideva://view/default/${linked}`
/**
 * Without an argument, each call makes a new id for the same date, as the ambiguous case needs.
 */
const restore = async (jId = newEntryV1Id(entryDate)) =>
  addEntryV1(db, '', jId, input({ entryDate })).then(() => jId)

beforeEach(() => Promise.all([db.entriesV1.clear(), db.entriesV2.clear()]))

test('a link finds the entry that an archive has brought back, unless several could be it', async () => {
  const restored = await restore()
  expect(await findLinkedEntry(link)).toBe(restored)
  await restore()
  expect(await findLinkedEntry(link)).toBeUndefined()
  // The exact id wins, although three entries now share the date.
  await restore(linked)
  expect(await findLinkedEntry(link)).toBe(linked)
  expect(await findLinkedEntry('rideva://view/default/a')).toBeUndefined()
})

test('a link finds an entry that was moved into a drive, and dated anew there', async () => {
  await restore(linked)
  const [id = 0] = await convertEntriesV1ToV2(db, 'sync-a', await db.entriesV1.toArray(), [linked])
  await db.entriesV1.clear()
  // The new date rules out a match by date, so only the alias can lead to the entry.
  await db.entriesV2.update(id, { dateOfJournal: new Date().toISOString() })
  expect(await findLinkedEntry(link)).toBe(id)
})

test('a link to an entry that was not sent yet means the same one on another computer', async () => {
  await restore(linked)
  const [id = 0] = await convertEntriesV1ToV2(db, 'sync-a', await db.entriesV1.toArray())
  const entry = (await db.entriesV2.get(id))!
  const copied = entryLink(entry)
  expect(await findLinkedEntry(copied)).toBe(id)
  await db.entriesV2.update(id, { alias: 'other' })
  // Plays the other computer: the alias now belongs to a record with another local id, while the
  // old local id belongs to a different entry. Finding `id + 1` shows that the link carries the
  // alias.
  await db.entriesV2.add({ ...entry, id: id + 1, externalId: 'sent' })
  expect(await findLinkedEntry(copied)).toBe(id + 1)
})
