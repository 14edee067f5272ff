// What each key of `toggle`, `insert` and `update` does to the document.
import type { ChainedCommands } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import { besideElement } from '../../setup/screenplay/lines'
import { updateInnermost } from '../../setup/shared/attributes'
import { tableSize, type KeyAction, type KeyTable } from '../keyTable'

type Level = 1 | 2 | 3

const toggleSection =
  (level: Level): KeyAction =>
  (chain) =>
    chain.focus().toggleHeading({ level })
const bold: KeyAction = (chain) => chain.focus().toggleBold()
const italic: KeyAction = (chain) => chain.focus().toggleItalic()

export const TOGGLES: KeyTable = {
  h1: toggleSection(1),
  h2: toggleSection(2),
  h3: toggleSection(3),
  strong: bold,
  b: bold,
  em: italic,
  i: italic,
  u: (chain) => chain.focus().toggleUnderline(),
  lyrics: (chain) => chain.focus().toggleLyrics(),
  dual: (chain) => chain.focus().toggleDual(),
  // The key works as a switch: in a paragraph that is already centred it clears the alignment, and
  // anywhere else it centres.
  center: (chain, { editor }) =>
    editor.isActive('paragraph', { textAlign: 'center' })
      ? chain.focus().unsetTextAlign()
      : chain.focus().setTextAlign('center'),
}

const insertSection =
  (level: Level): KeyAction =>
  (chain, { first: text }) => {
    const section = chain.focus().setHeading({ level })
    // ProseMirror allows no empty text node, so without words the current block only becomes a
    // heading.
    return text ? section.insertContent({ type: 'text', text }) : section
  }

/** In a speech or scene heading, the core would tear that in two, and leave half of it without its name or number. */
const outsideElement = (chain: ChainedCommands) =>
  chain.focus().command(({ tr }) => {
    const { $to } = tr.selection
    // At depth 1 the selection ends in a block directly under the document, and it can stay.
    // Deeper, a gap cursor takes the place that `besideElement` finds, so that the insertion
    // happens outside the element.
    if ($to.depth > 1) tr.setSelection(new GapCursor(tr.doc.resolve(besideElement($to))))
    // Having nothing to move is no failure, so the step reports success either way.
    return true
  })

/** The next words get a line of their own, and are not part of the name or title that follows. */
const aboveElement = (chain: ChainedCommands) =>
  chain.command(({ tr }) => {
    const { $from } = tr.selection
    // `before(1)` is the position in front of the outermost block around the selection. With the
    // cursor at depth 2, say in a part of a speech, the gap therefore lies above the whole speech.
    if ($from.depth > 1) tr.setSelection(new GapCursor(tr.doc.resolve($from.before(1))))
    return true
  })

export const INSERTIONS: KeyTable = {
  h1: insertSection(1),
  h2: insertSection(2),
  h3: insertSection(3),
  sceneheading: (chain, { first }) => chain.focus().insertSceneHeadingText(first),
  character: (chain, { first }) =>
    chain.focus().insertCharacterDialogueBlock(first || 'CHARACTER', '', false),
  transition: (chain, { first }) => chain.focus().insertTransition(first || 'FADE TO:'),
  synopsis: (chain, { first }) => chain.focus().insertSypnosis(first || 'Synopsis...'),
  note: (chain, { first }) => chain.focus().insertNote(first || 'Note...'),
  boneyard: (chain, { first }) => chain.focus().insertBoneyard(first || 'Boneyard...'),
  // The selection moves twice: out of the element before the break is set, so that it is not
  // split, and afterwards above the element in which the selection may have landed.
  pagebreak: (chain) => aboveElement(outsideElement(chain).setPageBreak()),
  content: (chain, { first }) => chain.insertContent(first),
  table: (chain, { first, second }) =>
    outsideElement(chain).insertTable({
      rows: tableSize(first),
      cols: tableSize(second),
      withHeaderRow: false,
    }),
}

export const UPDATES: KeyTable = {
  note: (chain, { first }) => chain.command(updateInnermost('note', { note: first })),
  // The value is compared as text: "true" marks the speech as dual, and anything else, such as
  // "TRUE" or nothing, clears the mark.
  dual: (chain, { first }) => chain.updateAttributes('character', { dual: first === 'true' }),
}
