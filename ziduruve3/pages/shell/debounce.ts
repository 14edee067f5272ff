import { onScopeDispose } from 'vue'

/** Each call restarts the wait. A wait still running ends with the page. */
export function useDebounce(action: () => void, delayMs: number): () => void {
  let timer: number | undefined
  onScopeDispose(() => clearTimeout(timer))
  return () => {
    clearTimeout(timer)
    timer = window.setTimeout(action, delayMs)
  }
}
