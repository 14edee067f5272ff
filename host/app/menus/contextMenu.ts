/*
 * Turns the window's JSON description of a context menu into native entries and pops them up. One
 * item may yield several entries or none, so the results are flattened: the spell checker's item
 * unfolds into suggestions, a known custom item becomes an entry or a submenu, and the rest become
 * separators or editing commands. Custom entries do no work here, since a click only posts their
 * text back to the window.
 */
import type { ContextMenuItem } from '@shared/channels/app'
import { z } from 'zod'
import type { MenuItem, MenuRole } from '../../platform/menus'
import { jsonText } from '../channels'
import type { HostContext } from '../context'
import type { MainWindow } from '../window/mainWindow'

const SEPARATOR: MenuItem = { type: 'separator' }
const EDITING_ROLES: MenuRole[] = [
  'undo',
  'redo',
  'cut',
  'copy',
  'paste',
  'pasteAndMatchStyle',
  'delete',
  'selectAll',
]

const childItem = z.object({
  label: z.string().optional(),
  role: z.string().optional(),
  type: z.literal('separator').optional(),
  checked: z.boolean().optional(),
  enabled: z.boolean().optional(),
})
const topItem = childItem.extend({
  payload: z.string().optional(),
  action: z.string().optional(),
  children: z.array(childItem).optional(),
})
/**
 * Empty or missing text is read as `null`, which stands for no items.
 */
const menuText = z.preprocess((text) => text || 'null', jsonText(z.array(topItem).nullable()))

export function registerContextMenuChannel(context: HostContext, mainWindow: MainWindow): void {
  const { channels, platform, post } = context

  // Without a text the entry is still shown, but its click posts nothing.
  const sending = (label?: string, text?: string): MenuItem => ({
    label,
    click: () => text && post('main->renderer:handleContextMenu', text),
  })

  // With the suggestions "the" and "ten" for "teh", this gives both words, a separator and the
  // entry that adds "teh" to the dictionary. Without suggestions the separator is dropped, and
  // without a misspelled word so is the dictionary entry.
  function spellingEntries(label?: string): MenuItem[] {
    const { suggestions, misspelledWord } = mainWindow.lastSpellingFacts
    const entries: MenuItem[] = suggestions.map((word) => ({
      label: word,
      click: () => mainWindow.current?.replaceMisspelling(word),
    }))
    if (!misspelledWord) return entries
    if (entries.length > 0) entries.push(SEPARATOR)
    return [...entries, { label, click: () => platform.spelling.addToDictionary(misspelledWord) }]
  }

  // The payload decides what a click sends back: a `delete:` payload goes back whole,
  // `addEditorLinks` sends its action, and the two submenus send the chosen child's `role`. Any
  // other payload yields no entry.
  function customEntries({ label, payload, action, children = [] }: ContextMenuItem): MenuItem[] {
    if (payload?.startsWith('delete:')) return [sending(label, payload)]
    if (payload === 'addEditorLinks') return [sending(label, action)]
    if (payload !== 'editorFont' && payload !== 'editorParagraphStyles') return []
    const submenu = children.map(({ type, label, role, checked, enabled }): MenuItem => {
      if (type === 'separator') return SEPARATOR
      const entry = sending(label, role)
      return payload === 'editorFont' ? entry : { ...entry, type: 'checkbox', checked, enabled }
    })
    return [{ label, submenu }]
  }

  function entriesFor(item: ContextMenuItem): MenuItem[] {
    if (item.role === 'spellchecker') return spellingEntries(item.label)
    if (item.role === 'custom') return customEntries(item)
    if (item.type === 'separator') return [SEPARATOR]
    // The schema takes any string as a role, so only those in the list are passed on; for others
    // the role stays undefined.
    const role = EDITING_ROLES.find((each) => each === item.role)
    return [{ label: item.label, role, enabled: item.enabled }]
  }

  channels.handle('renderer->main:openContextMenu', { argument: menuText }, (items) => {
    const entries = (items ?? []).flatMap(entriesFor)
    // Where there is nothing to correct, its separator is left.
    while (entries[0]?.type === 'separator') entries.shift()
    if (entries.length > 0) platform.menus.popUp(entries)
  })
}
