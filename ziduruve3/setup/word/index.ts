/*
 * Puts together the extensions of the word editor for one format. Two lists hold what only
 * Markdown or only HTML documents get, and a third holds what both share; the format's own list
 * comes first. The lists are built once, when the module loads, so each call hands out the same
 * extensions in a new array.
 */
import type { AnyExtension } from '@tiptap/core'
import { Code } from '@tiptap/extension-code'
import { TaskList } from '@tiptap/extension-list'
import { Color } from '@tiptap/extension-text-style'
import { Underline } from '@tiptap/extension-underline'
import { baseExtensions, type EditorSetup } from '../base'
import { chosen } from '../base/chosenDefaults'
import { blockTex } from '../shared/blockTex'
import { inlineTex } from '../shared/inlineTex'
import { link } from '../shared/link'
import { pageBreak } from '../shared/pageBreak'
import { plainText } from '../shared/plainText'
import { appleGlyph } from './appleGlyph'
import { blockquote, codeBlock, image, taskItem } from './blocks'
import { highlight, textStyle } from './colors'
import { everyLine } from './everyLine'
import { leavingLists } from './leavingLists'
import { linter } from './linter'
import { citation } from './markdown/citation'
import { footnote, reference } from './markdown/footnote'
import { yamlStorage } from './markdown/yamlStorage'
import { pastedCode } from './pastedCode'
import { pasting } from './pasting'
import { raisedText } from './raisedText'
import { linesInFormula, source } from './source'
import { bold, starterKit } from './starterKit'
import { tableExtensions } from './table'
import { typedTasks } from './typedTasks'

/** Inline code takes no other style, but may be a link: excluding that would lose the address. */
const codeWithout = (styles = '') =>
  chosen(Code).extend({ excludes: `code bold italic strike ${styles}`.trim() })

/**
 * Code names no further styles here: ProseMirror refuses a schema where a mark excludes one that
 * it does not know, and underline, textStyle and highlight come with the HTML list.
 */
const MARKDOWN_ONLY = [
  blockTex,
  inlineTex,
  yamlStorage,
  reference,
  footnote,
  citation,
  codeWithout(),
]
const HTML_ONLY = [
  source,
  linesInFormula,
  chosen(Underline),
  textStyle,
  Color,
  highlight,
  codeWithout('underline textStyle highlight'),
]

/**
 * Position in the list decides only between extensions of equal priority; `everyLine` and
 * `pastedCode` set a priority of their own.
 */
const COMMON = [
  bold,
  starterKit,
  blockquote,
  link,
  appleGlyph,
  image,
  ...raisedText,
  chosen(TaskList),
  taskItem,
  typedTasks,
  leavingLists,
  everyLine,
  ...tableExtensions,
  codeBlock,
  pageBreak,
  pasting,
  pastedCode,
  plainText,
  linter,
  ...baseExtensions,
]

class WordSetup implements EditorSetup {
  getExtensions(format: string): AnyExtension[] {
    // Any format but "html" gets the Markdown list.
    return [...(format === 'html' ? HTML_ONLY : MARKDOWN_ONLY), ...COMMON]
  }
}

export { WordSetup as Setup }
