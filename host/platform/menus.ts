/** A command whose text, shortcut and behaviour come from the platform. */
export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'close'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'startSpeaking'
  | 'stopSpeaking'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'window'
  | 'help'

export interface MenuItem {
  label?: string
  role?: MenuRole
  type?: 'separator' | 'checkbox'
  checked?: boolean
  enabled?: boolean
  submenu?: MenuItem[]
  click?: () => void
}

export interface JumpTask {
  title: string
  program: string
  args: string
  iconPath: string
  iconIndex: number
}

export interface Menus {
  setApplicationMenu(items: MenuItem[]): void
  setDockMenu(items: MenuItem[]): void
  /** Answers "ok" or the reason for the refusal. */
  setJumpList(tasks: JumpTask[]): string
  /** Pops up at the pointer, for the frame of the last context-menu event. */
  popUp(items: MenuItem[]): void
  /** `accelerator` is written like "CommandOrControl+Shift+R". */
  registerShortcut(accelerator: string, action: () => void): void
  unregisterShortcut(accelerator: string): void
}
