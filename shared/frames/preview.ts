/** The protocol of the preview frame, `/ziduruve3/preview/index.html`. */

/** For "pages" the text is the JSON of a list of `PreviewPage`. */
export type PreviewInputType = 'html' | 'md' | 'fountain' | 'fdx' | 'pages'
export type PreviewExportKind = 'docx' | 'fdx' | 'fountain'

/** One of several texts in a document, each of which begins on a page of its own. */
export interface PreviewPage {
  /** The HTML above the text. */
  head: string
  text: string
  type: 'html' | 'md'
}

export interface PreviewOptions {
  /** Puts a table of contents before a Markdown document and into a DOCX export. */
  toc?: boolean
  /** Shows what comes before the first page break. An export holds everything. */
  firstPageOnly?: boolean
  /** A DOCX file comes as several messages, the last of them empty: it may be longer than a text can be. */
  inParts?: boolean
}

/** What a host may call on the frame's `commands` once it has received "ready". */
export interface PreviewFrameCommands {
  /** `theme` is "auto", "light" or "dark"; `margin` is in CSS pixels. */
  configureViewerLook(
    accentColor: string,
    theme: string,
    nightVision: boolean,
    margin?: number,
  ): void
  /** `fontSize` is one of the steps "xs", "s", "m", "l", "xl", "xxl" and "g". */
  configureViewerText(
    fontFamily: string,
    baseFontSize: number,
    fontSize: string,
    lineHeight: number,
    ligatures: boolean,
  ): void
  /** Enters the paper layout for good; the sizes are in millimetres. */
  configurePrint(title: string, paperWidth: number, paperHeight: number): void
  configureLinks(clickable: boolean): void
  injectCssRules(css?: string): void
  injectLinkHead(rel?: string, type?: string, href?: string): void
  /** Shows the print form. Rejects, and keeps the old document, when the conversion fails. */
  setupText(text: string, type: PreviewInputType, options?: PreviewOptions): Promise<void>
  /** Shows the view form and keeps it for `exportFile`. Rejects like `setupText`. */
  setupTextForExport(text: string, type: PreviewInputType, options?: PreviewOptions): Promise<void>
  /** The file arrives as the message named `kind`. Rejects when the export fails. */
  exportFile(kind: PreviewExportKind): Promise<void>
  setTags(titles: string[]): void
  setMediaUrls(urls: string[]): void
  /** `timeFormat` is "12", "24" or "system". */
  setStats(
    mediaCount: number | undefined,
    date: number | string | undefined,
    secondsFromGMT: number | undefined,
    timezoneId: string,
    timeFormat: string,
    metadataHtml?: string,
  ): void
  getContentHeight(): number
  /** Answers "resFetcher"; empty data with the sizes -1 asks for the default picture. */
  resFetched(requestId: string, data: string, width: number, height: number): void
}

/** Everything the preview frame posts to its host. */
export type PreviewMessage =
  | { name: 'ready'; data: { isReady: true } }
  | { name: 'textHandled'; data: { isHandled: true } }
  | { name: 'contentHeight'; data: { height: number } }
  | { name: 'mediaClicked'; data: { clicked: true } }
  | { name: 'open'; data: { what: 'internalLink'; val: string } }
  | { name: 'docx'; data: { base64: string } }
  | { name: 'resFetcher'; data: { url: string; type: 'image'; requestId: string } }
  | { name: 'fdx' | 'fountain'; data: { val: string } }
