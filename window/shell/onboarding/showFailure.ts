import { AppEvent, bus } from '@window/services/bus'
import { t, type MessageKey } from '@window/services/i18n'

export function showFailure(key: MessageKey = 'error.errorMessageDefault'): void {
  bus.emit(AppEvent.SHOW_APP_WHISPER, { type: 'error', message: t(key) })
}
