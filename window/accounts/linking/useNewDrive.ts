/*
 * Creates a sync drive from the name in a form and passes it on once the refreshed account list
 * contains it. `create` runs `createListedDrive` and then awaits the caller's `onCreated`. A
 * failure in either is logged and announced on the bus instead of rejecting, so callers cannot
 * tell success from the returned promise.
 */
import { AppEvent, bus } from '@window/services/bus'
import { useMainStore } from '@window/services/mainStore'
import type { CloudAccount } from '@window/services/sessionState'
import { computed, ref } from 'vue'
import { accountService } from '../accountService'
import { describeFailure } from '../clients/requests'
import { createSyncDrive } from '../clients/syncDrives'
import { signedInClient } from '../remote/remoteDrive'
import { DEFAULT_DRIVE_NAME, isDriveName } from './driveName'

/** The short form for a sync drive without encryption, which asks only for a name. */
export function useNewDrive(onCreated?: (drive: CloudAccount) => Promise<void>) {
  const store = useMainStore()
  const name = ref(DEFAULT_DRIVE_NAME)
  const creating = ref(false)
  const isValid = computed(() => isDriveName(name.value))

  async function createListedDrive(): Promise<CloudAccount> {
    const drive = await createSyncDrive(await signedInClient(), name.value.trim(), null)
    if (!drive?.linkedAccountId) throw new Error('sync_drive_creation_failed')
    await accountService.fetchUserClouds()
    // The answer to the creation is not enough: the drive must also be in the store, which the
    // fetch before this has refreshed.
    const isListed = store.userClouds?.some(
      (cloud) => cloud.linkedAccountId === drive.linkedAccountId,
    )
    if (!isListed) throw new Error('sync_drive_refresh_failed')
    return drive
  }

  async function create(): Promise<void> {
    if (creating.value || !isValid.value) return
    // Set before the first await, so a second click finds it and returns.
    creating.value = true
    try {
      const drive = await createListedDrive()
      await onCreated?.(drive)
    } catch (error) {
      console.error('Unable to create Rideva Sync Drive: ', describeFailure(error))
      bus.emit(AppEvent.SHOW_APP_WHISPER, {
        type: 'error',
        messageKey: 'error.errorMessageCloudLinkAccFail',
      })
    }
    // Reached after a failure too, since the catch does not rethrow, so the form can be tried
    // again.
    creating.value = false
  }

  return { name, creating, isValid, create }
}
