/*
 * Builds the application menu from lists of standard roles and hands it to the platform in one
 * call. The lists are building blocks, and the builder chooses among them by two facts: whether
 * the system is macOS and whether the app is packaged. Only the help links bring a click handler
 * of their own, which opens a configured address through `openOutside`.
 */
import type { MenuItem, MenuRole } from '../../platform/menus'
import type { HostContext } from '../context'
import { openOutside } from '../openOutside'

/** Standard commands; "-" is a separator. */
function commands(...roles: (MenuRole | '-')[]): MenuItem[] {
  return roles.map((role) => (role === '-' ? { type: 'separator' } : { role }))
}

const MAC_APPLICATION = commands(
  'about',
  '-',
  'services',
  '-',
  'hide',
  'hideOthers',
  'unhide',
  '-',
  'quit',
)
const EDIT = commands('undo', 'redo', '-', 'cut', 'copy', 'paste')
const MAC_EDIT: MenuItem[] = [
  ...commands('pasteAndMatchStyle', 'delete', 'selectAll', '-'),
  { label: 'Speech', submenu: commands('startSpeaking', 'stopSpeaking') },
]
/**
 * Added only when the app is not packaged. The last separator divides these entries from
 * `togglefullscreen`, which otherwise stands alone.
 */
const DEVELOPER_VIEW = [
  ...commands('reload', 'forceReload', 'toggleDevTools', '-'),
  ...commands('resetZoom', 'zoomIn', 'zoomOut', '-'),
]

export function buildApplicationMenu({ platform: { app, menus }, config }: HostContext): void {
  const isMac = app.os === 'darwin'
  const link = (label: string, url: string) => ({ label, click: () => openOutside(app, url) })
  const editing = isMac ? MAC_EDIT : commands('delete', '-', 'selectAll')
  const windows = isMac ? commands('-', 'front', '-', 'window') : commands('close')

  // On macOS the leading menu holds `quit`, so File offers `close`. Elsewhere File offers `quit`,
  // and `close` moves to Window.
  menus.setApplicationMenu([
    ...(isMac ? [{ label: app.name, submenu: MAC_APPLICATION }] : []),
    { label: 'File', submenu: commands(isMac ? 'close' : 'quit') },
    { label: 'Edit', submenu: [...EDIT, ...editing] },
    {
      label: 'View',
      submenu: [...(app.isPackaged ? [] : DEVELOPER_VIEW), { role: 'togglefullscreen' }],
    },
    { label: 'Window', submenu: [...commands('minimize', 'zoom'), ...windows] },
    {
      role: 'help',
      submenu: [
        link('Rideva', config.websiteUrl),
        link('Help Desk', config.helpDeskUrl),
        link('Blog', config.blogUrl),
      ],
    },
  ])
}
