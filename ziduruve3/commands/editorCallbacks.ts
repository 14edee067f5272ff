/** The only way in which an editor's commands object changes its page. */
export interface EditorCallbacks {
  /**
   * The LaTeX commands change the text through the editor itself and use these callbacks for
   * effects outside it.
   */
  textHandled(): void
  changeEditable(editable: boolean): void
  changeWantsBottom(wanted: boolean): void
  changeShowScroll(shown: boolean): void
  changeScrollMode(mode: string): void
  changeAccentColor(color: string): void
  changeTheme(theme: string): void
  changeNightVision(on: boolean): void
  changeFontFamily(family: string): void
  changeFontSize(step: string): void
  changeBaseFontSize(pixels: number): void
  changeLineHeight(factor: number): void
  changeLineWidth(characters: number): void
  changeLigatures(on: boolean): void
  changeManuallyAdjustHeight(enabled: boolean, offset: number): void
  changePlaceholder(style: string, text: string): void
  overrideStyleCss(css: string): void
  injectLinkHead(rel?: string, type?: string, href?: string): void
  didSave(): void
  /**
   * The LaTeX commands call this after an update of a link or the preamble; the preamble lives in
   * the editor's storage, so changing it alters no node of the document.
   */
  didUpdate(): void
}
