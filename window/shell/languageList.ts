import { localeCodes, type LocaleCode } from '@i18n/locales'

/** The languages that the user can choose: English first, each named in itself. */
export const languageList = {
  list(): { value: LocaleCode; text: string }[] {
    const others = localeCodes.filter((code) => code !== 'en').sort()
    return ['en' as const, ...others].map((value) => ({
      value,
      text: new Intl.DisplayNames(value, { type: 'language' }).of(value) ?? value,
    }))
  },
}
