/*
 * Turns menu kinds into a list of items with translated labels and sends it to the host as JSON,
 * which shows the native menu. Views call `contextMenu.open`, which waits briefly before building;
 * `openTextFieldMenu` adds a default menu for editable elements. The two share the `opening` flag,
 * so the default gives way to a menu that a view has just asked for.
 */
import type { ContextMenuItem } from '@shared/channels/app'
import type { WordActiveStates } from '@shared/frames/word'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'

export type MenuKind =
  'edit' | 'view' | 'spellchecker' | 'editorContextmenu' | 'separator' | `delete:${string}`

interface EditorState {
  activeStates?: Partial<WordActiveStates>
}

/** Gives the host time to learn which word lies under the pointer. */
const OPEN_DELAY_MS = 100

/**
 * One shared object, because `buildNativeContextMenu` finds a trailing separator by identity; an
 * equal copy would stay in the menu.
 */
const SEPARATOR: ContextMenuItem = { type: 'separator' }
const FONT_ROLES = [
  'bold',
  'italic',
  'strikethrough',
  'underline',
  'highlight',
  'textColor',
] as const

type ParagraphStyle =
  `header${1 | 2 | 3}` | 'blockquote' | 'orderedList' | 'unorderedList' | 'taskList'

function command(role: 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll'): ContextMenuItem {
  return { label: t(`contextMenu.${role}`), role }
}

function paragraphStyles(active: Partial<WordActiveStates>): ContextMenuItem[] {
  const headingLevel = active.heading?.active ? active.heading.level : undefined
  // A style that is undefined in the active states counts as unchecked. Lists and headings are
  // disabled inside a quote, while the quote passes its own condition and is disabled inside an
  // active heading.
  const style = (role: ParagraphStyle, checked = false, enabled = !active.blockquote) => ({
    label: t(`paragraphStyle.${role}`),
    role,
    checked,
    enabled,
  })
  return [
    ...([1, 2, 3] as const).map((level) => style(`header${level}`, headingLevel === level)),
    style('blockquote', active.blockquote, headingLevel === undefined),
    SEPARATOR,
    style('orderedList', active.orderedList),
    style('unorderedList', active.bulletList),
    style('taskList', active.taskList),
  ]
}

function editorItems({ activeStates = {} }: EditorState): ContextMenuItem[] {
  return [
    {
      label: t('contextMenu.paragraphStyles'),
      role: 'custom',
      payload: 'editorParagraphStyles',
      children: paragraphStyles(activeStates),
    },
    SEPARATOR,
    ...(['addTable', 'addLink'] as const).map((action) => ({
      label: t(`contextMenu.${action}`),
      role: 'custom',
      payload: 'addEditorLinks',
      action,
    })),
    SEPARATOR,
    {
      label: t('contextMenu.font.name'),
      role: 'custom',
      payload: 'editorFont',
      children: FONT_ROLES.map((role) => ({ label: t(`contextMenu.font.${role}`), role })),
    },
    SEPARATOR,
  ]
}

function expand(kind: MenuKind, editor: EditorState): ContextMenuItem[] {
  switch (kind) {
    case 'edit': {
      const editing = (['cut', 'copy', 'paste', 'delete'] as const).map(command)
      return [...editing, SEPARATOR, command('selectAll'), SEPARATOR]
    }
    case 'view':
      return [command('copy'), SEPARATOR, command('selectAll'), SEPARATOR]
    case 'spellchecker':
      return [{ label: t('contextMenu.addToDictionary'), role: 'spellchecker' }, SEPARATOR]
    case 'editorContextmenu':
      return editorItems(editor)
    case 'separator':
      return [SEPARATOR]
    default:
      // The whole kind travels as the payload, so `delete:/17-a` tells the receiver which entry is
      // meant. An unknown kind adds nothing.
      if (!kind.startsWith('delete:')) return []
      return [{ label: t('delete.delete'), role: 'custom', payload: kind }]
  }
}

export async function buildNativeContextMenu(
  kinds: MenuKind[],
  editor: EditorState = {},
): Promise<void> {
  const items = kinds.flatMap((kind) => expand(kind, editor))
  if (items.length === 0) return
  // Groups end with a separator so that they can be joined in any order; the last one has nothing
  // to divide. Just one is removed.
  if (items.at(-1) === SEPARATOR) items.pop()
  try {
    await bridge.invoke('renderer->main:openContextMenu', JSON.stringify(items))
  } catch (error) {
    // A failed call is only logged, so `open` can leave the promise unawaited.
    console.error('Error sending IPC message:', error)
  }
}

/**
 * True from a request until its delay has passed.
 */
let opening = false

export const contextMenu = {
  /** The choice comes back as the host message `main->renderer:handleContextMenu`. */
  open(kinds: MenuKind[], editor?: EditorState): void {
    opening = true
    // The flag is set before the timer starts, so a window listener later in the same event
    // already sees it.
    setTimeout(() => {
      opening = false
      void buildNativeContextMenu(kinds, editor)
    }, OPEN_DELAY_MS)
  },
}

/** Heard on the window, after the views: a text field that asked for no other menu gets "edit". */
export function openTextFieldMenu({ target }: MouseEvent): void {
  if (!opening && target instanceof Element && target.matches(':read-write')) {
    contextMenu.open(['edit'])
  }
}
