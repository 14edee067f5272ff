import type { ImportError } from '@shared/channels/import'
import { t } from '@window/services/i18n'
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

export function reportImport(errors: ImportError[], savedCount: number, fileName: string): void {
  if (errors.length === 0 && savedCount === 0) {
    const name = fileName.slice(fileName.lastIndexOf('.') + 1).toUpperCase()
    return showError(t('error.errorMessageNoImportEntriesFound', { name }))
  }
  for (const text of importErrorTexts(errors)) showError(text)
  // An error without an entry's number, such as a cancellation, left a part of the file unread.
  const isReadWhole = errors.every(({ index }) => index !== undefined)
  if (savedCount > 0 && isReadWhole) whisper('success', t('success.successMessageImport'))
}
