// The protocol that the word, screenplay and LaTeX pages have in common.

export type FrameTheme = 'auto' | 'light' | 'dark'
export type FontSizeStep = 'xs' | 's' | 'm' | 'l' | 'xl' | 'xxl' | 'g'
export type ScrollMode = '' | 'padding' | 'typewriter'
export type HostShortcut = 'mod-s' | 'mod-p' | 'mod-f'
/** Keys that act on written words, and how far, in the words of `Selection.modify`. */
export const TEXT_KEYS = {
  Backspace: ['backward', 'character'],
  Delete: ['forward', 'character'],
  ArrowLeft: ['left', 'character'],
  ArrowRight: ['right', 'character'],
  ArrowUp: ['backward', 'line'],
  ArrowDown: ['forward', 'line'],
  Home: ['backward', 'lineboundary'],
  End: ['forward', 'lineboundary'],
} as const
export type TextKey = keyof typeof TEXT_KEYS
export const isTextKey = (key: string): key is TextKey => Object.hasOwn(TEXT_KEYS, key)
export const isDeletion = (key: TextKey) => key === 'Backspace' || key === 'Delete'

/** What every editor page sends, by message name. */
export interface EditorMessages {
  /** The page's `commands` object exists from now on. */
  ready: { isReady: true }
  textHandled: { isHandled: true }
  dirty: { dirtyState: boolean }
  history: { canUndo: boolean; canRedo: boolean }
  liftSink: { canLift: boolean; canSink: boolean }
  wordCharCount: { wordCount: number; charCount: number }
  key: { val: HostShortcut }
  trigger: { what: 'nudge' }
  /** The answer to `content`; `data2` is the front matter as JSON. */
  content: { postAction: string; data: string; data2?: string }
}

/** What a host may call on the `commands` object of every editor page. */
export interface EditorFrameCommands {
  /** Rejects, leaving the document as it was, when the text cannot be loaded. */
  setupText(text: string, format: string): Promise<void>
  setupTextAsync(text: string, format: string): Promise<void>
  requestSetupText(format: string): Promise<void>
  /** Answers with "content", which echoes `postAction`; rejects when the conversion fails. */
  content(postAction: string, format: string): Promise<void>
  /** Clears the unsaved-changes flag. */
  save(): void

  toggle(key: string, value?: string, extra?: string): void
  toggleDelay(key: string, value?: string, extra?: string): void
  wrapText(prefix: string, suffix: string): void
  /** Types the text at the caret: "# " makes a heading, and a tab indents. */
  typeText(text: string): void
  /** Moves the caret or deletes a letter, as the key does. After F6, the next Tab leaves the text. */
  pressKey(key: TextKey | 'F6'): void
  /** Pastes what a clipboard held, by its types. */
  paste(data: Record<string, string>): void
  history(action: 'undo' | 'redo'): void
  getSelectedText(): string

  saveFocus(): void
  restoreAndRequestFocus(): void
  requestFocus(): void
  /** "blank" is the first empty line, or else the end. */
  requestFocusAt(position: 'start' | 'end' | 'blank' | number, scroll?: boolean): void
  /** Puts the caret behind what is selected, which the next words would replace. */
  endSelection(): void
  scrollIntoView(): void

  configureEditorLook(
    accentColor: string,
    theme: FrameTheme,
    nightVision?: boolean,
    wantsBottom?: boolean,
    showScroll?: boolean,
  ): void
  configureEditorText(
    fontFamily: string,
    baseFontSize: number,
    fontSize: FontSizeStep,
    lineHeight: number,
    lineWidth: number,
    ligatures: boolean,
  ): void
  injectCssRules(css: string): void
  injectLinkHead(rel?: string, type?: string, href?: string): void
  configureEditable(editable: boolean): void
  /** Also makes the page editable. */
  configureScrollMode(mode: ScrollMode): void
  configureManuallyAdjustHeight(enabled: boolean, offset: number): void
  /** In the "button" style, `[id|label]` and `[id|label|base64 SVG]` in the text are buttons. */
  configurePlaceholder(style: '' | 'plain' | 'button', text: string): void

  /** The term is a regular expression. Returns the number of results. */
  startFind(term: string, caseSensitive?: boolean, wholeWord?: boolean): number
  findNext(): void
  findPrev(): void
  endFind(): void
  replace(replacement: string, all: boolean): void

  nudge(): void
  handleMacCatalystBug(): void
}
