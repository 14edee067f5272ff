/*
 * Fills an empty database from a host that is played by a stub, and counts the linked journals at
 * each read to see that they come last.
 */
import 'fake-indexeddb/auto'
import type { ArgumentOf } from '@shared/channels/table'
import type { CopiedRow } from '@shared/journal/followedDatabase'
import { createCodec } from '@shared/structuredText'
import { expect, test, vi } from 'vitest'
import { db } from '../database'
import { refill } from './refill'

test('the sync finds no linked journal before all of its rows are back', async () => {
  const { encode } = createCodec()
  const rows: CopiedRow[] = [
    ['entriesV2', 1, encode({ id: 1, linkedAccountId: 'sync-1', tagWordIds: [2] })],
    ['linkedAccounts', 'a', encode({ id: 'a', linkedAccountId: 'sync-1' })],
    ['tagWordsV2', 2, encode({ id: 2, linkedAccountId: 'sync-1', title: 'Travel' })],
    ['trashesV2', 3, encode({ id: 3, linkedAccountId: 'sync-1' })],
  ]
  const linked: number[] = []
  // Serves one row per call. Each table has a single row, so the table's name is enough to find
  // the place; the first call has no `after`, finds nothing (-1) and starts at 0.
  const invoke = async (_: string, { after }: ArgumentOf<'renderer->main:readCopy'>) => {
    linked.push(await db.linkedAccounts.count())
    const next = rows.findIndex(([table]) => table === after?.[0]) + 1
    return rows.slice(next, next + 1)
  }
  vi.stubGlobal('window', { ridevaBridge: { invoke } })

  await db.open()
  await refill(db, { tagWordsV2: 2 })
  // Four rows take five reads, since an empty answer ends the refill.
  expect(linked).toEqual(Array(rows.length + 1).fill(0))
  const tables = [db.entriesV2, db.linkedAccounts, db.tagWordsV2, db.trashesV2]
  expect(await Promise.all(tables.map((table) => table.count()))).toEqual([1, 1, 1, 1])
})
