/*
 * Runs the copier against a fake IndexedDB and a stubbed host, for two cases: a database closed in
 * the middle of being opened, and a great many changes waiting at once.
 */
import 'fake-indexeddb/auto'
import { CHANGES, FollowedDatabase } from '@shared/journal/followedDatabase'
import { expect, test, vi } from 'vitest'
import { miscDb } from '../database'
import { RowCopier } from './rowCopier'

test('a database that the browser closes while it is being opened can be opened again', async () => {
  // Acts as the browser would, and only the first time, so that the second opening gets through.
  const close = vi
    .fn()
    .mockImplementationOnce(() => miscDb.backendDB().onclose?.(new Event('close')))
  const invoke = async (channel: string) => {
    if (channel !== 'renderer->main:openCopy') return []
    close()
    return null
  }
  vi.stubGlobal('window', { ridevaBridge: { invoke } })
  // Has to exist before the database is opened, because its constructor hooks into the opening.
  new RowCopier(miscDb, { onLost: vi.fn(), onRowsLost: vi.fn(), onFailed: vi.fn() })

  await expect(miscDb.open()).rejects.toThrow('closed it meanwhile')
  // Not awaited: the count below has to wait for the opening by itself.
  void miscDb.open()
  expect(await miscDb.places.count()).toBe(0)
})

test('tens of thousands of small writes, as a first sync makes, hold nothing up', async () => {
  const replies: Record<string, unknown> = {
    'renderer->main:openCopy': { run: 1, copied: 0, date: 0, isWhole: true, lost: null },
    'renderer->main:writeCopy': true,
  }
  const invoke = vi.fn(async (channel: string, _argument: unknown) => replies[channel] ?? [])
  vi.stubGlobal('window', { ridevaBridge: { invoke } })
  const db = new FollowedDatabase('manyWrites')
  db.version(3).stores({ entries: 'id' })
  const copier = new RowCopier(db, { onLost: vi.fn(), onRowsLost: vi.fn(), onFailed: vi.fn() })
  await db.open()
  // Only the notes are written, not the entries. Each key therefore finds no row and is copied as
  // a deletion, with null for its text.
  const keys = Array.from({ length: 40_000 }, (_, index) => `entry${index}`)
  await db.table(CHANGES).bulkAdd(keys.map((key) => ({ table: 'entries', keys: [key] })))

  // No time is measured here; work that grows too fast with the number of notes would run into the
  // test's timeout.
  await copier.copyChanges()
  const rows = keys.map((key) => ['entries', key, null])
  expect(invoke).toHaveBeenLastCalledWith(
    'renderer->main:writeCopy',
    expect.objectContaining({ rows }),
  )
})
