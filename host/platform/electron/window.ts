import { fileURLToPath } from 'node:url'
import { BrowserWindow, clipboard, screen } from 'electron'
import type { AppWindow, WindowOptions } from '../window'
import { IPC } from './ipc'
import { isOwnPage } from './web'

const PRELOAD = 'electronPreload.cjs'

export function createBrowserWindow(options: WindowOptions): BrowserWindow {
  const { width, height, minWidth, minHeight, titleBar } = options
  return new BrowserWindow({
    width,
    height,
    minWidth,
    minHeight,
    ...titleBar,
    show: false,
    vibrancy: 'under-window',
    webPreferences: {
      preload: fileURLToPath(new URL(PRELOAD, import.meta.url)),
      contextIsolation: true,
      sandbox: true,
      experimentalFeatures: true,
      enableBlinkFeatures: 'LangAttributeAwareFormControlUI',
    },
  })
}

/** Loads the pages into the window and reports its events. */
export function driveWindow(window: BrowserWindow, options: WindowOptions): AppWindow {
  const { webContents } = window
  let closable = true

  // `setClosable` does nothing on Linux, so the close event is the guard on every system.
  window.on('close', (event) => {
    if (closable) return
    event.preventDefault()
    options.onCloseRefused()
  })
  window.on('closed', options.onClosed)
  window.on('resize', () => options.onResize(window.getBounds()))
  webContents.on('did-navigate', () => (closable = true))
  webContents.on('render-process-gone', () => (closable = true))
  webContents.on('will-navigate', (event) => {
    // A link in a frame must not even lead the window to another of its own pages.
    if (!isOwnPage(event.url) || event.initiator?.parent) event.preventDefault()
  })
  webContents.on('context-menu', (_event, { dictionarySuggestions, misspelledWord }) =>
    options.onContextMenu({ suggestions: dictionarySuggestions, misspelledWord }),
  )
  // The session's switch, unlike the window's preference, can be turned on again later.
  webContents.session.setSpellCheckerEnabled(options.spellcheck)
  window.loadURL(options.url).catch(console.error)
  if (options.devTools) webContents.openDevTools()

  return {
    post(channel, payload) {
      // A closing window loses its page before it reports "closed".
      if (!webContents.isDestroyed()) webContents.send(IPC.message, channel, payload)
    },
    show: () => window.show(),
    focus: () => window.focus(),
    close: () => window.close(),
    minimize: () => window.minimize(),
    maximize: () => window.maximize(),
    restore: () => (window.isMinimized() ? window.restore() : window.unmaximize()),
    async state() {
      if (window.isMinimized()) return 'minimized'
      return window.isMaximized() ? 'maximized' : 'normal'
    },
    setClosable: (value) => void (closable = value),
    isDocumentEdited: () => window.isDocumentEdited(),
    setDocumentEdited: (edited) => window.setDocumentEdited(edited),
    flashFrame: (flashing) => window.flashFrame(flashing),
    setTitleBarOverlay: (overlay) => window.setTitleBarOverlay(overlay),
    async cursorPoint() {
      const pointer = screen.getCursorScreenPoint()
      const content = window.getContentBounds()
      return { x: pointer.x - content.x, y: pointer.y - content.y }
    },
    replaceMisspelling: (word) => webContents.replaceMisspelling(word),
    toggleDevTools: () => webContents.toggleDevTools(),
    // The system's print dialog shows nothing of the page.
    closeSurfaces() {},
    clearSelection: () => clipboard.selection.clear(),
  }
}
