/*
 * Carries out what a host page asks of a word editor, and answers by return values or by messages
 * to the page. A text comes in through setupText, which puts its front matter into the YAML
 * storage and its HTML into the document. It leaves through storedText, which turns the document
 * back into HTML or Markdown. The storage holds the record together with the YAML it was read
 * from, and frontMatter needs both to leave unchanged lines as they were written. Edits of the
 * document go through key tables, while changes of the storage go around them and report
 * themselves.
 */
import type { EditHistory, OutlineEntry, WordDialog, WordFrameCommands } from '@shared/frames/word'
import { isDense } from '@shared/text/limitPieces'
import { getHTMLFromFragment } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { analyzeText, lintText, measureWordDensity } from '../../analysis/requests'
import { convert as storeHtml } from '../../formats/html/editorHtmlToHtml'
import { headingElements, limitSpellCheck, scrollToCentre } from '../../setup/base/editorView'
import { sourceHtml, sourceIn, type SourceText } from '../../setup/base/wholeSource'
import { movableItemType } from '../../setup/shared/listItems'
import { isRecord } from '../../setup/word/markdown/yamlStorage'
import { formatOf } from '../../setup/word/source'
import { dropLayoutBlanks } from '../../ui/layoutBlanks'
import { EditorCommands } from '../editor'
import { keepSelected, type KeyValue, runKey } from '../keyTable'
import { draftHtml } from './draftHtml'
import { INSERTIONS, REMOVALS, TOGGLES, UPDATES } from './editingKeys'
import { readData, sourceOf, writeFrontMatter } from './frontMatterText'
import { readHistory, withHistory } from './keptHistory'
import { readAnyText } from './reading/readAnyText'
import type { ReadText } from './reading/readText'

class WordCommands extends EditorCommands implements WordFrameCommands {
  toggle(key: string, value?: string): void {
    runKey(this.editor, TOGGLES, key, value)
  }

  insert(key: string, first?: KeyValue, second?: KeyValue): void {
    runKey(this.editor, INSERTIONS, key, first, second)
  }

  update(key: string, first = '', second = ''): void {
    const name = key.toLowerCase()
    // The bibliography and the front matter live in the storage and not in the document, so there
    // is no selection to keep for them. Names are compared in lower case: "YAML" and "yaml" do the
    // same.
    if (name === 'bib') this.updateBibliography(first, second)
    else if (name === 'yaml') this.updateFrontMatter(first, second)
    else keepSelected(this.editor, () => runKey(this.editor, UPDATES, name, first, second))
    if (name === 'a') this.callback.didUpdate()
  }

  remove(key: string): void {
    runKey(this.editor, REMOVALS, key)
  }

  sink(): void {
    this.editor.commands.focus()
    const type = movableItemType(this.editor.state, 'sink')
    if (type) this.editor.commands.sinkListItem(type)
  }

  lift(): void {
    const type = movableItemType(this.editor.state, 'lift')
    if (type) this.editor.chain().focus().liftListItem(type).run()
  }

  async setupText(text: string, format: string): Promise<void> {
    // A dense text is shown as its source and not converted. It then brings no front matter, and
    // the empty default replaces the record of the text that was open before.
    const {
      html,
      frontMatter = {},
      frontMatterSource,
    }: ReadText = isDense(text, format)
      ? { html: sourceHtml({ text, format }) }
      : await this.readStored({ text, format })
    limitSpellCheck(this.editor, html)
    this.store?.update(frontMatter, frontMatterSource)
    await this.loadText(html)
  }

  draft(): string {
    return draftHtml(this.editor)
  }

  editHistory(): EditHistory {
    return readHistory(this.editor.state)
  }

  async setupDraft(html: string, history?: EditHistory | null): Promise<void> {
    limitSpellCheck(this.editor, html)
    await this.loadText(html)
    const { view } = this.editor
    // The steps of a history hold positions, which fit only the document they were made in. If 120
    // was kept and the text now measures 118, it opens without its history, as it does when none
    // is given.
    if (history?.size !== view.state.doc.content.size) return
    try {
      // The view gets the new state only once the whole history has been rebuilt, so an error on
      // the way leaves the text as it was loaded.
      view.updateState(withHistory(view.state, history))
    } catch (error) {
      // Another release may read the text in another way. It is there, and opens without.
      console.error('Earlier edits cannot be undone:', error)
    }
    // The page hears of the history with the next transaction.
    view.dispatch(view.state.tr)
  }

  caret(): number | null {
    const { selection } = this.editor.state
    return selection instanceof TextSelection ? selection.head : null
  }

  onEdit(listener: () => void): void {
    this.editor.on('update', listener)
  }

  async content(postAction: string, format: string): Promise<void> {
    if (format === 'html' || format === 'md') {
      const data = await this.storedText(format)
      this.sendToClientStringString('content', 'postAction', postAction, 'data', data)
    } else if (format === 'html|json') {
      // The record is taken before the wait for the text, so it is the one that held when the page
      // asked.
      const json = JSON.stringify(this.store?.get() ?? {})
      const data = await this.storedText('html')
      this.sendToClientStringStringString(
        'content',
        'postAction',
        postAction,
        'data',
        data,
        'data2',
        json,
      )
    }
  }

  sendOpenLinkDialog(): void {
    this.openAttributeDialog('a', this.attribute('link', 'href'))
  }

  sendOpenImageDialog(): void {
    this.openAttributesDialog('img', this.attribute('image', 'src'), this.attribute('image', 'alt'))
  }

  sendOpenTexDialog(): void {
    if (this.editor.isActive('blockTex')) {
      this.openAttributeDialog('blocktex', this.attribute('blockTex', 'tex'))
    } else {
      this.openAttributeDialog('inlinetex', this.attribute('inlineTex', 'tex'))
    }
  }

  sendOpenLanguageDialog(
    language = this.attribute('codeBlock', 'language'),
    meta = this.attribute('codeBlock', 'meta'),
  ): void {
    // Without a language the second value is sent empty too, whatever the block's meta says.
    this.openAttributesDialog('lang', language, language && meta)
  }

  openAttributeDialog(what: WordDialog, val: string): void {
    this.sendToClientStringString('open', 'what', what, 'val', val)
  }

  openAttributesDialog(what: WordDialog, val: string, val2: string): void {
    this.sendToClientStringStringString('open', 'what', what, 'val', val, 'val2', val2)
  }

  scrollTo(kind: string, value?: string | number): void {
    if (kind === 'view') this.scrollIntoView()
    if (kind === 'id' && typeof value === 'string') scrollToCentre(document.getElementById(value))
    // From here on the value is a place in a list or in the document, so a string or nothing at
    // all ends the call.
    if (typeof value !== 'number') return
    if (kind === 'outline') scrollToCentre(headingElements(this.editor)[value])
    // A fraction is cut off and what is not a number becomes the start: 2.7 gives 2, and NaN gives
    // 0.
    if (kind === 'lint') this.editor.commands.setTextSelection(Math.trunc(value) || 0)
  }

  outline(): OutlineEntry[] {
    // The order is that of headingElements, which scrollTo reads as well, so the index of an entry
    // here is the value to pass there with "outline".
    return headingElements(this.editor).map(({ localName, textContent }) => ({
      tagName: localName,
      textContent: textContent.trim(),
    }))
  }

  requestOutline(): void {
    this.sendToClientObject('outline', this.outline())
  }

  async lint(): Promise<void> {
    const { suggestions } = await lintText(this.editor.getText())
    this.sendToClientObject('lint', suggestions)
  }

  async analyze(): Promise<void> {
    this.sendToClientObject('analyze', await analyzeText(this.editor.getText()))
  }

  async wordDensity(): Promise<void> {
    this.sendToClientObject('density', await measureWordDensity(this.editor.getText()))
  }

  configureLinter(enabled: boolean): void {
    this.editor.commands.enableLinter(enabled)
  }

  yaml(format?: string): string {
    const text = this.frontMatter(format)
    // Trimming only decides whether there is anything: blanks alone give an empty string, while
    // "a: 1" keeps the line break at its end.
    return text.trim() && text
  }

  requestYaml(format?: string): void {
    this.sendToClientString('yaml', 'val', this.yaml(format))
  }

  requestYaml2(postAction: string, format?: string): void {
    this.sendToClientStringString('yaml', 'postAction', postAction, 'val', this.yaml(format))
  }

  bibIds(): string[] {
    return this.store?.getBibIds() ?? []
  }

  requestBibIds(): void {
    this.sendToClientObject('bibIds', this.bibIds())
  }

  protected async storedText(format: string): Promise<string> {
    // The document is not looked at before the readings under way have ended. One that fails makes
    // this call fail as well.
    await Promise.all(this.editor.storage.appleGlyph.readings)
    const source = sourceIn(this.editor.state.doc)
    // A text shown as its source goes back character for character if its own format is asked for.
    // For the other format it is first converted as if the editor had drawn it.
    if (source?.format === format) return source.text
    const html = source ? await this.htmlOf(source) : this.editor.getHTML()
    if (format === 'md') {
      const { convert } = await import('../../formats/markdown/editorHtmlToMarkdown')
      // Markdown carries its front matter in the text, so the YAML is handed to the converter. For
      // HTML it is left out here, and the page can ask for it separately.
      return (await convert(html, this.frontMatter())).value
    }
    return (await storeHtml(html)).value
  }

  private frontMatter(format?: string): string {
    // Without the source that was read, the whole record would be written anew, and comments and
    // spellings such as 007 would be lost.
    return writeFrontMatter(this.store?.get() ?? {}, this.store?.source(), format)
  }

  private readStored(source: SourceText): Promise<ReadText> {
    // An HTML document has no place for formulas and the like: it gets their source text.
    return readAnyText({ ...source, schema: formatOf(this.editor.schema) })
  }

  /** What the editor would write, had it drawn the text. */
  private async htmlOf(source: SourceText): Promise<string> {
    const { html } = await this.readStored(source)
    return getHTMLFromFragment(this.readHtml(html).content, this.editor.schema)
  }

  protected override parseHtml(html: string): HTMLElement {
    return dropLayoutBlanks(super.parseHtml(html))
  }

  /**
   * May be undefined, so callers use optional calls and fall back to an empty record or list.
   */
  private get store() {
    return this.editor.storage.yamlStorage
  }

  private attribute(type: string, name: string): string {
    return this.editor.getAttributes(type)[name] ?? ''
  }

  private updateBibliography(text: string, format: string): void {
    // Entries are taken as JSON only. Another format, or a text that does not parse, gives
    // undefined, and then nothing changes and no update is reported.
    const entries = format === 'json' ? readData(text, format) : undefined
    if (entries === undefined) return
    if (Array.isArray(entries)) this.store?.updateBib(entries)
    this.callback.didUpdate()
  }

  private updateFrontMatter(text: string, format: string): void {
    if (!format) return
    // An empty text is a request to clear the front matter, so it becomes an empty record and is
    // not parsed.
    const value = text ? readData(text, format) : {}
    // Anything but a record could not be read back as front matter.
    if (value === undefined || (value && !isRecord(value))) return
    // The earlier YAML is kept as the base on which changes are written. Clearing by an empty YAML
    // text drops it, so that none of its lines or comments come back.
    const earlier = text || format === 'json' ? this.store?.source() : undefined
    // YAML that can be found again between its marker lines becomes the new source, with its
    // comments and spelling. JSON has no such spelling to keep, so it is written as changes to the
    // earlier source.
    const source = (format !== 'json' && sourceOf(text)) || earlier
    this.store?.update(isRecord(value) ? value : {}, source)
    this.callback.didUpdate()
  }
}

export { WordCommands as Commands }
