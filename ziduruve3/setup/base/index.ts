import type { AnyExtension } from '@tiptap/core'
import { CharacterCount, Dropcursor } from '@tiptap/extensions'
import { keyboardShortcuts } from './keyboardShortcuts'
import { leaveWholeSelection } from './leaveWholeSelection'
import { placeholder } from './placeholder'
import { search } from './search'
import { tabInLists } from './tabInLists'
import { trailingNode } from './trailingNode'
import { undoEnterRule } from './undoEnterRule'

/** What the page shell and `EditorCommands` count on in every mode. */
export const baseExtensions: AnyExtension[] = [
  Dropcursor.configure({ color: 'var(--accent-color, #00c8ab)' }),
  CharacterCount,
  search,
  tabInLists,
  trailingNode,
  keyboardShortcuts,
  placeholder,
  leaveWholeSelection,
  undoEnterRule,
]

/** The `Setup` of a mode: its schema and behaviour. */
export interface EditorSetup {
  getExtensions(formatType: string): AnyExtension[]
}
