/*
 * Saves entries whose instants and time zones disagree about the day, then takes the order of
 * `timelineIds` as the measure for the day, month, newest, gallery and search queries. Each must
 * return the same entries in the same order, ties included.
 */
import 'fake-indexeddb/auto'
import { createMediaStore } from '@shared/journal/mediaStore'
import { saveEntryV1 } from '@shared/journal/v1/entries'
import { saveEntryV2 } from '@shared/journal/v2/entries'
import { dayKey, dayOf, parseDayKey } from '@window/journal/dateLabels'
import { entriesTable, entryIdOf } from '@window/journal/entries'
import { entriesOfMonth, idsOfDay, newestEntries, timelineIds } from '@window/journal/queries'
import { db } from '@window/services/database'
import { expect, test } from 'vitest'
import { galleryFiles, newestFiles } from './media/galleryFiles'
import { parseCriteria, searchEntries } from './search/searchEntries'

const files = createMediaStore(async () => true)
const ZONES = ['UTC', 'Asia/Tokyo', 'America/Los_Angeles', 'Pacific/Kiritimati']
/**
 * Months count from 0 here, so 4 is May. The entry at index 2 is 6 hours and 40 seconds later,
 * which in Los Angeles is still 23:00:40 on May 9. The pattern repeats after twelve entries, so
 * each instant comes five times.
 */
const MAY_10 = Date.UTC(2024, 4, 10)

/** Many within one minute, and some at the same instant. */
const DATES = Array.from({ length: 60 }, (_, index) => ({
  entryDate: new Date(MAY_10 + ((index * 7) % 12) * 3 * 3_600_000 + ((index * 11) % 4) * 20_000),
  timezone: ZONES[index % ZONES.length],
}))

test.each([
  ['', saveEntryV1],
  ['sync-1', saveEntryV2],
] as const)('every view of the journal "%s" has the same order', async (journal, save) => {
  for (const date of DATES) {
    const input = { ...date, text: '<p>Tea</p>', type: 'html' as const, tags: ['a'] }
    await save(db, journal, null, input, files, { added: ['/photo.jpg'] })
  }
  const ids = await timelineIds(journal)
  const entries = await entriesTable(journal).bulkGet(ids)
  const days = entries.map((entry) => dayKey(dayOf(entry!)))
  expect(ids).toHaveLength(DATES.length)
  // Day keys sort as text in order of date, so this asks for the newest day first.
  expect(days).toEqual(days.toSorted().reverse())

  // A set keeps the order in which days first appear, so the lists of the days, joined, must give
  // the whole timeline.
  const ofDays = [...new Set(days)].map((day) => idsOfDay(journal, parseDayKey(day)!))
  expect((await Promise.all(ofDays)).flat()).toEqual(ids)
  expect((await entriesOfMonth(journal, 2024, 5)).map(entryIdOf)).toEqual(ids)
  expect((await newestEntries(journal, 100)).map(entryIdOf)).toEqual(ids)
  const gallery = await galleryFiles(journal)
  // Each entry has exactly one photo, so files and entries can be compared one to one.
  expect(gallery.map(({ file }) => file.jId)).toEqual(ids)
  const newest = await newestFiles(journal, 20)
  // For the same reason 20 entries give 20 files, which must be the beginning of the full gallery.
  expect(gallery.slice(0, 20).map(({ file }) => file)).toEqual(newest.map(({ file }) => file))
  expect(await searchEntries(journal, parseCriteria({ query: 'tea' }))).toEqual(ids)
})
