import {
  useActiveElement,
  useDocumentVisibility,
  useIntervalFn,
  useOnline,
  useTitle,
} from '@vueuse/core'
import { accountService } from '@window/accounts/accountService'
import { screenAwaited } from '@window/kit/typedAhead'
import { t } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'
import { computed, onMounted, ref, watch } from 'vue'
import type { Companion } from './createCompanion'

type CompanionScreen = 'starting' | 'offline' | 'signedOut' | 'driveUnavailable' | 'companion'

const ASK_AGAIN_MS = 10_000

/** Starts the session, restarts it when its premises change, and tells which screen to show. */
export function usePageLifecycle(companion: Companion) {
  const { scope, events, drive, conversation } = companion
  const store = useMainStore()
  const online = useOnline()
  const pageReady = ref(false)

  useTitle(() => t('zuzo.name'), { restoreOnUnmount: (original) => original })

  onMounted(async () => {
    await accountService.waitForInit
    pageReady.value = true
  })

  watch([pageReady, () => drive.uid, () => store.selectedLinkedAccountId], async () => {
    if (pageReady.value) await conversation.reloadCompanionSession()
  })

  // The list of clouds can change under the same selection, as when it arrives late.
  watch(
    () => (drive.driveIssue ? undefined : drive.selectedCloud?.id),
    async (driveId) => {
      const isIdle = pageReady.value && !conversation.loadingConversation
      const isAnother = driveId && driveId !== conversation.selectedDriveId
      if (isIdle && isAnother) await conversation.reloadCompanionSession()
    },
  )

  // Nothing else would ask again after a failure. Without the clouds there is no talk, and without the
  // conversation all earlier talk seems to be gone, as does the furniture without the catalogue.
  useIntervalFn(() => {
    if (!pageReady.value || !drive.uid || conversation.loadingConversation) return
    void companion.preferences.applyPendingPreference()
    if (store.userClouds) void conversation.followMissed()
    else void accountService.fetchUserClouds()
  }, ASK_AGAIN_MS)

  watch(online, async (isOnline) => {
    if (!isOnline || !pageReady.value) return
    const isCurrent = scope.drive.capture()
    await companion.picker.loadWhatIsMissing()
    if (isCurrent()) await conversation.reloadCompanionSession()
  })

  watch(useDocumentVisibility(), (visibility) => {
    if (visibility === 'visible') events.emit('pageShown')
  })

  // While a message is being written, its field stays: the next words would go nowhere.
  const focused = useActiveElement()
  const isWriting = () => !!focused.value?.matches('textarea[data-writing]')

  const screen = computed<CompanionScreen>(() => {
    if (!pageReady.value) return 'starting'
    if (!online.value && !isWriting()) return 'offline'
    if (!drive.uid) return 'signedOut'
    return drive.driveIssue && !conversation.loadingConversation ? 'driveUnavailable' : 'companion'
  })

  // No other screen shows that the microphone is on, or has a button to stop it.
  watch(screen, companion.recorder.abandon)
  // Nor a field for what was typed on the way here, which would wait for one for good.
  watch(screen, (shown) => {
    if (shown !== 'companion') screenAwaited.value = false
  })

  return screen
}
