import { until } from '@vueuse/core'
import { bridge } from '@window/services/bridge'
import { AppEvent, bus } from '@window/services/bus'
import { deleteDatabases } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import type { CloudAccount } from '@window/services/sessionState'
import type { StorageUploader } from './clients/syncServiceDrive'
import { syncRunning } from './syncRunning'

const SYNC_END_TIMEOUT_MS = 30_000

/** A run that outlived the reset would write the journal back. */
async function endSync(): Promise<void> {
  bus.emit(AppEvent.REQUEST_CANCEL_SYNC)
  await until(syncRunning).toBe(false, { timeout: SYNC_END_TIMEOUT_MS, throwOnTimeout: true })
}

/**
 * Deletes everything on this computer. The settings, and with them the passcode, go last: when a
 * step fails this rejects, and whatever is left of the journal is still locked.
 */
async function signOut(): Promise<void> {
  await endSync()
  const mediaDeleted = await bridge.invoke('renderer->main:handle', { key: 'reset' })
  if (mediaDeleted === false) throw new Error('The media files could not be deleted')
  await deleteDatabases()
  await useMainStore().reset()
}

/** The account of the signed-out user: there is no token to refresh and no record to reload. */
export const accountService = {
  /** Settles once the first sign-in state is known. */
  waitForInit: Promise.resolve(),
  signOut,
  refreshIdToken: (): Promise<void> => Promise.resolve(),
  refreshIdTokenIfExpired: (): Promise<void> => Promise.resolve(),
  reloadCurrentUser: (): Promise<void> => Promise.resolve(),
  sendEmailVerification: (): Promise<void> => Promise.reject(new Error('Nobody is signed in')),
  /** True once the store's `userClouds` is current; false without a user, null on failure. */
  fetchUserClouds: (): Promise<boolean | null> => Promise.resolve(false),
  createSyncDrive: (
    _displayName: string,
    _encryption: CloudAccount['encryption'],
  ): Promise<CloudAccount | undefined> => Promise.reject(new Error('Nobody is signed in')),
  uploadMediaStorageBytes2: (() =>
    Promise.reject(new Error('Nobody is signed in'))) as StorageUploader,
}
