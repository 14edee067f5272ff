/*
 * Carries out the host's requests on the LaTeX page. Editing ids are looked up in key tables and
 * run as a chain on the editor. Loading turns LaTeX into HTML, keeps the preamble in the editor's
 * storage and remembers the source beside the document it produced. Saving compares the present
 * document with that one and either returns the source or formats the HTML anew. The reader and
 * the formatter are imported only when a text needs them.
 */
import type { LatexFrameCommands } from '@shared/frames/latex'
import type { OutlineEntry } from '@shared/frames/word'
import type { Node } from '@tiptap/pm/model'
import { analyzeText } from '../../analysis/requests'
import { limitSpellCheck, scrollToCentre } from '../../setup/base/editorView'
import { keepSelected, runKey } from '../keyTable'
import { dropLayoutBlanks } from '../../ui/layoutBlanks'
import { LatexDialogCommands } from './dialogs'
import { INSERTIONS, UPDATES } from './editingKeys'
import { TOGGLES } from './toggles'

const OUTLINE_ELEMENTS = 'h1, h2, h3, [data-type="part"], [data-type="chapter"]'

function download(text: string, fileName: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob([text]))
  link.download = fileName
  link.click()
  // The object URL holds the text in memory until it is revoked, which has to wait until the click
  // has used it.
  URL.revokeObjectURL(link.href)
}

function formulasIn(document: Node): Set<string> {
  const formulas = new Set<string>()
  document.descendants(({ type, attrs }) => {
    if (type.name === 'inlineTex' || type.name === 'blockTex') formulas.add(attrs.tex)
  })
  return formulas
}

class LatexCommands extends LatexDialogCommands implements LatexFrameCommands {
  /** The text as it came, and what is shown for it. */
  private given: { source: string; shown: Node } | null = null

  /**
   * The formulas of the document as it was loaded, which the formatter receives on saving; empty
   * when the text brought no preamble.
   */
  private givenFormulas = new Set<string>()

  toggle(id: string, value?: string): void {
    runKey(this.editor, TOGGLES, id, value)
  }

  insert(id: string, first?: string, second?: string): void {
    runKey(this.editor, INSERTIONS, id, first, second)
  }

  update(id: string, first?: string, second?: string): void {
    // The comparisons below need the lower case; runKey lowers the id only for its own lookup.
    const name = id.toLowerCase()
    if (name === 'preamble' && first) {
      this.editor.storage.preambleStorage.preamble = first
      // The preamble is no part of the document, so storedText would see no change and return the
      // old source with the old preamble.
      this.given = null
    }
    // The table has no entry for "preamble", so for that id this changes nothing.
    keepSelected(this.editor, () => runKey(this.editor, UPDATES, name, first, second))
    if (name === 'preamble' || name === 'a') this.callback.didUpdate()
  }

  /** Part of every mode's protocol; here the menus do the removing. */
  remove(): void {}

  sink(): void {
    this.editor.chain().focus().sinkListItem('listItem').run()
  }

  lift(): void {
    this.editor.chain().focus().liftListItem('listItem').run()
  }

  async setupText(text: string, kind: string): Promise<void> {
    // Blank LaTeX and unknown kinds load as an empty document, without importing the reader.
    const read =
      kind === 'latex' && text.trim()
        ? (await import('./readLatex')).readLatex(text)
        : { html: kind === 'html' ? text : '', preamble: '' }
    limitSpellCheck(this.editor, read.html)
    if (read.preamble) this.editor.storage.preambleStorage.preamble = read.preamble
    // Awaited only at the end, so that the lines below take the document as it stands right after
    // the call, before later edits can enter it.
    const loading = this.loadText(read.html)
    this.givenFormulas = read.preamble ? formulasIn(this.editor.state.doc) : new Set()
    const isSource = kind === 'latex' && text.trim()
    // Keeping the node itself is enough: the editor's documents are immutable, and an edit puts a
    // new one in the state.
    this.given = isSource ? { source: text, shown: this.editor.state.doc } : null
    await loading
  }

  async content(postAction: string, kind: string): Promise<void> {
    const downloads = kind === 'latexAndDownload'
    // A download is stored as "latex", and the host gets the content message in that case too.
    const data = await this.storedText(downloads ? 'latex' : kind)
    if (downloads) download(data, 'out.tex')
    this.sendToClientStringString('content', 'postAction', postAction, 'data', data)
  }

  preamble(): string {
    return this.editor.storage.preambleStorage.preamble
  }

  requestPreamble(): void {
    this.sendToClientObject('preamble:', this.preamble())
  }

  outline(): OutlineEntry[] {
    // A div is reported by its data-type, such as "chapter", and a heading by its tag, such as
    // "h2".
    return this.outlineElements().map(({ localName, dataset, textContent }) => ({
      tagName: localName === 'div' ? (dataset.type ?? '') : localName,
      textContent: textContent.trim(),
    }))
  }

  requestOutline(): void {
    this.sendToClientObject('outline', this.outline())
  }

  scrollTo(kind: string, index: number): void {
    // The index counts in the order of outline(), since both use the same query; headings added
    // since then shift it.
    if (kind === 'outline') scrollToCentre(this.outlineElements()[index])
  }

  async analyze(): Promise<void> {
    this.sendToClientObject('analyze', await analyzeText(this.editor.getText()))
  }

  protected async storedText(kind: string): Promise<string> {
    if (kind !== 'latex') return ''
    // Whoever changed nothing finds every letter, blank and comment again.
    if (this.given?.shown.eq(this.editor.state.doc)) return this.given.source
    // Both are read before the import is awaited, so that they belong to the same moment even if
    // the user types meanwhile.
    const [html, preamble] = [this.editor.getHTML(), this.preamble()]
    const { LatexFormatter } = await import('../../formats/latex/formatter')
    return new LatexFormatter().format(html, preamble, this.givenFormulas)
  }

  protected override parseHtml(html: string): HTMLElement {
    return dropLayoutBlanks(super.parseHtml(html))
  }

  private outlineElements(): HTMLElement[] {
    return [...this.editor.view.dom.querySelectorAll<HTMLElement>(OUTLINE_ELEMENTS)]
  }
}

export { LatexCommands as Commands }
