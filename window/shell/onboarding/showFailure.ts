/*
 * Announces a failure on the bus with the default error message.
 */
import { AppEvent, bus } from '@window/services/bus'

export function showFailure(): void {
  bus.emit(AppEvent.SHOW_APP_WHISPER, { type: 'error', messageKey: 'error.errorMessageDefault' })
}
