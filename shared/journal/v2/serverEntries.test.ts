/*
 * Runs one set of tests against both upsert functions, which differ only in the key that holds a
 * record's id. The helpers build server records under that key, and the tests follow them into the
 * entry, tag and media tables, both as new rows and as updates of existing ones.
 */
import { describe, expect, test } from 'vitest'
import { tagTitlesV2 } from '../tags'
import { emptyJournal, input } from '../testing/fixture'
import { saveEntryV2 } from './entries'
import { upsertEntryV2FromSelfHosted, upsertEntryV2FromSync } from './serverEntries'

const DRIVE = 'sync-1'
/**
 * Half an hour before the new year in UTC, but already 2025 in Paris, so the year token reveals
 * whether the entry's timezone was applied.
 */
const DATE = '2024-12-31T23:30:00.000Z'

describe.each([
  ['id', upsertEntryV2FromSync],
  ['_id', upsertEntryV2FromSelfHosted],
])('a server that names records by %s', (idKey, upsert) => {
  const dates = { dateOfJournal: DATE, updatedAt: DATE }
  // An empty name also gives an empty id, which the test of empty ids relies on.
  const tag = (name: string) => ({ [idKey]: name && `tag-${name}`, name })
  const file = (id: string) => ({
    [idKey]: id,
    fileMetadataDate: DATE,
    createdAt: DATE,
    mimeType: 'image/png',
    ext: '.png',
  })
  const entry = (id: string, tags: string[]) => ({ [idKey]: id, ...dates, tags: tags.map(tag) })

  test('an entry without an id is not taken over', async () => {
    expect(await upsert(emptyJournal().db, DRIVE, null, dates)).toBeNull()
  })

  test('an entry arrives without text, then in full with other tags', async () => {
    const { db } = emptyJournal()
    const first = { ...entry('e', ['only', 'shared']), files: ['a', 'b'].map(file) }
    expect(await upsert(db, DRIVE, null, { ...first, timezone: 'Europe/Paris' })).toBe(true)
    // A second entry with the tag `shared` keeps that tag in use when the first entry drops it.
    await upsert(db, DRIVE, null, entry('other', ['shared']))
    const row = await db.entriesV2.get({ externalId: 'e' })
    const media = await db.mediaFilesV2.toArray()
    expect(row).toMatchObject({ text: null, synced: -1, version: 0, yearToken: 2025, alias: null })
    expect(media).toMatchObject([
      { jId: row?.id, fileName: 'external-a.png', position: 0, uploaded: 1 },
      { jId: row?.id, fileName: 'external-b.png', position: 1, uploaded: 1 },
    ])

    // An empty text still counts as text, so `synced` goes from -1 to 1. No timezone is sent this
    // time, which moves the year token back to 2024. The empty file list must not remove the
    // media, since an update ignores files.
    await upsert(db, DRIVE, row, { ...entry('e', ['new']), text: '', version: 2, files: [] })

    const updated = await db.entriesV2.get({ externalId: 'e' })
    expect(updated).toMatchObject({ id: row?.id, text: '', synced: 1, version: 2, yearToken: 2024 })
    expect(await tagTitlesV2(db, updated!)).toEqual(['new'])
    // Both old tags were dropped from the entry, but only `only` has no user left.
    expect((await db.tagWordsV2.toArray()).map((it) => it.title)).toEqual(['shared', 'new'])
    expect(await db.mediaFilesV2.toArray()).toEqual(media)
  })

  test('a file keeps its position when one before it is still on its way', async () => {
    const { db } = emptyJournal()
    // The file is first in the list, at index 0, but the position it brings along wins.
    await upsert(db, DRIVE, null, { ...entry('e', []), files: [{ ...file('b'), position: 1 }] })
    expect(await db.mediaFilesV2.toArray()).toMatchObject([{ position: 1 }])
  })

  test('an empty id never matches a row that is not uploaded yet', async () => {
    const { db, files } = emptyJournal()
    const id = await saveEntryV2(db, DRIVE, null, input({ tags: ['mine'] }), files, {
      added: ['mine.png'],
    })
    // Looked up by their empty ids, this tag and file could match the local ones, and `mine.png`
    // would move to the wrong entry.
    await upsert(db, DRIVE, null, { ...entry('e', ['']), files: [file('')] })
    expect(await db.entriesV2.get({ externalId: 'e' })).toMatchObject({ tagWordIds: [] })
    expect(await db.mediaFilesV2.toArray()).toMatchObject([{ jId: id, fileName: 'mine.png' }])
  })

  test('an update does not bring back a row deleted meanwhile', async () => {
    const { db } = emptyJournal()
    await upsert(db, DRIVE, null, entry('e', []))
    const [row] = await db.entriesV2.toArray()
    await db.entriesV2.clear()
    // `row` is now stale. The upsert reads it again inside its transaction and answers false;
    // writing the stale copy would recreate the entry under its old id.
    expect(await upsert(db, DRIVE, row, entry('e', []))).toBe(false)
    expect(await db.entriesV2.count()).toBe(0)
  })
})
