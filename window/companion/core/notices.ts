/*
 * Shows short messages to the user by emitting snackbar events on the app's bus.
 */
import { AppEvent, bus } from '@window/services/bus'

export function errorNotice(message: string): void {
  bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'error', message })
}

export function successNotice(message: string): void {
  bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'success', message })
}
