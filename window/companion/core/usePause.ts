import { onScopeDispose } from 'vue'

/** Gives `pause(ms)`. A pause that outlives the page never ends, so nothing runs after it. */
export function usePause() {
  const timers = new Set<number>()
  let disposed = false

  onScopeDispose(() => {
    disposed = true
    timers.forEach((timer) => clearTimeout(timer))
  })

  return (milliseconds: number) =>
    new Promise<void>((resolve) => {
      if (disposed) return
      const timer = window.setTimeout(() => {
        timers.delete(timer)
        resolve()
      }, milliseconds)
      timers.add(timer)
    })
}
