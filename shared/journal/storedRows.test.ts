/*
 * Writes malformed values past the save function and checks what the database gives back. Each
 * test saves an entry into a fresh journal first, so the row is sound until the test spoils it or
 * the input itself is too long.
 */
import { expect, test } from 'vitest'
import type { EntryV2 } from './records'
import { emptyJournal, input } from './testing/fixture'
import { saveEntryV2 } from './v2/entries'

test('a row that holds the wrong types is read by the right ones', async () => {
  const { db, files } = emptyJournal()
  const id = await saveEntryV2(db, 'sync-1', null, input(), files)
  const odd: object = {
    text: 2024,
    previewText: undefined,
    lat: '46.2',
    lng: 'east',
    address: null,
  }
  await db.entriesV2.update(id, odd as Partial<EntryV2>)
  // The number 2024 becomes its digits and '46.2' is parsed, while 'east' is no number and ends as
  // null.
  const sound = { id, text: '2024', previewText: '', lat: 46.2, lng: null, address: '' }
  expect(await db.entriesV2.get(id)).toMatchObject(sound)
  expect(await db.entriesV2.where({ linkedAccountId: 'sync-1' }).toArray()).toMatchObject([sound])
  // A missing row has to pass through the reader as undefined, without a look at its fields.
  expect(await db.entriesV2.get(-1)).toBeUndefined()
})

test('a tag and an address without end are cut, and the tag is found again', async () => {
  const { db, files } = emptyJournal()
  // An emoji takes two UTF-16 units, so the first one fills units 1000 and 1001. The expected 999
  // letters show that it is dropped whole, not halved.
  const long = `${'a'.repeat(999)}${'😀'.repeat(100_000)}`
  const entry = input({ tags: [long], address: long })
  const first = await saveEntryV2(db, 'sync-1', null, entry, files)
  // The second save must look for the cut title. With the full one it would miss the stored tag
  // and add another.
  await saveEntryV2(db, 'sync-1', null, entry, files)
  expect(await db.tagWordsV2.toArray()).toMatchObject([{ title: 'a'.repeat(999) }])
  expect(await db.entriesV2.get(first)).toMatchObject({ address: 'a'.repeat(999) })
})
