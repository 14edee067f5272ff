import { onScopeDispose } from 'vue'

/** Runs `work` on the next display frame. Requests made until then are one request. */
export function useFrameRequest(work: () => void) {
  let frame = 0
  let disposed = false

  function request() {
    if (disposed) return
    frame ||= requestAnimationFrame(() => {
      frame = 0
      work()
    })
  }

  function cancel() {
    cancelAnimationFrame(frame)
    frame = 0
  }

  onScopeDispose(() => {
    disposed = true
    cancel()
  })

  return { request, cancel }
}
