/*
 * Fills the menus that the system's launcher shows for the app, the macOS Dock menu and the
 * Windows jump list, from the same kind of items. A Dock entry is a click handled in this process.
 * A jump list entry instead starts the executable with arguments, so its action travels as text.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { DockMenuItem } from '@shared/channels/app'
import { safeSegment } from '../../disk/safeSegment'
import type { DesktopPlatform } from '../../platform/desktopPlatform'
import type { MainWindow } from '../window/mainWindow'

export function setDockMenu(
  platform: DesktopPlatform,
  mainWindow: MainWindow,
  items: DockMenuItem[],
) {
  const entries = items.map(({ label, postOpenWinMessage = null }) => ({
    label,
    click() {
      // Stored first, because neither call below takes the action as an argument.
      mainWindow.pendingAction = postOpenWinMessage
      if (mainWindow.current) mainWindow.postPendingAction()
      else mainWindow.createWindow()
    },
  }))
  platform.menus.setDockMenu(entries)
}

export function setJumpList({ app, menus }: DesktopPlatform, items: DockMenuItem[]): string {
  const resources = app.isPackaged ? app.resourcesFolder : join(app.appFolder, 'buildResources')
  // The quotes keep a folder with spaces in its path together as one argument.
  const prefix = app.needsAppFolderArgument ? `"${app.appFolder}" ` : ''
  const tasks = items.map(({ label, id = '' }) => {
    const icon = join(resources, 'jumpIcons', `${safeSegment(id)}.ico`)
    // An item without an icon file of its own shows the executable's icon.
    return {
      title: label,
      program: app.executable,
      args: `${prefix}--new-window --jump-${id}`,
      iconPath: existsSync(icon) ? icon : app.executable,
      iconIndex: 0,
    }
  })
  const result = menus.setJumpList(tasks)
  if (result !== 'ok') console.warn('Unable to update Windows Jump List:', result)
  return result
}
