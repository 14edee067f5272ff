import { randomUuid } from '@shared/runtime'

/** Resolves once every message posted to this window so far has been delivered. */
export function pendingMessages(): Promise<void> {
  const marker = randomUuid()
  return new Promise((resolve) => {
    window.addEventListener('message', function onMessage({ data }) {
      if (data !== marker) return
      window.removeEventListener('message', onMessage)
      resolve()
    })
    window.postMessage(marker)
  })
}
