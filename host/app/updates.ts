/*
 * Relays each status of the updater to the page and logs most of them. The returned function
 * attaches the listener before it checks, so the first check's statuses are not missed.
 */
import type { AutoUpdateStatus } from '@shared/channels/app'
import type { HostContext } from './context'

function logLineFor(update: AutoUpdateStatus): string | null {
  switch (update.status) {
    case 'checking-for-update':
      return 'Checking for update...'
    case 'update-available':
      return 'Update available.'
    case 'update-not-available':
      return 'Update not available.'
    case 'error':
      return `Error in auto-updater. ${update.error}`
    case 'download-progress': {
      const { bytesPerSecond, percent, transferred, total } = update
      return `Download speed: ${bytesPerSecond} - Downloaded ${percent}% (${transferred}/${total})`
    }
    case 'update-downloaded':
      // Not logged, but still posted to the page.
      return null
  }
}

/** Each call checks for an update; only the first attaches the relay to the window. */
export function createUpdateRelay({ platform: { updates }, post }: HostContext): () => void {
  let isListening = false
  return () => {
    if (!isListening) {
      updates.listen((update) => {
        const line = logLineFor(update)
        if (line) console.log(line)
        post('main->renderer:autoUpdate', update)
      })
    }
    isListening = true
    // Nobody waits for the check. A failure is logged here and would otherwise be an unhandled
    // rejection.
    updates.checkAndNotify().catch(console.error)
  }
}
