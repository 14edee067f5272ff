import { shallowRef } from 'vue'

/** The first error that no handler took. */
export const fatalError = shallowRef<Error>()

export function reportFatalError(error: unknown): void {
  console.error(error)
  fatalError.value ??= error instanceof Error ? error : new Error(String(error))
}
