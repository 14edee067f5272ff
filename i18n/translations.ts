/// <reference types="vite/client" />
import type { Translation } from './catalogue'
import type { LocaleCode } from './locales'

export type TranslatedLocale = Exclude<LocaleCode, 'en'>

// Each locale is a chunk of its own, so that start-up reads only the chosen one.
const folders = import.meta.glob<Translation>(['./*/index.ts', '!./en/index.ts'], {
  import: 'default',
})

export async function loadTranslation(code: TranslatedLocale): Promise<Translation | undefined> {
  return folders[`./${code}/index.ts`]?.()
}
