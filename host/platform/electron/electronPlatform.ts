/*
 * Assembles the `DesktopPlatform` from Electron's modules and the shared system helpers. Two
 * variables tie its parts together: the open window, to which file dialogs and pop-up menus
 * attach, and the frame of the last context-menu event, which the next pop-up menu uses up.
 * Creation must come before Electron is ready, since both the application and the web part set up
 * things that the engine reads at its start.
 */
import type { Settings } from '@shared/config/publicConfig'
import { app, dialog, globalShortcut, Menu, net, session, systemPreferences } from 'electron'
import type { BrowserWindow, WebFrameMain } from 'electron'
import type { DesktopPlatform } from '../desktopPlatform'
import { coreLocation } from '../system/coreLocation'
import { systemCredentials } from '../system/credentials'
import { windowsHello } from '../system/windowsHello'
import { createApplication } from './application'
import { createUpdates } from './updates'
import { createWeb } from './web'
import { createBrowserWindow, driveWindow } from './window'

export function createElectronPlatform(settings: Settings): DesktopPlatform {
  let window: BrowserWindow | undefined
  let contextMenuFrame: WebFrameMain | undefined
  const application = createApplication(settings)

  return {
    app: application,
    web: createWeb(),
    openWindow(options) {
      window = createBrowserWindow(options)
      // From here on the file dialogs answer as if cancelled, instead of using a destroyed window.
      window.on('closed', () => (window = undefined))
      // Registered ahead of the listener that `driveWindow` adds for the same event. Listeners run
      // in that order, so the frame is known before `onContextMenu` could open a menu.
      window.webContents.on('context-menu', (_event, { frame }) => {
        contextMenuFrame = frame ?? undefined
      })
      window.webContents.on('render-process-gone', (_event, { reason }) => {
        if (reason !== 'clean-exit') void application.abort('The window has crashed')
      })
      return driveWindow(window, options)
    },
    menus: {
      setApplicationMenu: (items) => Menu.setApplicationMenu(Menu.buildFromTemplate(items)),
      setDockMenu: (items) => app.dock?.setMenu(Menu.buildFromTemplate(items)),
      setJumpList: (tasks) =>
        app.setJumpList([
          { type: 'tasks', items: tasks.map((task) => ({ type: 'task', ...task })) },
        ]),
      popUp(items) {
        const frame = contextMenuFrame ?? window?.webContents.mainFrame
        // A frame serves one menu; otherwise a menu opened in another way would get the frame of
        // an old click, which may be gone by then.
        contextMenuFrame = undefined
        Menu.buildFromTemplate(items).popup({ window, frame })
      },
      registerShortcut: (accelerator, action) => void globalShortcut.register(accelerator, action),
      unregisterShortcut: (accelerator) => globalShortcut.unregister(accelerator),
    },
    dialogs: {
      async open({ multiple, ...options }) {
        if (!window) return []
        const { filePaths } = await dialog.showOpenDialog(window, {
          ...options,
          properties: multiple ? ['openFile', 'multiSelections'] : ['openFile'],
          securityScopedBookmarks: true,
        })
        return filePaths
      },
      // The `closing` signal is not taken here: the dialog stays until the user answers it.
      async save(options) {
        if (!window) return null
        const { canceled, filePath } = await dialog.showSaveDialog(window, {
          ...options,
          // Unless told to, Linux does not ask before replacing a file, and macOS makes no folder.
          properties: ['showOverwriteConfirmation', 'createDirectory'],
          securityScopedBookmarks: true,
        })
        return canceled ? null : filePath
      },
    },
    spelling: {
      availableLanguages: () => session.defaultSession.availableSpellCheckerLanguages,
      languages: () => session.defaultSession.getSpellCheckerLanguages(),
      // Does nothing on macOS, where the system's own spelling checker detects the language.
      setLanguages: (codes) => session.defaultSession.setSpellCheckerLanguages(codes),
      setEnabled: (enabled) => session.defaultSession.setSpellCheckerEnabled(enabled),
      addToDictionary: (word) => void session.defaultSession.addWordToSpellCheckerDictionary(word),
    },
    biometrics: {
      ...windowsHello,
      hasTouchId: () => systemPreferences.canPromptTouchID(),
      promptTouchId: (message) => systemPreferences.promptTouchID(message),
    },
    mediaAccess: {
      ask: (type) => systemPreferences.askForMediaAccess(type),
      status: (type) => systemPreferences.getMediaAccessStatus(type),
    },
    updates: createUpdates(settings.RIDEVA_UPDATE_URL),
    location: coreLocation,
    credentials: systemCredentials,
    // The default comes first, so a caller's own `credentials` would win; without one, no cookies
    // are sent.
    fetch: (url, init) => net.fetch(String(url), { credentials: 'omit', ...init }),
  }
}
