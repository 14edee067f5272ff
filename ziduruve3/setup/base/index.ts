/*
 * Gathers the editing behaviour that modes share into one flat list, which Tiptap turns into
 * schema, key bindings and plugins when an editor is created. Entries that are lists themselves,
 * such as the document's own extensions and the tab keys, are spread into it. Tiptap sorts by
 * `priority` first, 100 by default: `linesInCode` with 200 gets a key before the others,
 * `mixedLines` and `keyboardShortcuts` with 50 after them. Among equals the place in the list
 * decides, so moving an entry can change which handler takes a key or paste first.
 */
import type { AnyExtension } from '@tiptap/core'
import { CharacterCount, Dropcursor } from '@tiptap/extensions'
import { belowElement } from './belowElement'
import { cellPastes } from './cellPastes'
import { chosen } from './chosenDefaults'
import { clickedLine } from './clickedLine'
import { controlClick } from './controlClick'
import { deleteBeforeList } from './deleteBeforeList'
import { deletedBlocks } from './deletedBlocks'
import { drops } from './drops'
import { enterOverAll, enterOverLines } from './enterOverLines'
import { fittedPastes } from './fittedPastes'
import { focusedCaret } from './focusedCaret'
import { joinedLists } from './joinedLists'
import { keyboardShortcuts } from './keyboardShortcuts'
import { keyedCaret } from './keyedCaret'
import { leaveWholeSelection } from './leaveWholeSelection'
import { lineBreaks } from './lineBreaks'
import { linesInCode } from './linesInCode'
import { longWords } from './longWords'
import { middleClick } from './middleClick'
import { mixedLines } from './mixedLines'
import { nearestCell } from './nearestCell'
import { pastNodes } from './pastNodes'
import { pastTables } from './pastTables'
import { pastedBack } from './pastedBack'
import { placeholder } from './placeholder'
import { pulledSelection } from './pulledSelection'
import { search } from './search'
import { tabKeys } from './tab'
import { textWithoutKeys } from './textWithoutKeys'
import { touchedLines } from './touchedLines'
import { trailingNode } from './trailingNode'
import { typeBesideNodes } from './typeBesideNodes'
import { undoEnterRule } from './undoEnterRule'
import { undoneAlone } from './undoneAlone'
import { undoneInPlace } from './undoneInPlace'
import { wholeLines } from './wholeLines'
import { documentExtensions } from './wholeSource'

/** What the page shell and `EditorCommands` count on in every mode. */
export const baseExtensions: AnyExtension[] = [
  ...documentExtensions,
  chosen(Dropcursor).configure({ color: 'var(--accent-color, #00c8ab)' }),
  chosen(CharacterCount),
  belowElement,
  fittedPastes,
  focusedCaret,
  cellPastes,
  clickedLine,
  controlClick,
  deleteBeforeList,
  deletedBlocks,
  drops,
  enterOverAll,
  enterOverLines,
  joinedLists,
  keyedCaret,
  lineBreaks,
  linesInCode,
  longWords,
  middleClick,
  mixedLines,
  nearestCell,
  pastNodes,
  pastTables,
  pastedBack,
  pulledSelection,
  search,
  ...tabKeys,
  textWithoutKeys,
  touchedLines,
  trailingNode,
  keyboardShortcuts,
  placeholder,
  leaveWholeSelection,
  typeBesideNodes,
  undoEnterRule,
  undoneAlone,
  undoneInPlace,
  wholeLines,
]

/** The `Setup` of a mode: its schema and behaviour. */
export interface EditorSetup {
  /**
   * The schema comes out of this list as well, and an editor keeps its schema for life, so
   * extensions for another `formatType` take effect only in a newly created editor. The type is a
   * plain string: the compiler accepts any value here.
   */
  getExtensions(formatType: string): AnyExtension[]
}
