import { t } from '@window/services/i18n'

/** What a screen reader calls a file of an entry. */
export function mediaName(mimeType: string): string {
  if (mimeType.startsWith('image/')) return t('imageTypes.photo')
  return mimeType.startsWith('audio/') ? t('zuzo.audioClip') : t('import.media')
}
