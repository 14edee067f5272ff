/*
 * Sends the page a menu without its click handlers, with a number for each item, and uses the
 * number that comes back to find the item and act on it.
 */
import type { MenuItem, MenuRole } from '../menus'
import type { ChromiumWindow } from './chromiumWindow'
import type { DrawnMenuItem } from './protocol'

const ROLE_LABELS: Partial<Record<MenuRole, string>> = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  pasteAndMatchStyle: 'Paste and Match Style',
  delete: 'Delete',
  selectAll: 'Select All',
}

/** Has the page draw the menu, and carries out the choice. */
export async function popUpMenu(window: ChromiumWindow, items: MenuItem[]): Promise<void> {
  const byId: MenuItem[] = []
  // `push` returns the new length, so the id is the item's index. A parent is numbered before its
  // submenu: parent 0, entries 1 and 2.
  const describe = (item: MenuItem): DrawnMenuItem => ({
    id: byId.push(item) - 1,
    label: item.label ?? (item.role && ROLE_LABELS[item.role]) ?? '',
    separator: item.type === 'separator',
    enabled: item.enabled ?? true,
    checked: item.type === 'checkbox' ? Boolean(item.checked) : undefined,
    submenu: item.submenu?.map(describe),
  })

  // With no document or no choice the index is -1, which finds nothing, so nothing happens.
  const chosen = byId[(await window.document?.call('showMenu', items.map(describe))) ?? -1]
  // The editing roles are named like the browser's commands.
  if (chosen?.role) window.edit(chosen.role)
  else chosen?.click?.()
}
