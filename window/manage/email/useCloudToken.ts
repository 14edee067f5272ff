import { logFailure } from '@window/accounts/clients/requests'
import { useMainStore } from '@window/services/mainStore'
import { computed, reactive } from 'vue'
import { showError } from '../notices'
import { setTokenEnabled, type TokenSetting } from './cloudSettings'

/** The journals one of whose two tokens is being changed. */
const changingIds = reactive(new Set<string>())

export function useCloudToken(setting: TokenSetting, linkedAccountId: () => string) {
  const store = useMainStore()
  const cloud = computed(() =>
    store.userClouds?.find((record) => record.linkedAccountId === linkedAccountId()),
  )

  async function setEnabled(enable: boolean) {
    const id = linkedAccountId()
    const before = cloud.value
    changingIds.add(id)
    const isChanged = await setTokenEnabled(setting, id, enable).then(() => true, logFailure)
    changingIds.delete(id)
    // Without the journal's new record the box stays as it was, whatever the service has.
    if (isChanged && cloud.value === before) showError()
  }

  return { cloud, changing: computed(() => changingIds.has(linkedAccountId())), setEnabled }
}
