/*
 * Runs a save with a busy flag around it and turns its result into a short message. A truthy
 * outcome is announced as success, false or a thrown error as failure, and null ends without a
 * message.
 */
import type { SaveOutcome } from '@shared/channels/files'
import { AppEvent, bus } from '@window/services/bus'
import type { MessageKey } from '@window/services/i18n'
import { finishWhenLocked } from '@window/services/lock'
import { ref } from 'vue'

export function reportFailure(error: unknown, messageKey: MessageKey): void {
  console.error(error)
  bus.emit(AppEvent.SHOW_APP_WHISPER, { messageKey })
}

/** Runs an export or a download, and tells the user how it ended. */
export function useSaving() {
  const saving = ref(false)

  async function save(write: () => Promise<SaveOutcome>): Promise<void> {
    saving.value = true
    try {
      // `write` is called inside the `try`, so an error it throws at once is reported like a
      // rejected promise.
      const written = await finishWhenLocked(write())
      if (written === null) return
      bus.emit(AppEvent.SHOW_APP_WHISPER, {
        type: written ? 'success' : 'error',
        messageKey: written ? 'success.successDownloaded' : 'error.errorMessageDownloaded',
      })
    } catch (error) {
      reportFailure(error, 'error.errorMessageDownloaded')
    } finally {
      saving.value = false
    }
  }

  return { saving, save }
}
