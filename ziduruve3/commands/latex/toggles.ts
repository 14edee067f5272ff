// What each id of `toggle` does to the document.
import { FONT_FAMILIES } from '../../formats/latex/vocabulary'
import type { KeyAction, KeyTable } from '../keyTable'
import { TOGGLES as WORD_TOGGLES } from '../word/editingKeys'
import { activeFontFamily } from './fontFamily'

/**
 * These ids and the sections below take their actions unchanged from the word table.
 */
const SHARED = ['strong', 'b', 'em', 'i', 'u', 'color', 'highlight', 'ul', 'ol', 'p', 'a']
const SECTIONS = ['h1', 'h2', 'h3']

/**
 * Choosing the family that is already active removes it; another one replaces it.
 */
const fontFamily =
  (family: string): KeyAction =>
  (chain, { editor }) =>
    activeFontFamily(editor) === family
      ? chain.focus().unsetFontFamily()
      : chain.focus().setFontFamily(family)

const align =
  (value: 'center' | 'justify' | 'right'): KeyAction =>
  (chain, { editor }) => {
    // Inside a table the whole column is aligned instead of the paragraph, and "justify" does
    // nothing there.
    if (editor.isActive('table')) {
      return value === 'justify' ? null : chain.focus().toggleColumnTextAlign(value)
    }
    const { $from } = editor.state.selection
    // At depth 1 the node around the text block is the document itself, so only deeper blocks are
    // asked. A paragraph in an environment with "center" thus counts as centred, and choosing
    // "center" again unsets the alignment.
    const around = $from.depth > 1 ? $from.node(-1).attrs['data-text-align'] : undefined
    const isAligned = $from.parent.attrs.textAlign === value || around === value
    return isAligned ? chain.focus().unsetTextAlign() : chain.focus().setTextAlign(value)
  }

const alignEnvironment =
  (value: string): KeyAction =>
  (chain, { editor }) => {
    // Choosing the present value again writes null, which clears the attribute; another value
    // replaces it.
    const isAligned = editor.getAttributes('textAlignEnv')['data-text-align'] === value
    return chain.updateAttributes('textAlignEnv', { 'data-text-align': isAligned ? null : value })
  }

/**
 * The attribute holds a text, not a boolean: "true" becomes "false", while "false" or a missing
 * value becomes "true".
 */
const toggleStarred =
  (type: string): KeyAction =>
  (chain, { editor }) =>
    chain.updateAttributes(type, { starred: String(editor.getAttributes(type).starred !== 'true') })

/**
 * Where an id occurs twice, the later entry wins, so the order of the spreads and the entries
 * below matters.
 */
export const TOGGLES: KeyTable = {
  ...Object.fromEntries([...SHARED, ...SECTIONS].map((id) => [id, WORD_TOGGLES[id]!])),
  ...Object.fromEntries([...FONT_FAMILIES].map(([id, family]) => [id, fontFamily(family)])),
  descriptionlist: (chain) => chain.focus().toggleDescriptionList(),
  latexparagraph: (chain) => chain.focus().toggleLatexParagraph(),
  latexsubparagraph: (chain) => chain.focus().toggleLatexSubparagraph(),
  numbered: (chain) => chain.focus().toggleNumbered(),
  chapter: (chain) => chain.focus().toggleChapter(),
  part: (chain) => chain.focus().togglePart(),
  center: align('center'),
  justify: align('justify'),
  right: align('right'),
  textalignenv: (chain) => chain.focus().toggleTextAlignEnv(),
  centerenv: alignEnvironment('center'),
  justifyenv: alignEnvironment('justify'),
  rightenv: alignEnvironment('right'),
  verb: (chain) => chain.focus().toggleCode(),
  verbatim: (chain) => chain.focus().toggleCodeBlock(),
  // With a bare caret there would be no range to update, so the selection first grows to the whole
  // mark.
  verbstarred: (chain, values) =>
    toggleStarred('verb')(chain.focus().extendMarkRange('verb'), values),
  verbatimstarred: toggleStarred('verbatim'),
  // The opposite mark goes first, so that the same text is not both raised and lowered.
  superscript: (chain) => chain.focus().unsetSubscript().toggleSuperscript(),
  subscript: (chain) => chain.focus().unsetSuperscript().toggleSubscript(),
}
