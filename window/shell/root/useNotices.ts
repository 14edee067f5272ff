/*
 * Turns three outside signals into messages on the bus: update reports from the host, whispers
 * meant for the settings, and changes of the network. Whispers are held back by the lock, and
 * those for the settings also while the settings are open. The update report is kept in the store
 * whatever its status.
 */
import { useOnline } from '@vueuse/core'
import { accountService } from '@window/accounts/accountService'
import { AppEvent, bus, useBusEvent } from '@window/services/bus'
import { useHostMessage } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { locked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import { watch } from 'vue'

/** Tells the user of a downloaded update, of changes of the network, and of work that outlasts the settings. */
export function useNotices(areSettingsShown: () => boolean): void {
  const store = useMainStore()

  useHostMessage('main->renderer:autoUpdate', (payload) => {
    console.log('Autoupdate: ', payload)
    store.autoUpdatePayload = payload
    if (payload.status === 'update-downloaded') {
      bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'info', message: t('misc.updatedComplete') })
    }
  })

  // A whisper dropped here is not kept for later.
  useBusEvent(AppEvent.SHOW_SETTINGS_WHISPER, (notice) => {
    if (!locked.value && !areSettingsShown()) bus.emit(AppEvent.SHOW_APP_WHISPER, notice)
  })

  // The watch is not immediate, so the state at the start is not announced. The token is refreshed
  // even while locked, since the lock silences just the whisper.
  watch(useOnline(), async (online) => {
    if (!locked.value) {
      bus.emit(AppEvent.SHOW_APP_WHISPER, {
        type: online ? 'success' : 'error',
        message: t(online ? 'profile.deviceOnline' : 'profile.deviceOffline'),
      })
    }
    await accountService.refreshIdToken()
  })
}
