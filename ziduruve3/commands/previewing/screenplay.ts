/*
 * Reads Fountain and FDX into the preview's HTML and writes the result out again in either format.
 * Both start from the syntax tree of `parseScreenplay`: Fountain then goes through `render` for
 * the view or print form, whereas FDX is shown in the editor form with its view form kept beside
 * it. The tree travels in the result, so that `formatScreenplay` can later derive from it the form
 * that the Fountain formatter reads.
 */
import { nextTick } from 'vue'
import { escapeHtml } from '@shared/html/escapeHtml'
import { isDense } from '@shared/text/limitPieces'
import { Converter } from '../../formats/screenplay/converter'
import { FdxFormatter } from '../../formats/screenplay/fdx/formatter'
import { FdxParser } from '../../formats/screenplay/fdx/parser'
import { FountainFormatter } from '../../formats/screenplay/fountain/formatter'
import { parseScreenplay, type ScreenplayType } from '../../formats/screenplay/parseScreenplay'
import { Decorator, getPrintFormat } from '../../formats/screenplay/print/printFormats'
import type { ScreenplayParseResult } from '../../formats/screenplay/syntaxTree'
import type { PreviewInput, PreviewResult } from './reading'
import { loadPageFonts, withPageRuler } from './pageRuler'

async function render(script: ScreenplayParseResult, input: PreviewInput): Promise<string> {
  // Such a text is shown as its escaped source, before a font is loaded or a page measured.
  if (isDense(input.text, 'fountain')) return `<pre><code>${escapeHtml(input.text)}</code></pre>`
  const { root, metadata } = script
  const fontFamily = new Decorator(input.mode, metadata).getFontFamily()
  // Without a font family there is nothing to measure, and the script takes the view form, which
  // needs no ruler.
  if (fontFamily === null) return new Converter().convert(root, 'view', metadata)
  input.changeFontFamily(fontFamily)
  // The page must have taken on the new font family first: both the font loading and the ruler
  // read their styles and sizes from the DOM.
  await nextTick()
  await loadPageFonts(input.text)
  return withPageRuler(getPrintFormat(metadata), (ruler) =>
    new Converter(ruler).convert(root, 'print', metadata, input.pageSize),
  )
}

const SPEECH = '[data-type="character-dialogue-block"]'

const writeEditorForm = (html: string) => new FountainFormatter().format(html)

/** Only FDX is written of the view form. It has no tables, and a source that is shown is one already. */
function writeViewForm(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  if (body.querySelector('table:not([data-pseudo]), pre:not([data-type])')) return ''
  // Without its name, half a speech is lines.
  for (const speech of body.querySelectorAll(`${SPEECH}:not(:has([data-type="character"]))`)) {
    speech.replaceWith(...speech.childNodes)
  }
  // The detour through FDX turns the view form back into a syntax tree, which can then be
  // converted to the editor form that `writeEditorForm` takes.
  const { root } = new FdxParser().parse(new FdxFormatter().format(body.innerHTML))
  return writeEditorForm(new Converter().convert(root, 'edit'))
}

export async function readScreenplay(
  input: PreviewInput,
  type: ScreenplayType,
): Promise<PreviewResult> {
  const screenplay = await parseScreenplay(input.text, type)
  const { root, metadata } = screenplay
  const result: Omit<PreviewResult, 'html'> = {
    previewType: 'fountain',
    yaml: metadata ?? {},
    tocs: [],
    printFormat: getPrintFormat(metadata),
    screenplay,
    source: type === 'fountain' ? input.text : undefined,
  }
  if (type === 'fountain') {
    const html = await render(screenplay, input)
    return { ...result, html, writeLines: input.mode === 'view' ? writeViewForm : undefined }
  }
  const converter = new Converter()
  const viewHtml = converter.convert(root, 'view', metadata)
  const html = converter.convert(root, 'edit')
  return { ...result, html, viewHtml, writeLines: writeEditorForm }
}

/** Each formatter reads its own form of the HTML; what is no screenplay is written as action. */
export function formatScreenplay(
  { screenplay, source, html }: PreviewResult,
  type: ScreenplayType,
) {
  if (type === 'fdx') return new FdxFormatter().format(html, screenplay?.metadata)
  // The formatter reads the editor form, which `html` need not be: for a Fountain script it is the
  // view or print form. So it is made anew from the tree where there is one.
  const editorHtml = screenplay ? new Converter().convert(screenplay.root, 'edit') : html
  return new FountainFormatter(source).format(editorHtml, screenplay?.metadata)
}
