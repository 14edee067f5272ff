/*
 * Asks the main process to pick or delete the wallpaper, then records in the main store whether
 * there is one. A falsy answer becomes a fail result.
 */
import { SecurityResult } from '@shared/settings'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'

export async function pickWallpaper(): Promise<SecurityResult> {
  const picked = await bridge.invoke('renderer->main:pickWallpaper', {
    exts: ['jpg', 'png', 'jpeg'],
    title: t('saveDialog.title'),
    selectBtnLabel: t('button.select'),
    filterNameExt: 'Image Files',
  })
  if (!picked) return SecurityResult.WALLPAPER_ADD_FAIL
  // Written only after a truthy answer, so a failed pick leaves the flag as it was.
  await useMainStore().saveHasWallpaper(true)
  return SecurityResult.WALLPAPER_ADD_SUCCESS
}

export async function removeWallpaper(): Promise<SecurityResult> {
  const removed = await bridge.invoke('renderer->main:deleteWallpaper', undefined)
  if (!removed) return SecurityResult.WALLPAPER_REMOVE_FAIL
  await useMainStore().saveHasWallpaper(false)
  return SecurityResult.WALLPAPER_REMOVE_SUCCESS
}
