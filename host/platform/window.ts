export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface TitleBarOverlay {
  color: string
  symbolColor: string
  height: number
}

export type TitleBarOptions =
  | { titleBarStyle: 'hiddenInset'; transparent: true }
  | { titleBarStyle: 'hidden'; titleBarOverlay: TitleBarOverlay }

export interface SpellingFacts {
  suggestions: string[]
  /** Empty when the word under the pointer is spelt correctly. */
  misspelledWord: string
}

export interface WindowOptions extends Size {
  url: string
  minWidth: number
  minHeight: number
  titleBar: TitleBarOptions
  spellcheck: boolean
  /** Opens the developer tools too, for the pages of a development server. */
  devTools: boolean
  onResize(outerSize: Size): void
  onContextMenu(facts: SpellingFacts): void
  /** The user tried to close a window that is not closable. */
  onCloseRefused(): void
  onClosed(): void
}

/** Opens hidden, and can be navigated only within its own origin. */
export interface AppWindow {
  post(channel: string, payload: unknown): void
  show(): void
  focus(): void
  close(): void
  minimize(): void
  maximize(): void
  /** Leaves the minimised or the maximised state. */
  restore(): void
  state(): Promise<'normal' | 'minimized' | 'maximized'>
  setClosable(closable: boolean): void
  isDocumentEdited(): boolean
  setDocumentEdited(edited: boolean): void
  flashFrame(flashing: boolean): void
  setTitleBarOverlay(overlay: TitleBarOverlay): void
  /** Relative to the top-left corner of the content area. */
  cursorPoint(): Promise<Point | null>
  replaceMisspelling(word: string): void
  toggleDevTools(): void
  /** Closes the print preview, for which the page stands still, and the menus over the page. */
  closeSurfaces(): void
  /** Linux gives the text that was selected last to the middle mouse button, of any program. */
  clearSelection(): void
}
