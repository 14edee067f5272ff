import { describeFailure } from '@window/accounts/clients/requests'
import { AppEvent, bus } from '@window/services/bus'
import { t } from '@window/services/i18n'

/** In the application's snackbar. */
export function showError(message = t('error.errorMessageDefault')): void {
  bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'error', message })
}

export function showSuccess(message = t('success.successMessageDefault')): void {
  bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'success', message })
}

/** In the settings dialog's own notice. */
export function whisper(type: 'success' | 'error', message: string): void {
  bus.emit(AppEvent.SHOW_SETTINGS_WHISPER, { type, message })
}

/** Logs the cause, and tells the user that what they asked for was not done. */
export function reportFailure(action: string, error: unknown, message?: string): void {
  console.error(`${action}:`, describeFailure(error))
  showError(message)
}

/** The same in the settings dialog's own notice. */
export function whisperFailure(action: string, error: unknown): void {
  console.error(`${action}:`, describeFailure(error))
  whisper('error', t('error.errorMessageDefault'))
}
