// What each key of `toggle`, `insert` and `update` does to the document.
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
  center: (chain, { editor }) =>
    editor.isActive('paragraph', { textAlign: 'center' })
      ? chain.focus().unsetTextAlign()
      : chain.focus().setTextAlign('center'),
}

const insertSection =
  (level: Level): KeyAction =>
  (chain, { first: text }) => {
    const section = chain.focus().setHeading({ level })
    return text ? section.insertContent({ type: 'text', text }) : section
  }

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
  pagebreak: (chain) => chain.focus().setPageBreak(),
  content: (chain, { first }) => chain.insertContent(first),
  table: (chain, { first, second }) =>
    chain
      .focus()
      .insertTable({ rows: tableSize(first), cols: tableSize(second), withHeaderRow: false }),
}

export const UPDATES: KeyTable = {
  note: (chain, { first }) => chain.updateAttributes('note', { note: first }),
  dual: (chain, { first }) => chain.updateAttributes('character', { dual: first === 'true' }),
}
