/*
 * Turns the outcome of a settings action into a message and sends it over the bus to be shown. The
 * table is a full Record, so a new SecurityResult without a message fails the type check.
 */
import { SecurityResult } from '@shared/settings'
import { AppEvent, bus } from '@window/services/bus'
import type { MessageKey } from '@window/services/i18n'

const NOTICES: Record<SecurityResult, MessageKey> = {
  [SecurityResult.PASSCODE_ADD_SUCCESS]: 'success.successMessageAddPasscode',
  [SecurityResult.PASSCODE_CHANGE_SUCCESS]: 'success.successMessageChangePasscode',
  [SecurityResult.PASSCODE_REMOVE_SUCCESS]: 'success.successMessageRemovePasscode',
  [SecurityResult.UNLOCK_FAIL]: 'error.errorMessageUnlockFail',
  [SecurityResult.WALLPAPER_ADD_SUCCESS]: 'success.successMessageAddWallpaper',
  [SecurityResult.WALLPAPER_REMOVE_SUCCESS]: 'success.successMessageRemoveWallpaper',
  [SecurityResult.WALLPAPER_ADD_FAIL]: 'error.errorMessageAddWallpaper',
  [SecurityResult.WALLPAPER_REMOVE_FAIL]: 'error.errorMessageRemoveWallpaper',
}

/** No result stands for a failure that has no code of its own. */
export function showSecurityResult(result?: SecurityResult): void {
  const messageKey = result ? NOTICES[result] : 'error.errorMessageDefault'
  // The kind is read off the key's prefix: 'error.errorMessageUnlockFail' gives 'error'. A key for
  // a good outcome therefore has to begin with 'success.'.
  const type = messageKey.startsWith('success.') ? 'success' : 'error'
  bus.emit(AppEvent.SHOW_SETTINGS_WHISPER, { type, messageKey })
}
