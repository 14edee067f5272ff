import { Extension, type AnyExtension } from '@tiptap/core'
import { Table, TableCell, TableRow } from '@tiptap/extension-table'
import { Text } from '@tiptap/extension-text'
import { Gapcursor, UndoRedo } from '@tiptap/extensions'
import type { TitlePage } from '../../formats/screenplay/syntaxTree'
import { baseExtensions, type EditorSetup } from '../base'
import { chosen } from '../base/chosenDefaults'
import { forcedParagraph, paragraph, textAlign } from './action'
import { apart } from './apart'
import { autocomplete } from './autocomplete'
import { heading, pageBreak, synopsis, transition } from './blocks'
import { boneyard } from './boneyard'
import { lineBreak } from './lineBreak'
import { marks } from './marks'
import { note } from './note'
import { pastedElements } from './pastedElements'
import { plainText } from './plainText'
import { pastNumbers, sceneHeading, sceneHeadingNumber, sceneHeadingTitle } from './sceneHeading'
import { character, characterDialogueBlock, dialogue } from './speech'

declare module '@tiptap/core' {
  interface Storage {
    titlePageStorage: { titlePage: TitlePage; source: string }
  }
}

/**
 * The title page is kept beside the document: it is in neither the HTML nor the undo history. So is the Fountain text
 * that was loaded.
 */
const titlePageStorage = Extension.create({
  name: 'titlePageStorage',
  addStorage: () => ({ titlePage: {}, source: '' }),
})

/** Fountain's tables have no header, and one line to a cell. */
const table = [
  chosen(Table).configure({ resizable: false }),
  TableRow.extend({ content: 'tableCell*' }),
  TableCell.extend({
    content: 'paragraph',
    parseHTML: () => [{ tag: 'td' }, { tag: 'th' }],
    addAttributes() {
      // None has a width, and the library would count the cells before each to look for it.
      return { ...this.parent?.(), colwidth: { default: null, parseHTML: () => null } }
    },
  }),
]

class ScreenplaySetup implements EditorSetup {
  getExtensions(formatType: string): AnyExtension[] {
    return formatType === 'fountain' ? this.getFountainExtensions() : []
  }

  getFountainExtensions(): AnyExtension[] {
    return [
      // Only top-level elements are in the group "block", the paragraph first as the default.
      Text,
      chosen(Gapcursor),
      chosen(UndoRedo),
      ...marks,
      paragraph,
      forcedParagraph,
      heading,
      sceneHeading,
      sceneHeadingTitle,
      sceneHeadingNumber,
      pastNumbers,
      dialogue,
      character,
      characterDialogueBlock,
      transition,
      synopsis,
      pageBreak,
      boneyard,
      note,
      textAlign,
      lineBreak,
      ...table,
      titlePageStorage,
      plainText,
      apart,
      pastedElements,
      autocomplete,
      ...baseExtensions,
    ]
  }
}

export { ScreenplaySetup as Setup }
