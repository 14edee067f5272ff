/*
 * Checks against an in-memory IndexedDB that `countUnsent` includes deletions, with one trash row
 * that counts and one that does not for each of two journals.
 */
import 'fake-indexeddb/auto'
import { db } from '@window/services/database'
import { expect, test } from 'vitest'
import { countUnsent } from './unsentEntries'

test('what was deleted here, but not yet on its server, is unsent too', async () => {
  for (const linkedAccountId of ['drive-a', 'sync-a']) {
    await db.table('linkedAccounts').add({ id: linkedAccountId, linkedAccountId })
  }
  const photo = { linkedAccountId: 'drive-a', jId: '', googleFId: 'photo', name: 'a-b.jpg' }
  await db.table('trashesV1').bulkAdd([{ ...photo, jId: 'a', googleFId: 'a' }, photo])
  const entry = { linkedAccountId: 'sync-a', jId: 1, externalId: 'b', type: 'entry' }
  await db.table('trashesV2').bulkAdd([entry, { ...entry, externalId: 'c', type: 'file' }])
  // The photo and the file are left out: 1 + 1 = 2.
  expect(await countUnsent()).toBe(2)
})
