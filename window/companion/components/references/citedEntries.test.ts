/*
 * Runs loadCitedEntries against an in-memory IndexedDB and a faked service that always answers
 * with the same entry. The cases cover entries that must not be stored twice or brought back after
 * deletion.
 */
import 'fake-indexeddb/auto'
import { db, deleteDatabases } from '@window/services/database'
import { beforeEach, expect, test, vi } from 'vitest'
import { loadCitedEntries } from './citedEntries'

const linkedAccountId = 'sync-a'
const data = vi.hoisted(() => ({
  id: 'e1',
  alias: 'first',
  version: 1,
  text: '<p>Rain</p>',
  type: 'html',
  dateOfJournal: '2024-05-01T10:00:00.000Z',
  createdAt: '2024-05-01T10:00:00.000Z',
  updatedAt: '2024-05-01T10:00:00.000Z',
}))

vi.mock('@window/accounts/remote/remoteDrive', () => ({ signedInClient: async () => ({}) }))
vi.mock('@window/accounts/clients/syncDriveContent', () => ({
  getSyncDriveEntry: async () => ({ data }),
}))

const cite = () => loadCitedEntries(linkedAccountId, ['e1'], false)

// A row left by an earlier test would be found locally, and the service would never be asked.
beforeEach(deleteDatabases)

test('a cited entry is stored, but not beside a row that has yet to learn its id', async () => {
  expect((await cite()).get('e1')?.entry).toMatchObject({ externalId: 'e1', text: data.text })
  // Without its id the row is missed by the first lookup, so only the alias can prevent a second
  // row.
  await db.entriesV2.toCollection().modify({ externalId: '' })
  await cite()
  expect(await db.entriesV2.count()).toBe(1)
})

// With the empty id, the trash row still shares the alias 'first' with the reply.
test.each(['e1', ''])(
  'an entry deleted here with the id %j does not return',
  async (externalId) => {
    await db.trashesV2.add({ jId: 1, linkedAccountId, externalId, alias: 'first', type: 'entry' })
    expect((await cite()).size).toBe(0)
    expect(await db.entriesV2.count()).toBe(0)
  },
)
