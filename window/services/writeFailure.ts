import { Dexie } from 'dexie'
import type { MessageKey } from './i18n'

/** What to tell of a write to the journal that has failed. */
export const writeFailureKey = (error: unknown): MessageKey =>
  error instanceof Dexie.DexieError ? 'error.errorMessageCannotWrite' : 'error.errorMessageDefault'
