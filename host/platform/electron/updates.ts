/*
 * Passes the events of electron-updater on as statuses and starts a check against a generic feed.
 * The events are not stored, so `listen` has to come before `checkAndNotify` for a listener to
 * hear the whole check.
 */
import updater from 'electron-updater'
import type { Updates } from '../desktopPlatform'

const PLAIN_EVENTS = [
  'checking-for-update',
  'update-available',
  'update-not-available',
  'update-downloaded',
] as const

/** Without a feed nothing is checked. */
export function createUpdates(feedUrl: string | undefined): Updates {
  return {
    listen(listener) {
      const { autoUpdater } = updater
      for (const status of PLAIN_EVENTS) autoUpdater.on(status, () => listener({ status }))
      // An error without a stack is reported with null.
      autoUpdater.on('error', ({ stack = null }) => listener({ status: 'error', error: stack }))
      autoUpdater.on('download-progress', ({ bytesPerSecond, percent, transferred, total }) =>
        listener({ status: 'download-progress', bytesPerSecond, percent, transferred, total }),
      )
    },
    async checkAndNotify() {
      if (!feedUrl) return
      updater.autoUpdater.setFeedURL({ provider: 'generic', url: feedUrl })
      await updater.autoUpdater.checkForUpdatesAndNotify()
    },
  }
}
