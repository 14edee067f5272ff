/*
 * Tests the reset of the account service and its reading of the journals against an in-memory
 * IndexedDB, which has to be installed before the database module loads. Replies of the host are
 * replaced by spies, and a stored row and a passcode show how far a reset has come.
 */
import 'fake-indexeddb/auto'
import { bridge } from '@window/services/host/bridge'
import { AppEvent, bus } from '@window/services/bus'
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { accountService } from './accountService'
import { currentUser } from './identity/identityService'
import { syncRunning } from './syncRunning'

// With spy, the real functions still run and their calls are merely recorded.
vi.mock('./identity/identityService', { spy: true })
vi.stubGlobal('localStorage', { removeItem() {} })

beforeEach(async () => {
  vi.restoreAllMocks()
  setActivePinia(createPinia())
  useMainStore().passcode = 'digest'
  // The fixed id replaces a row left by an earlier test, so the count starts at 1.
  await db.tagWordsV1.put({ id: 1, linkedAccountId: '', titleLower: 'trip' })
})

test('a reset waits for the sync to end, then deletes the journal and the passcode', async () => {
  const invoke = vi.spyOn(bridge, 'invoke').mockResolvedValue(true)
  const cancelled = new Promise((resolve) => bus.on(AppEvent.REQUEST_CANCEL_SYNC, resolve))
  syncRunning.value = true
  const reset = accountService.signOut()
  // The request to cancel proves that the reset has reached its wait, so the checks below do not
  // pass merely because it has not begun.
  await cancelled
  expect(await db.tagWordsV1.count()).toBe(1)
  expect(invoke).not.toHaveBeenCalled()

  syncRunning.value = false
  await reset
  expect(await db.tagWordsV1.count()).toBe(0)
  expect(useMainStore().passcode).toBeNull()
})

test.each(['media', 'database'])(
  'the passcode stays when the %s cannot be deleted',
  async (part) => {
    // A reply of false makes the reset throw before the databases are deleted.
    vi.spyOn(bridge, 'invoke').mockResolvedValue(part !== 'media')
    if (part === 'database') vi.spyOn(db, 'delete').mockRejectedValue(new Error('busy'))
    await expect(accountService.signOut()).rejects.toThrow()
    expect(useMainStore().passcode).toBe('digest')
  },
)

test('the journals are read once for all who ask before the reading begins', async () => {
  await Promise.all(Array.from({ length: 100 }, accountService.fetchUserClouds))
  expect(currentUser).toHaveBeenCalledOnce()
})
