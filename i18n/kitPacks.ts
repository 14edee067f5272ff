/*
 * Maps each locale to a function that imports its strings, so a pack is loaded only once its
 * function is called. `satisfies` demands an entry for every `TranslatedLocale`, which makes a
 * forgotten one a type error.
 */
import type { TranslatedLocale } from './translations'

/** The UI kit's own strings (pagination, empty lists, …) for each language. */
export const kitPacks = {
  'zh-Hant': () => import('vuetify/lib/locale/zh-Hant.js'),
  'zh-Hans': () => import('vuetify/lib/locale/zh-Hans.js'),
  ja: () => import('vuetify/lib/locale/ja.js'),
  ko: () => import('vuetify/lib/locale/ko.js'),
  it: () => import('vuetify/lib/locale/it.js'),
  fr: () => import('vuetify/lib/locale/fr.js'),
  // The entry for `pt-BR` loads this same pack.
  pt: () => import('vuetify/lib/locale/pt.js'),
  'pt-BR': () => import('vuetify/lib/locale/pt.js'),
  de: () => import('vuetify/lib/locale/de.js'),
  es: () => import('vuetify/lib/locale/es.js'),
  ru: () => import('vuetify/lib/locale/ru.js'),
  th: () => import('vuetify/lib/locale/th.js'),
  id: () => import('vuetify/lib/locale/id.js'),
  sv: () => import('vuetify/lib/locale/sv.js'),
  ar: () => import('vuetify/lib/locale/ar.js'),
  he: () => import('vuetify/lib/locale/he.js'),
} satisfies Record<TranslatedLocale, unknown>
