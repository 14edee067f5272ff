import type { ImportError } from '@shared/channels/import'
import { currentLocale, t } from '@window/services/i18n'
import { showError, whisper } from '../notices'

/** Each notice takes three seconds, so a thousand failed entries cannot have one each. */
const MAX_SINGLE_NOTICES = 5
const MAX_LISTED_NUMBERS = 20

function listNumbers(errors: ImportError[]): string {
  const listed = errors.slice(0, MAX_LISTED_NUMBERS).map(({ index }) => index)
  const unlisted = errors.length - listed.length
  return listed.join(', ') + (unlisted > 0 ? ` (+${unlisted})` : '')
}

/** One text per error; where there are many, one per kind, which lists the entries' numbers. */
export function importErrorTexts(errors: ImportError[]): string[] {
  const kinds = new Map<string | number, ImportError[]>()
  errors.forEach((error, position) => {
    const kind = errors.length > MAX_SINGLE_NOTICES ? `${error.errorCode} ${error.name}` : position
    if (!kinds.get(kind)?.push(error)) kinds.set(kind, [error])
  })
  return [...kinds.values()].map((alike) => {
    const { errorCode, name = '' } = alike[0]!
    return t(errorCode, { name, index: listNumbers(alike) })
  })
}

/** As the dialog counts them while they arrive. */
export function savedText(count: number): string {
  return `${t('profile.journalEntries')} · ${count.toLocaleString(currentLocale.value)}`
}

export function reportImport(errors: ImportError[], savedCount: number, fileName: string): void {
  if (errors.length === 0 && savedCount === 0) {
    const name = fileName.slice(fileName.lastIndexOf('.') + 1).toUpperCase()
    return showError(t('error.errorMessageNoImportEntriesFound', { name }))
  }
  for (const text of importErrorTexts(errors)) showError(text)
  if (savedCount === 0) return
  // Whoever does not hear that the others arrived imports the file again, and has them twice.
  whisper(
    'success',
    errors.length === 0 ? t('success.successMessageImport') : savedText(savedCount),
  )
}
