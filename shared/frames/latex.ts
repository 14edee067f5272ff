// What the LaTeX page adds to the protocol of the editor pages.
import type { EditorFrameCommands } from './editor'
import type { OutlineEntry } from './word'

interface Alignment {
  center: boolean
  justify: boolean
  right: boolean
}

/** Sent as "activeStates", once for each field that changes. */
export interface LatexActiveStates {
  bold: boolean
  italic: boolean
  underline: boolean
  makeTitle: boolean
  section: { active: boolean; level: number; numbered: boolean } & Alignment
  paragraph: { active: boolean; type: string } & Alignment
  tableOfContents: boolean
  verb: boolean
  verbatim: boolean
  blockTex: boolean
  orderedList: boolean
  bulletList: boolean
  descriptionList: { active: boolean; title: string }
  textAlignEnv: boolean
  minted: boolean
  lstlisting: boolean
  chapter: boolean
  part: boolean
  fontEffect: 'superscript' | 'subscript' | 'normal'
  /** "monospace", "sans-serif", "serif" or "normal". */
  fontFamily: string
  color: string
  highlight: string
  fragment: boolean
  commandFragment: boolean
  table: boolean
}

/** Each asks the host for a dialog by the message "open". The host answers with `update`. */
export interface LatexDialogs {
  sendOpenTexDialog(): void
  sendOpenTexLabelDialog(): void
  sendOpenImageDialog(): void
  sendOpenLinkDialog(): void
  openCommandDialog(command: string): void
  openEnvironmentDialog(environment: string): void
  openLabelDialog(raw: string, what?: string, name?: string): void
  openVskipDialog(sizing: string, unit: string): void
  openSyntaxHighlightingDialog(what: string, content: string, language: string): void
  openGroupDialog(group: string): void
  openDefDialog(token: string, raw: string): void
  openAttributeDialog(what: string, val: string): void
  openCitationDialog(name: string, id: string, prefix: string, suffix: string): void
}

/** `setupText` takes "latex" and "html"; `content` gives "latex" and "latexAndDownload". */
export interface LatexFrameCommands extends EditorFrameCommands, LatexDialogs {
  insert(id: string, first?: string, second?: string): void
  update(id: string, first?: string, second?: string): void
  remove(id: string): void
  sink(): void
  lift(): void
  scrollTo(kind: 'outline', index: number): void
  /** The tag name of a part or a chapter is "part" or "chapter". */
  outline(): OutlineEntry[]
  requestOutline(): void
  preamble(): string
  /** Answers with "preamble:", colon included. */
  requestPreamble(): void
  analyze(): Promise<void>
}
