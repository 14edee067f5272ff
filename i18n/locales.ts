export const localeCodes = [
  'en',
  'zh-Hant',
  'zh-Hans',
  'ja',
  'ko',
  'it',
  'fr',
  'pt',
  'pt-BR',
  'de',
  'es',
  'ru',
  'th',
  'id',
  'sv',
  'ar',
  'he',
] as const

export type LocaleCode = (typeof localeCodes)[number]

export const localeList = localeCodes.map((code) => ({ code, language: code }))

export function isLocaleCode(value: unknown): value is LocaleCode {
  return localeList.some(({ code }) => code === value)
}

function widerCodes(tag: string): string[] {
  try {
    const { language, script } = new Intl.Locale(tag).maximize()
    return [tag, `${language}-${script}`, language]
  } catch {
    // A system without a language reports "c" or "en-US@posix", which are no language tags.
    return []
  }
}

/** The first of the system's languages that we speak, exactly or as a regional variant. */
export function matchLocale(preferred: readonly string[]): LocaleCode | undefined {
  return preferred.flatMap(widerCodes).find(isLocaleCode)
}
