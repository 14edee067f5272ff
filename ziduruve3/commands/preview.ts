/*
 * Turns source texts into documents on the preview page and into exported files. A text goes by
 * its type to a reader, the result goes through the callbacks to the page, and then the host hears
 * that it is handled. Setups share one promise and so run one after another. A setup for export
 * also keeps its result and options, from which exportFile builds the file; a plain setup discards
 * them. The paper size must be configured before a text is set up, because the readers receive it.
 */
import type { PreviewFrameCommands, PreviewOptions } from '@shared/frames/preview'
import { GenericCommands } from '../bridge/generic'
import { exportTypes, type RunningExporter } from './previewing/exportTypes'
import { inputTypes } from './previewing/inputTypes'
import type { PreviewResult } from './previewing/reading'
import { PAGE_BREAK } from './previewing/pageBreak'
import { loadSample } from './samples'

export interface EntryStats {
  mediaCount: number
  date: Date | undefined
  secondsFromGMT: number
  timezoneId: string
  timeFormat: string
  metadataHtml: string
}

/** The page's side: every visible change goes through it. */
export interface PreviewCallbacks {
  /** Resolves once the document is on the page. */
  setupText(result: PreviewResult): Promise<void>
  changeAccentColor(color: string): void
  changeTheme(theme: string): void
  changeNightVision(nightVision: boolean): void
  changeFontFamily(family: string): void
  changeFontSize(step: string): void
  changeBaseFontSize(pixels: number): void
  changeLineHeight(lineHeight: number): void
  changeLigatures(ligatures: boolean): void
  changeMargin(pixels: number): void
  configureLinks(clickable: boolean): void
  changePrint(title: string, ratio: number, width: number, height: number): void
  overrideStyleCss(css?: string): void
  injectLinkHead(rel?: string, type?: string, href?: string): void
  changeTags(titles: string[]): void
  changeMediaUrls(urls: string[]): void
  changeStats(stats: EntryStats): void
}

/**
 * CSS counts 96 pixels to an inch and an inch has 25.4 millimetres, which makes about 3.78; a
 * sheet 210 mm wide thus takes about 794 pixels.
 */
const PIXELS_PER_MILLIMETRE = 96 / 25.4

/**
 * Sizes are in millimetres, as configurePrint expects them; letter paper is rounded to whole ones.
 */
const samplePapers = new Map<string, [width: number, height: number]>([
  ['print', [210, 297]],
  ['printLetter', [216, 279]],
])

export class PreviewCommands extends GenericCommands implements PreviewFrameCommands {
  /**
   * The whole result of the last setup for export. While it is null, exportFile does nothing.
   */
  private export: PreviewResult | null = null
  private opts: PreviewOptions | null = null
  /**
   * Receives the answers that arrive through resFetched; it is set once an exporter registers
   * itself during exportFile.
   */
  private exporter: RunningExporter | undefined
  /**
   * Both sizes are in millimetres and stay 0 until configurePrint is called.
   */
  private paperWidth = 0
  private paperHeight = 0
  /** Settles when every text set up so far has been shown or has failed. */
  private pending: Promise<unknown> = Promise.resolve()

  constructor(private readonly callback: PreviewCallbacks) {
    super()
  }

  configureViewerLook(
    accentColor: string,
    theme: string,
    nightVision: boolean,
    margin?: number,
  ): void {
    this.callback.changeAccentColor(accentColor)
    this.callback.changeTheme(theme)
    this.callback.changeNightVision(nightVision)
    this.callback.changeMargin(margin || 0)
  }

  configureViewerText(
    fontFamily: string,
    baseFontSize: number,
    fontSize: string,
    lineHeight: number,
    ligatures: boolean,
  ): void {
    this.callback.changeFontFamily(fontFamily)
    this.callback.changeBaseFontSize(baseFontSize)
    this.callback.changeFontSize(fontSize)
    this.callback.changeLineHeight(lineHeight)
    this.callback.changeLigatures(ligatures)
  }

  configurePrint(title: string, paperWidth: number, paperHeight: number): void {
    const bodyWidth = document.body.getBoundingClientRect().width
    // Shrinks a sheet to the width of the page but does not enlarge it: at 210 mm, a body of 397
    // pixels gives about 0.5, and one of 1000 pixels gives 1.
    const ratio = Math.min(1, bodyWidth / (paperWidth * PIXELS_PER_MILLIMETRE))
    this.callback.changePrint(title, ratio, paperWidth, paperHeight)
    this.paperWidth = paperWidth
    this.paperHeight = paperHeight
  }

  configureLinks(clickable: boolean): void {
    this.callback.configureLinks(clickable)
  }

  injectCssRules(css?: string): void {
    this.callback.overrideStyleCss(css)
  }

  injectLinkHead(rel?: string, type?: string, href?: string): void {
    this.callback.injectLinkHead(rel, type, href)
  }

  requestSetupText(type: string): Promise<void> {
    // A host without an answer leads to an empty text, which is still set up and reported as
    // handled.
    return this.setupText(this.sendToClientRequest('requestText') ?? '', type)
  }

  setupTextAsync(text: string, type: string): Promise<void> {
    return this.setupText(text, type)
  }

  requestSetupTextForExport(type: string): Promise<void> {
    return this.setupTextForExport(this.sendToClientRequest('requestText') ?? '', type)
  }

  setupTextForExportAsync(text: string, type: string): Promise<void> {
    return this.setupTextForExport(text, type)
  }

  async setupTextImpl(
    text: string,
    type: string,
    mode: 'view' | 'print',
    options: PreviewOptions,
  ): Promise<PreviewResult> {
    const read = inputTypes.get(type)
    // An unknown type is no error: the empty result is shown like another and so empties the page.
    if (!read) return { html: '', previewType: '', yaml: {}, tocs: [] }
    return read({
      text,
      mode,
      options,
      pageSize: { x: this.paperWidth, y: this.paperHeight },
      changeFontFamily: (family) => this.callback.changeFontFamily(family),
    })
  }

  setupText(text: string, type: string, options: PreviewOptions = {}): Promise<void> {
    return this.inTurn(async () => {
      // Cleared within the turn, because an export setup still waiting ahead would otherwise fill
      // both again. Clearing before the reading also means that a failed reading leaves no older
      // result to export.
      this.export = null
      this.opts = null
      await this.show(await this.setupTextImpl(text, type, 'print', options))
    })
  }

  setupTextForExport(text: string, type: string, options: PreviewOptions = {}): Promise<void> {
    return this.inTurn(async () => {
      this.export = await this.setupTextImpl(text, type, 'view', options)
      this.opts = options
      // The limit keeps only the piece before the first page break; a document without a break is
      // one piece and stays whole.
      const [firstPage = ''] = this.export.html.split(PAGE_BREAK, 1)
      // Only the copy for the page is cut down, and its `pages` are dropped because they would
      // still describe the whole document. The kept result stays complete for the export.
      const shown = options.firstPageOnly && { ...this.export, html: firstPage, pages: undefined }
      await this.show(shown || this.export)
    })
  }

  async exportFile(kind: string): Promise<void> {
    // Setups called earlier must finish first, or the file would hold the former text. This wait
    // cannot fail, since `pending` settles even after a failed setup.
    await this.pending
    if (!this.export) return
    // Late answers must not reach the exporter of an earlier run.
    this.exporter = undefined
    // An unknown kind does nothing. The exporter gets a copy of the result in which `viewHtml`,
    // where there is one, takes the place of `html`.
    await exportTypes.get(kind)?.({
      result: { ...this.export, html: this.export.viewHtml ?? this.export.html },
      options: this.opts ?? {},
      bridge: this,
      // An exporter that asks the host for resources registers here, so that resFetched can hand
      // it the answers.
      passAnswersTo: (exporter) => (this.exporter = exporter),
    })
  }

  setTags(titles: string[]): void {
    this.callback.changeTags(titles)
  }

  setMediaUrls(urls: string[]): void {
    this.callback.changeMediaUrls(urls)
  }

  setStats(
    mediaCount: number | undefined,
    date: number | string | undefined,
    secondsFromGMT: number | undefined,
    timezoneId: string,
    timeFormat: string,
    metadataHtml?: string,
  ): void {
    // Without a given locale this describes the user's own settings, from which the time zone and
    // the 12 or 24 hour clock are taken as defaults.
    const system = new Intl.DateTimeFormat(undefined, { hour: 'numeric' }).resolvedOptions()
    // A missing date becomes NaN and so an invalid date, which is passed on as undefined just like
    // an unreadable text. The number 0 is a valid date, the start of 1970.
    const moment = new Date(date ?? NaN)
    const systemFormat = system.hour12 ? '12' : '24'
    this.callback.changeStats({
      mediaCount: mediaCount ?? 0,
      date: Number.isNaN(moment.getTime()) ? undefined : moment,
      secondsFromGMT: secondsFromGMT ?? 0,
      timezoneId: timezoneId || system.timeZone,
      timeFormat: timeFormat === 'system' ? systemFormat : timeFormat,
      metadataHtml: metadataHtml ?? '',
    })
  }

  sendMediaClicked(): void {
    this.sendToClientBoolean('mediaClicked', 'clicked', true)
  }

  sendContentHeight(height: number): void {
    this.sendToClientNumber('contentHeight', 'height', height)
  }

  sendInternalLinkClicked(encodedAddress = ''): void {
    // The address arrives percent-encoded and leaves decoded: "a%20b" is sent as "a b".
    const address = decodeURIComponent(encodedAddress)
    this.sendToClientStringString('open', 'what', 'internalLink', 'val', address)
  }

  getContentHeight(): number {
    return document.body.getBoundingClientRect().height
  }

  resFetched(requestId: string, data: string, width: number, height: number): void {
    // Answers that come while no exporter is registered are dropped.
    this.exporter?.resFetched(requestId, data, width, height)
  }

  /** For developers: shows a file of `samples`, on paper for "print" and "printLetter". */
  async testText(name: string, mode = 'view'): Promise<void> {
    const { text, type } = await loadSample(name)
    const paper = samplePapers.get(mode)
    // A mode without a paper size, such as "view", takes the path for export, so the sample can be
    // exported afterwards.
    if (!paper) return this.setupTextForExport(text, type)
    // The paper comes first, since the reader gets its size together with the text.
    this.configurePrint(name, ...paper)
    return this.setupText(text, type)
  }

  /** In order of the calls: a text whose converter loads slowly must not replace a later one. */
  private inTurn(setUp: () => Promise<void>): Promise<void> {
    // `pending` does not reject, so this setup runs even if the one before it failed.
    const done = this.pending.then(setUp)
    // Only the shared promise swallows a failure; the caller gets `done` itself and sees its own
    // error.
    this.pending = Promise.allSettled([done])
    return done
  }

  private async show(result: PreviewResult): Promise<void> {
    // The host is told only once the document is on the page; if showing it fails, no message goes
    // out.
    await this.callback.setupText(result)
    this.sendToClientBoolean('textHandled', 'isHandled', true)
  }
}
