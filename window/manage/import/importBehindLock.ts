import { shallowRef } from 'vue'
import type { Import } from './useImport'

/** The import whose dialog the lock has taken away. */
export const importBehindLock = shallowRef<Import>()
