import type { HostContext } from '../context'
import type { MainWindow } from '../window/mainWindow'

/** The shortcuts that the host holds while the window has the focus. */
export function createAccelerators({ platform, secrets }: HostContext, mainWindow: MainWindow) {
  // The reload keys are taken only so that they cannot throw unsaved text away.
  const swallow = () => {}
  const shortcuts = new Map<string, () => void>([
    ['CommandOrControl+S', () => mainWindow.post('main->renderer:saveAndCloseIfDirty', undefined)],
    ['CommandOrControl+R', swallow],
    ['CommandOrControl+Shift+R', swallow],
    // The browser would look only through the rows that are drawn, and print the whole window.
    ['CommandOrControl+F', () => mainWindow.post('main->renderer:search', undefined)],
    ['CommandOrControl+P', () => mainWindow.post('main->renderer:printEntry', undefined)],
  ])
  if (secrets.openDevToolKey) {
    const toggle = () => mainWindow.current?.toggleDevTools()
    shortcuts.set(`CommandOrControl+Shift+${secrets.openDevToolKey}`, toggle)
  }
  for (const keys of ['F5', 'CommandOrControl+F5', 'Shift+F5']) shortcuts.set(keys, swallow)

  return {
    registerAccelerators(): void {
      for (const [keys, action] of shortcuts) platform.menus.registerShortcut(keys, action)
    },
    unregisterAccelerators(): void {
      for (const keys of shortcuts.keys()) platform.menus.unregisterShortcut(keys)
    },
  }
}
