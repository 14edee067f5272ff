// What the screenplay page adds to the protocol of the editor pages.
import type { EditorFrameCommands } from './editor'

/** Sent as "activeStates", once for each field that changes, in the order of the fields. */
export interface ScreenplayActiveStates {
  paragraph: { active: boolean; center: boolean; forced: boolean }
  sceneHeading: boolean
  character: { active: boolean; dual: boolean }
  dialogue: { active: boolean; lyrics: boolean }
  transition: boolean
  synopsis: boolean
  boneyard: boolean
  heading: { active: boolean; level: number }
  table: boolean
  bold: boolean
  italic: boolean
  underline: boolean
}

export interface OutlineEntry {
  /** "h1" to "h3" for a section, "div" for a scene heading. */
  tagName: string
  textContent: string
}

/** `setupText` takes "fountain", "fdx" and "html"; `content` gives only "fountain". */
export interface ScreenplayFrameCommands extends EditorFrameCommands {
  insert(kind: string, value?: string, extra?: string): void
  /** The kinds are "note", "dual" and "titlepage", whose value is JSON in the given format. */
  update(kind: string, value?: string, format?: string): void
  remove(kind: string): void
  /** Asks the host for its note dialog, by the message "open". */
  openNoteDialog(text: string): void
  scrollTo(kind: 'view' | 'outline', index?: number): void
  outline(): OutlineEntry[]
  /** Answers with "outline". */
  requestOutline(): void
  /** JSON whose values are nodes (the format "ast") or HTML ("html"). */
  titlePage(format: string): string
  /** Answers with "titlePage". */
  requestTitlePage(format: string): void
}
