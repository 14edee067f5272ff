/*
 * Compares the incrementally updated order and days of a journal with a fresh reading after each
 * of many writes. Further tests cover the months, the placing of a single entry, and what is known
 * during an update. The database is in memory and emptied before each test, while the known
 * answers outlive a test.
 */
import 'fake-indexeddb/auto'
import { createMediaStore } from '@shared/journal/mediaStore'
import { deleteEntryV1, saveEntryV1 } from '@shared/journal/v1/entries'
import { db } from '@window/services/database'
import { beforeEach, expect, test } from 'vitest'
import { dayOf } from './dateLabels'
import { entryDays, entryMonths } from './entryDays'
import { placeAgain, timelineIds } from './queries'
import { timelineOrder } from './timelineOrder'

const files = createMediaStore(async () => true)

/**
 * Days count from January 2024 in UTC and may overflow: 0 is 31 December 2023 and 40 is 9
 * February. Passing a jId rewrites that entry.
 */
function save(day: number, jId: string | null = null, journal = ''): Promise<string> {
  const input = { entryDate: new Date(Date.UTC(2024, 0, day)), text: `<p>${day}</p>`, tags: [] }
  return saveEntryV1(db, journal, jId, input, files)
}

const remove = (jId: string) => deleteEntryV1(db, '', jId, files)

beforeEach(() => db.entriesV1.clear())

test('the order and the days follow every write as if all had been read again', async () => {
  const ids: string[] = []
  // Three entries share a date, so their order rests on more than the day.
  for (const day of [5, 5, 5, 3, 9, 1]) ids.push(await save(day))
  const [first, second, third, fourth] = ids as [string, string, string, string]
  // Asked before the writes, so that later questions start from a known answer and do not simply
  // read the whole.
  expect(await timelineOrder.ask('')).toHaveLength(6)
  expect(await entryDays.ask('')).toHaveLength(6)

  // Functions, so that each write starts only after the answers to the one before have been
  // compared. Several write twice or more between two questions.
  const writes: (() => Promise<unknown>)[] = [
    () => save(5),
    () => save(4, null, 'drive-1'),
    () => save(20, fourth),
    () => save(0, fourth),
    () => save(7, fourth).then(() => save(8, fourth)),
    () => remove(first),
    () => Promise.all([save(2), save(2), save(30)]),
    () => Promise.all([save(1, second), save(9, third), remove(ids[4]!)]),
    () => db.entriesV1.where({ linkedAccountId: '' }).modify({ dateOfJournal: 7 }),
    async () => db.entriesV1.bulkPut((await db.entriesV1.toArray()).slice(0, 3)),
    () => db.entriesV1.clear(),
    () => save(1),
  ]
  for (const write of writes) {
    await write()
    expect(await timelineOrder.ask('drive-1')).toEqual(await timelineIds('drive-1'))
    const order = await timelineIds('')
    expect(await timelineOrder.ask('')).toEqual(order)
    const rows = await db.entriesV1.bulkGet(order as string[])
    expect(await entryDays.ask('')).toEqual(rows.map((row) => ({ id: row?.jId, ...dayOf(row!) })))
  }
})

test('the months of all entries are known before their days', async () => {
  for (const day of [5, 9, -400, 40, 45, 0, -30]) await save(day, null, 'drive-2')
  const months = await entryMonths('drive-2')
  const days = await entryDays.ask('drive-2')
  expect(days).toHaveLength(7)
  // The months come with some day, whose value is left open; ids, years, months and order must
  // agree.
  expect(months).toEqual(days.map((day) => ({ ...day, day: expect.any(Number) })))
})

test('an entry is put in its place among the others without reading them', async () => {
  const [old, young] = [await save(1), await save(3)]
  const middle = await save(2)
  // No row has the id "elsewhere", so it survives only if untouched ids are kept without being
  // looked up.
  const before = [young, 'elsewhere', old]
  expect(await placeAgain('', before, [middle])).toEqual([young, 'elsewhere', middle, old])
  // The next older entry is missing from the given ids, so there is no place to insert at and the
  // whole must be read.
  expect(await placeAgain('', [young], [middle])).toBeUndefined()
})

test('the order stays known while it is brought up to date, or the timeline would shrink', async () => {
  await save(1)
  await timelineOrder.ask('')
  const latest = timelineOrder.ask('')
  // One microtask lets the update begin but not finish, so isKnown is asked in between.
  await null
  expect(timelineOrder.isKnown('')).toBe(true)
  expect(await latest).toHaveLength(1)
})
