import { currentLocale } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'
import { normalizeLocale } from './records'

/** The language in which the companion's services are asked to answer. Reactive. */
export function companionLocale(): string {
  const candidates = [currentLocale.value, useMainStore().userInfo?.locale, navigator.language]
  return candidates.map(normalizeLocale).find(Boolean) ?? 'en'
}
