/*
 * Carries out what the page reports or asks without waiting for an answer: that it is ready, has
 * locked or unlocked, wants its window changed or has new colours. A signal is looked up by name
 * in one table, whose functions act on the main window and the lock. They share a flag that tells
 * whether the journal has been visible since the handler was made.
 */
import type { SignalName } from '@shared/channels/table'
import { z } from 'zod'
import { createPageViewReporter } from '../analytics'
import type { HostContext } from '../context'
import { createUpdateRelay } from '../updates'
import { TITLE_BAR_HEIGHT, type MainWindow } from './mainWindow'

const titleBarColors = z.object({ titlebarColor: z.string(), titlebarSymbolColor: z.string() })

/** Answers the function that acts on the window's one-way signals. */
export function createSignalHandler(context: HostContext, mainWindow: MainWindow) {
  const { app } = context.platform
  const relayAutoUpdates = createUpdateRelay(context)
  const reportPageView = createPageViewReporter(context)
  let hasShownJournal = false

  const handlers: Record<SignalName, (payload: unknown) => void | Promise<void>> = {
    appReady() {
      mainWindow.current?.show()
      for (const listener of mainWindow.pageLoadListeners) listener()
      relayAutoUpdates()
      // Not awaited, so that a slow or failed report holds up neither the pending action nor the
      // page.
      if (app.isPackaged) reportPageView().catch(console.error)
      mainWindow.postPendingAction()
    },
    locked(isLocked) {
      // Otherwise a middle click would paste what was read last, even into the passcode's field.
      if (isLocked && hasShownJournal && app.os === 'linux') mainWindow.current?.clearSelection()
      // Set after the check above and never reset. Of the signals true, false, true, only the last
      // clears the selection.
      hasShownJournal ||= !isLocked
      context.windowLock.set(Boolean(isLocked))
    },
    async manipulateWindow(action) {
      const window = mainWindow.current
      if (action === 'close') window?.close()
      if (action === 'minimize') window?.minimize()
      if (action !== 'maximize') return
      if ((await window?.state()) === 'maximized') window?.restore()
      else window?.maximize()
    },
    themeChanged(payload) {
      // A malformed payload throws here, before the theme or the title bar is touched.
      const { titlebarColor: color, titlebarSymbolColor: symbolColor } =
        titleBarColors.parse(payload)
      mainWindow.applyStoredTheme()
      if (app.os === 'darwin') return
      mainWindow.current?.setTitleBarOverlay({ color, symbolColor, height: TITLE_BAR_HEIGHT })
    },
  }

  return async (signal: string, payload: unknown): Promise<void> => {
    // Unknown names are dropped. Asking for an own property also keeps out inherited ones such as
    // `toString`.
    if (Object.hasOwn(handlers, signal)) await handlers[signal as SignalName](payload)
  }
}
