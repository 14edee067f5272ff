import { whenever } from '@vueuse/core'
import { AppEvent, bus, useBusEvent } from '@window/services/bus'
import { db } from '@window/services/database'
import { isBeingWritten, isOpen } from '@window/services/host/drafts'
import { useMainStore } from '@window/services/mainStore'
import { ref, watch } from 'vue'
import { accountService } from '../accountService'
import { syncRunning } from '../syncRunning'
import { cancelSyncWorker, hurrySyncWorker, startSyncWorker } from './worker/workerBridge'

/** Starts and cancels sync runs for as long as the window lives. There is one run at a time. */
export function useSyncRequests(): void {
  const store = useMainStore()
  let worker: Worker | undefined
  let isCancelled = false
  /** What was saved during a run may have come too late for it. */
  let isWantedAgain = false
  /** A run has left what was deleted elsewhere to the next. */
  const waitsForEntry = ref(false)

  function onEnd(isUnsaved = false): void {
    if (isUnsaved) {
      const messageKey = 'error.errorMessageCannotWrite'
      bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'error', messageKey })
    }
    worker = undefined
    store.syncProgress = {}
    syncRunning.value = false
  }

  async function startRun(): Promise<void> {
    await accountService.waitForInit
    // Every save asks for a sync, also of someone who has only the local journal.
    if ((await db.linkedAccounts.count()) === 0 || isCancelled) return onEnd()
    worker = startSyncWorker({
      async idToken() {
        await accountService.refreshIdTokenIfExpired()
        return store.userIdToken
      },
      uid: () => store.user?.uid ?? null,
      isEntryOpen: async () => (waitsForEntry.value = await isBeingWritten('entry')),
      upload: (...upload) => accountService.uploadMediaStorageBytes2(...upload),
      progress: (progress) => (store.syncProgress = progress),
      onEnd,
    })
  }

  function requestSync(): void {
    isWantedAgain = syncRunning.value
    if (isWantedAgain) {
      if (worker) hurrySyncWorker(worker)
      return console.info('Request sync renderer: Already running...')
    }
    if (!navigator.onLine) return console.info('Request sync renderer: Offline')
    syncRunning.value = true
    isCancelled = false
    startRun().catch((error: unknown) => {
      console.error('Request sync renderer: ', error)
      onEnd(true)
    })
  }

  function cancelSync(): void {
    isCancelled = true
    isWantedAgain = false
    if (worker) cancelSyncWorker(worker)
  }

  watch(syncRunning, () => isWantedAgain && requestSync())
  whenever(() => waitsForEntry.value && !isOpen('entry'), requestSync)
  useBusEvent(AppEvent.REQUEST_SYNC, requestSync)
  useBusEvent(AppEvent.REQUEST_CANCEL_SYNC, cancelSync)
}
