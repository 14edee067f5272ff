import type { MessageKey } from '@i18n/catalogue'
import { compileMessage } from '@i18n/compileMessage'
import english from '@i18n/en'
import { kitPacks } from '@i18n/kitPacks'
import { isLocaleCode, matchLocale, type LocaleCode } from '@i18n/locales'
import { loadTranslation } from '@i18n/translations'
import { computed } from 'vue'
import { createI18n, useI18n, type I18n, type I18nOptions } from 'vue-i18n'
import englishKitPack from 'vuetify/lib/locale/en.js'
import { createVueI18nAdapter } from 'vuetify/locale/adapters/vue-i18n'

export type { LocaleCode, MessageKey }

const COOKIE = 'i18n_redirected'
const cookieExpiry = new Date(Date.now() + 365 * 24 * 60 * 60 * 1000)

const i18nOptions: I18nOptions = {
  legacy: false,
  globalInjection: false,
  locale: 'en',
  fallbackLocale: 'en',
  missingWarn: false,
  fallbackWarn: false,
  messageCompiler: compileMessage,
  messages: { en: { ...english, $vuetify: englishKitPack } },
}

type Untyped = Record<string, unknown>

export const i18n = createI18n(i18nOptions) as I18n<Untyped, Untyped, Untyped, string, false>

/** Lets the UI kit read its own strings from the catalogue and follow the current locale. */
export const kitLocaleAdapter = createVueI18nAdapter({ i18n, useI18n })

export const currentLocale = computed(() => i18n.global.locale.value as LocaleCode)

/** With the system's region, for the browser's date fields, whose `lang` must be their own. */
export const regionalLocale = computed(
  () =>
    navigator.languages.find((tag) => matchLocale([tag]) === currentLocale.value) ??
    currentLocale.value,
)

export const isRightToLeft = computed(() => ['ar', 'he'].includes(currentLocale.value))

/** Translates a key. Called while rendering or in a `computed`, it follows the locale. */
export function t(key: MessageKey, values: Record<string, string | number> = {}): string {
  return i18n.global.t(key, values)
}

/** For keys that arrive as plain text, such as the host's failure codes. */
export function isMessageKey(key: string): key is MessageKey {
  return i18n.global.te(key, 'en')
}

async function loadCatalogue(code: LocaleCode): Promise<void> {
  if (code === 'en' || i18n.global.availableLocales.includes(code)) return
  const [translation, kitPack] = await Promise.all([loadTranslation(code), kitPacks[code]()])
  i18n.global.setLocaleMessage(code, { ...translation, $vuetify: kitPack.default })
}

let lastRequested: LocaleCode = 'en'

/** Ignores a code that has no catalogue. Of overlapping switches the last one asked for wins. */
export async function switchLocale(code: string | null | undefined): Promise<void> {
  if (!isLocaleCode(code)) return
  lastRequested = code
  await loadCatalogue(code)
  if (lastRequested !== code) return
  i18n.global.locale.value = code
  document.documentElement.lang = code
  document.documentElement.dir = isRightToLeft.value ? 'rtl' : 'ltr'
  writeLocaleCookie(code)
}

function writeLocaleCookie(code: LocaleCode): void {
  document.cookie = `${COOKIE}=${code}; expires=${cookieExpiry.toUTCString()}; path=/; SameSite=Lax`
}

/** A cookie that names no locale is repaired to English. */
export function readLocaleCookie(): LocaleCode | undefined {
  const cookie = document.cookie.split('; ').find((pair) => pair.startsWith(`${COOKIE}=`))
  if (cookie === undefined) return undefined
  const code = cookie.slice(COOKIE.length + 1)
  if (isLocaleCode(code)) return code
  writeLocaleCookie('en')
  return 'en'
}

/** The language of the first moments, until the stored setting has been read. */
export function detectLocale(): Promise<void> {
  return switchLocale(readLocaleCookie() ?? matchLocale(navigator.languages) ?? 'en')
}
