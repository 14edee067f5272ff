// The protocol of the word page, `/ziduruve3/word/index.html?formatType=html` (or `md`).
import type { MessageOf } from './bridge'
import type { EditorFrameCommands, EditorMessages } from './editor'

/** What is active at the caret. A type that the document's format lacks is never active. */
export interface WordActiveStates {
  paragraph: boolean
  table: boolean
  heading: { active: boolean; level: number }
  blockquote: boolean
  bulletList: boolean
  orderedList: boolean
  taskList: boolean
  codeBlock: boolean
  bold: boolean
  italic: boolean
  strike: boolean
  underline: boolean
  highlight: boolean
  color: string
  code: boolean
  inlineTex: boolean
  blockTex: boolean
  image: boolean
  footnote: boolean
  anchorLink: boolean
}

/** The record of an empty document. It is never sent: both ends start from it. */
export function initialWordActiveStates(): WordActiveStates {
  return {
    paragraph: true,
    table: false,
    heading: { active: false, level: 0 },
    blockquote: false,
    bulletList: false,
    orderedList: false,
    taskList: false,
    codeBlock: false,
    bold: false,
    italic: false,
    strike: false,
    underline: false,
    highlight: false,
    color: '',
    code: false,
    inlineTex: false,
    blockTex: false,
    image: false,
    footnote: false,
    anchorLink: false,
  }
}

export type WordDialog =
  | 'placeholder'
  | 'a'
  | 'img'
  | 'blocktex'
  | 'inlinetex'
  | 'lang'
  | 'reference'
  | 'footnote'
  | 'citation'

export interface OutlineEntry {
  tagName: string
  textContent: string
}

/** `index` and `offset` are the start and length of the passage in the document's plain text. */
export interface LintSuggestion {
  index: number
  offset: number
  reason: string
}

export interface TextAnalysis {
  readability: number
  wordLength: number
  sentenceLength: number
}

/** The words of the document, the most frequent first. */
export interface WordDensity {
  total: number
  words: { word: string; count: number }[]
}

export interface WordMessages extends EditorMessages {
  activeStates: WordActiveStates
  /** Asks the host for a dialog, filled with the current values. */
  open: { what: WordDialog; val: string; val2?: string }
  outline: OutlineEntry[]
  lint: LintSuggestion[]
  analyze: TextAnalysis
  density: WordDensity
  yaml: { postAction?: string; val: string }
  bibIds: string[]
}

export type WordMessage = MessageOf<WordMessages>

/** What one press of Undo or Redo does, in the form of the editor's library. */
export interface UndoneEdit {
  steps: object[]
  selection: object
}

/** What can be undone and redone in a document of that size, the next press first. */
export interface EditHistory {
  size: number
  undone: UndoneEdit[]
  redone: UndoneEdit[]
}

/** Keys are matched whatever their case; an unknown key does nothing. */
export interface WordFrameCommands extends EditorFrameCommands {
  /** The document in the editor's own form, cheap enough to be asked for while someone types. */
  draft(): string
  /** What can be undone and redone in the document that `draft` gives. */
  editHistory(): EditHistory
  /** Loads what `draft` and `editHistory` gave. */
  setupDraft(html: string, history?: EditHistory | null): Promise<void>
  /** The caret's place in the document that `draft` gives; null where it stands in no text. */
  caret(): number | null
  /** Hears of each edit while it is made. On a busy computer, messages wait until the keys pause. */
  onEdit(listener: () => void): void

  insert(key: string, first?: string | number, second?: string | number): void
  update(key: string, first?: string, second?: string): void
  remove(key: string): void
  sink(): void
  lift(): void
  scrollTo(kind: 'view' | 'outline' | 'lint' | 'id', value?: string | number): void

  sendOpenLinkDialog(): void
  sendOpenImageDialog(): void
  sendOpenTexDialog(): void
  sendOpenLanguageDialog(language?: string, meta?: string): void
  openAttributeDialog(what: WordDialog, val: string): void
  openAttributesDialog(what: WordDialog, val: string, val2: string): void

  outline(): OutlineEntry[]
  requestOutline(): void
  lint(): Promise<void>
  analyze(): Promise<void>
  wordDensity(): Promise<void>
  configureLinter(enabled: boolean): void

  yaml(format?: string): string
  requestYaml(format?: string): void
  requestYaml2(postAction: string, format?: string): void
  bibIds(): string[]
  requestBibIds(): void
}
