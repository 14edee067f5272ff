/*
 * Puts together the editor extensions for LaTeX documents and hands them out through a setup
 * class. The list joins a reduced starter kit, the nodes and marks of LaTeX, the handling of
 * copies and pastes, the table parts and the base extensions. Two small extensions made here add a
 * preamble to the storage of the editor and a source argument to many node types.
 */
import { type AnyExtension, Extension } from '@tiptap/core'
import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'
import { StarterKit } from '@tiptap/starter-kit'
import { DEFAULT_PREAMBLE } from '../../formats/latex/writer/preamble'
import { baseExtensions, type EditorSetup } from '../base'
import { chosen } from '../base/chosenDefaults'
import { inlineTex } from '../shared/inlineTex'
import { link } from '../shared/link'
import { plainText } from '../shared/plainText'
import { atoms } from './atoms'
import { besideItsKind } from './besideItsKind'
import { hardBreak, newPage, pageBreak } from './breaks'
import { copiedLines } from './copiedLines'
import { commandFragment, commandFragmentArg, fragment, textAlignEnv } from './fragments'
import { image } from './image'
import { lineBelowPastes } from './lineBelowPastes'
import { bulletList, descriptionList, orderedList } from './lists'
import { colorTextStyle, fontFamilyTextStyle, highlight, underline, verb } from './marks'
import { pastedTerms } from './pastedTerms'
import { pasting } from './pasting'
import { tableExtensions } from './table'
import { chapter, figcaption, paragraph, part, section, textAlign, verbatim } from './textBlocks'
import { typography } from './typography'

declare module '@tiptap/core' {
  // The key has to equal the name of the extension below, under which Tiptap files its storage.
  interface Storage {
    preambleStorage: { preamble: string }
  }
}

const preambleStorage = Extension.create({
  name: 'preambleStorage',
  // The preamble lives beside the document and not in it, so changing it makes no transaction and
  // no step to undo.
  addStorage: () => ({ preamble: DEFAULT_PREAMBLE }),
})

/** Arguments that ride along as source: a short title, an item's label, a row's spacing. */
const optionalArgument = Extension.create({
  name: 'optionalArgument',

  // The boxes fragment and commandFragment are not listed, since they declare an attribute of this
  // name themselves, with an empty string as default.
  addGlobalAttributes: () => [
    {
      types: [
        'paragraph',
        'section',
        'chapter',
        'part',
        'figcaption',
        'textAlignEnv',
        'bulletList',
        'orderedList',
        'descriptionList',
        'listItem',
        'table',
        'tableRow',
        'image',
        'link',
        'hardBreak',
        'newPage',
        'pageBreak',
        'makeTitle',
        'tableOfContents',
      ],
      attributes: {
        attribute: {
          default: null,
          keepOnSplit: false,
          // An empty argument is read as null, the same as a missing one.
          parseHTML: (element) => element.getAttribute('attribute') || null,
        },
      },
    },
  ],
})

/** Of two typing rules for the same text, that of the later extension applies. */
function getLatexExtensions(): AnyExtension[] {
  // The parts of the kit that are switched off either have a counterpart further down, under the
  // same or another name, or are not taken from the kit. Two extensions of one name would clash in
  // the schema. What is not switched off stays, such as bold, with which written terms are marked.
  // The order of the list counts among extensions of equal priority; those with a higher one, such
  // as pastedTerms with 200, are moved ahead.
  return [
    chosen(StarterKit).configure({
      blockquote: false,
      bulletList: false,
      code: false,
      codeBlock: false,
      document: false,
      dropcursor: false,
      hardBreak: false,
      heading: false,
      horizontalRule: false,
      link: false,
      orderedList: false,
      paragraph: false,
      strike: false,
      trailingNode: false,
      underline: false,
    }),
    paragraph,
    textAlign,
    underline,
    inlineTex,
    section,
    chapter,
    part,
    figcaption,
    link,
    verb,
    verbatim,
    image,
    ...atoms,
    descriptionList,
    bulletList,
    orderedList,
    hardBreak,
    pageBreak,
    newPage,
    textAlignEnv,
    fragment,
    commandFragment,
    commandFragmentArg,
    chosen(Superscript),
    chosen(Subscript),
    fontFamilyTextStyle,
    colorTextStyle,
    highlight,
    typography,
    copiedLines,
    besideItsKind,
    lineBelowPastes,
    pastedTerms,
    pasting,
    plainText,
    ...tableExtensions,
    optionalArgument,
    preambleStorage,
    ...baseExtensions,
  ]
}

class LatexSetup implements EditorSetup {
  /**
   * Any format but latex gets an empty list and no error.
   */
  getExtensions(formatType: string): AnyExtension[] {
    return formatType === 'latex' ? getLatexExtensions() : []
  }
}

export { LatexSetup as Setup }
