import { shallowRef } from 'vue'
import type { Import } from './useImport'

/** The import whose dialog the lock has taken away. */
export const importBehindLock = shallowRef<Import>()

/** Also one whose file has only just been chosen, or is still to be. A reload would drop it. */
export const hasImportBehindLock = (): boolean =>
  !!importBehindLock.value && importBehindLock.value.state !== 'ended'
