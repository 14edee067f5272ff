import type { Settings } from '@shared/config/publicConfig'

/** Where the web engine fetches a dictionary when the system has no spell checker, as on Linux. */
export const DICTIONARY_HOST = 'redirector.gvt1.com'

/** That is an outside request like any other, so it has to be asked for. */
export function allowsDictionaryDownloads(settings: Settings): boolean {
  return settings.RIDEVA_DICTIONARY_DOWNLOADS === 'true'
}
