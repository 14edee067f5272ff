/*
 * Answers the host's commands for an editor that holds a screenplay. Loading turns a text into
 * editor HTML and a title page: the HTML becomes the document, while the title page and the
 * Fountain source stay in the editor's storage. Saving joins them again through the Fountain
 * formatter, and the editing commands look up their key in the tables. A Fountain text too dense
 * to parse is held as source instead, a state that both saving and title page edits check for.
 */
import type { OutlineEntry, ScreenplayFrameCommands } from '@shared/frames/screenplay'
import { isDense } from '@shared/text/limitPieces'
import { Converter } from '../../formats/screenplay/converter'
import { FountainFormatter } from '../../formats/screenplay/fountain/formatter'
import { withPlainBlanks } from '../../formats/screenplay/html/reading'
import { parseScreenplay } from '../../formats/screenplay/parseScreenplay'
import type { TitlePage } from '../../formats/screenplay/syntaxTree'
import { decodeTitlePage, encodeTitlePage } from '../../formats/screenplay/titlePage'
import { limitSpellCheck, scrollToCentre } from '../../setup/base/editorView'
import { sourceHtml, sourceIn } from '../../setup/base/wholeSource'
import { EditorCommands } from '../editor'
import { runKey } from '../keyTable'
import { dropLayoutBlanks } from '../../ui/layoutBlanks'
import { INSERTIONS, TOGGLES, UPDATES } from './editingKeys'

const OUTLINE_ELEMENTS = 'h1, h2, h3, h4, h5, h6, [data-type="scene-heading"]'

async function readDocument(text: string, type: string): Promise<[string, TitlePage]> {
  // HTML is taken as it stands and any other type gives an empty text; neither brings a title
  // page.
  if (type !== 'fountain' && type !== 'fdx') return [type === 'html' ? text : '', {}]
  // Only what is saved as it stands: a text of another format would become a script of its marks.
  if (type === 'fountain' && isDense(text, type)) return [sourceHtml({ text, format: type }), {}]
  const { root, metadata } = await parseScreenplay(text, type)
  return [withPlainBlanks(new Converter().convert(root, 'edit')), metadata ?? {}]
}

class ScreenplayCommands extends EditorCommands implements ScreenplayFrameCommands {
  private get store() {
    return this.editor.storage.titlePageStorage
  }

  toggle(kind: string): void {
    runKey(this.editor, TOGGLES, kind)
  }

  insert(kind: string, value?: string, extra?: string): void {
    runKey(this.editor, INSERTIONS, kind, value, extra)
  }

  update(kind: string, value = '', format = ''): void {
    // The title page lives in the storage and not in the document, so no editor chain could change
    // it and its key is taken out before the table is asked.
    if (kind.toLowerCase() === 'titlepage') this.updateTitlePage(decodeTitlePage(value, format))
    else runKey(this.editor, UPDATES, kind, value)
  }

  /** Part of every mode's protocol; a screenplay has nothing that is removed this way. */
  remove(): void {}

  openNoteDialog(text: string): void {
    this.sendToClientStringString('open', 'what', 'note', 'val', text)
  }

  async setupText(text: string, type: string): Promise<void> {
    const [html, titlePage] = await readDocument(text, type)
    limitSpellCheck(this.editor, html)
    // Title page and source are in place before `loadText` is awaited, so that a command arriving
    // meanwhile finds those of the new script.
    this.store.titlePage = titlePage
    // Only Fountain is kept, because `storedText` hands this to the Fountain formatter.
    this.store.source = type === 'fountain' ? text : ''
    await this.loadText(html)
  }

  async content(postAction: string, type: string): Promise<void> {
    const data = await this.storedText(type)
    this.sendToClientStringString('content', 'postAction', postAction, 'data', data)
  }

  /**
   * `index` counts in the list that `outline` reports, since both read the same elements. A
   * heading added above shifts the numbers after it, so an index is good only until the next such
   * edit.
   */
  scrollTo(kind: string, index = 0): void {
    if (kind === 'view') this.scrollIntoView()
    else if (kind === 'outline') scrollToCentre(this.outlineElements()[index])
  }

  outline(): OutlineEntry[] {
    return this.outlineElements().map(({ tagName, textContent }) => ({
      tagName: tagName.toLowerCase(),
      textContent: textContent.trim(),
    }))
  }

  requestOutline(): void {
    this.sendToClientObject('outline', this.outline())
  }

  titlePage(format: string): string {
    return encodeTitlePage(this.store.titlePage, format)
  }

  requestTitlePage(format: string): void {
    this.sendToClientString('titlePage', 'val', this.titlePage(format))
  }

  protected async storedText(type: string): Promise<string> {
    if (type !== 'fountain') return ''
    const source = sourceIn(this.editor.state.doc)
    // A document held as source is stored as its own text, past the formatter. Its title page is
    // still part of that text, and the one in the storage was left empty on loading.
    if (source) return source.text
    const { titlePage, source: loaded } = this.store
    return new FountainFormatter(loaded).format(this.editor.getHTML(), titlePage)
  }

  protected override parseHtml(html: string): HTMLElement {
    return dropLayoutBlanks(super.parseHtml(html))
  }

  private updateTitlePage(titlePage: TitlePage | null): void {
    // In a source it is edited with the rest.
    if (!titlePage || sourceIn(this.editor.state.doc)) return
    this.store.titlePage = titlePage
    // Changing the storage is no transaction, so the editor would not notice it and the change has
    // to be announced by hand.
    this.callback.didUpdate()
  }

  private outlineElements(): Element[] {
    // The elements come in document order whatever their kind, so sections and scene headings
    // alternate as in the script. They are queried on each call because editing may replace them.
    return [...this.editor.view.dom.querySelectorAll(OUTLINE_ELEMENTS)]
  }
}

export { ScreenplayCommands as Commands }
