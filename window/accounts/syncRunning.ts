import { until } from '@vueuse/core'
import { AppEvent, bus } from '@window/services/bus'
import { ref } from 'vue'

const SYNC_END_TIMEOUT_MS = 30_000

/** A sync run is starting or active. */
export const syncRunning = ref(false)

/** Cancels the run, if there is one, and waits for it. Rejects when it does not end. */
export async function endSync(): Promise<void> {
  bus.emit(AppEvent.REQUEST_CANCEL_SYNC)
  await until(syncRunning).toBe(false, { timeout: SYNC_END_TIMEOUT_MS, throwOnTimeout: true })
}

/** For a journal that has just become ready to sync, which a run under way has passed over. */
export async function requestNextSync(): Promise<void> {
  await until(syncRunning).toBe(false)
  bus.emit(AppEvent.REQUEST_SYNC)
}

/** For work that changes what a run goes by. If it fails, the run that it has ended starts anew. */
export async function withoutSync(work: () => Promise<void>): Promise<void> {
  // Somebody else may have waited for the end too, and start the next run.
  while (syncRunning.value) await endSync()
  syncRunning.value = true
  try {
    await work()
  } catch (error) {
    void requestNextSync()
    throw error
  } finally {
    syncRunning.value = false
  }
}
