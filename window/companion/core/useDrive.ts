import { useMainStore } from '@window/services/mainStore'
import type { CloudAccount } from '@window/services/sessionState'
import { computed, reactive } from 'vue'

type DriveIssue = 'unsupported' | 'encrypted' | ''

function issueOf(cloud: CloudAccount | undefined): DriveIssue {
  if (!cloud?.id || cloud.src !== 'sync') return 'unsupported'
  return cloud.encryption ? 'encrypted' : ''
}

/** The journal in which the companion would talk, and whether it can. */
export function useDrive() {
  const store = useMainStore()

  const selectedCloud = computed(
    () =>
      store.userClouds?.find((cloud) => cloud.linkedAccountId === store.selectedLinkedAccountId) ??
      store.userClouds?.[0],
  )
  /** None is known before the list has been read: the message that is being written keeps its field. */
  const driveIssue = computed(() => (store.userClouds ? issueOf(selectedCloud.value) : ''))
  const alternativeSyncDrive = computed(() =>
    store.userClouds?.find(
      (cloud) => cloud.linkedAccountId !== selectedCloud.value?.linkedAccountId && !issueOf(cloud),
    ),
  )

  async function switchToAlternativeDrive() {
    const cloud = alternativeSyncDrive.value
    if (cloud) await store.saveSelectedLinkedAccountId(cloud.linkedAccountId)
  }

  return reactive({
    /** Empty when nobody is signed in. */
    uid: computed(() => store.user?.uid ?? ''),
    selectedCloud,
    driveIssue,
    alternativeSyncDrive,
    switchToAlternativeDrive,
    /** Deleted on another device, or left. */
    isGone: (driveId: string) => !!store.userClouds?.every(({ id }) => id.trim() !== driveId),
  })
}

export type Drive = ReturnType<typeof useDrive>
