import { accountService } from '@window/accounts/accountService'
import { getSyncDrive, listSyncDrives } from '@window/accounts/clients/syncDrives'
import type { SyncDriveProfile } from '@window/accounts/clients/wire'
import { http } from '@window/services/remote/http'
import { computed, reactive, ref, shallowRef, watch } from 'vue'

const ALL_FIELDS = ['*']

/** What the sync service says of the chosen drive. A reply that comes after another was chosen is dropped. */
export function useDriveInformation(
  driveId: () => string | undefined,
  userId: () => string | undefined,
) {
  const profile = shallowRef<SyncDriveProfile>()
  const drives = shallowRef<SyncDriveProfile[]>([])
  const loading = ref(false)
  let latestRead = 0

  const isOwn = (drive?: SyncDriveProfile) => !!drive?.owner && drive.owner.uid === userId()
  const isOwnPrimary = (drive?: SyncDriveProfile) => isOwn(drive) && !!drive?.owner?.primary

  /** Gives the fresh profile; nothing when the read failed or a later one has overtaken it. */
  async function reload(): Promise<SyncDriveProfile | undefined> {
    const read = ++latestRead
    const id = driveId()
    loading.value = !!id
    if (!id) return undefined

    // Until then, the service does not know who asks.
    await accountService.waitForInit
    const [freshProfile, freshDrives] = await Promise.all([
      getSyncDrive(http, id, ALL_FIELDS),
      listSyncDrives(http, ALL_FIELDS),
    ])
    if (read !== latestRead) return undefined
    profile.value = freshProfile
    drives.value = freshDrives ?? []
    loading.value = false
    return freshProfile
  }

  watch(
    driveId,
    () => {
      profile.value = undefined
      drives.value = []
      void reload()
    },
    { immediate: true, flush: 'sync' },
  )

  return reactive({
    profile,
    loading,
    isOwner: computed(() => isOwn(profile.value)),
    isPrimary: computed(() => isOwnPrimary(profile.value)),
    userHasPrimary: computed(() => [profile.value, ...drives.value].some(isOwnPrimary)),
    reload,
  })
}

export type DriveInformation = ReturnType<typeof useDriveInformation>
