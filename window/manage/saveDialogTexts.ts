/*
 * Gathers the translated texts of a save dialog, with the extension both by itself and inside the
 * filter's name.
 */
import type { SaveDialogTexts } from '@shared/channels/files'
import { t } from '@window/services/i18n'

/** `ext` comes without its dot. */
export function saveDialogTexts(ext: string): SaveDialogTexts {
  return {
    ext,
    title: t('saveDialog.title'),
    saveBtnLabel: t('button.save'),
    filterNameExt: t('saveDialog.filterNameExt', { ext }),
  }
}
