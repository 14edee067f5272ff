import { nextTick } from 'vue'
import { escapeHtml } from '@shared/html/escapeHtml'
import { isDense } from '@shared/text/limitPieces'
import { Converter } from '../../formats/screenplay/converter'
import { FdxFormatter } from '../../formats/screenplay/fdx/formatter'
import { FountainFormatter } from '../../formats/screenplay/fountain/formatter'
import { parseScreenplay, type ScreenplayType } from '../../formats/screenplay/parseScreenplay'
import { Decorator, getPrintFormat } from '../../formats/screenplay/print/printFormats'
import type { ScreenplayParseResult } from '../../formats/screenplay/syntaxTree'
import type { PreviewInput, PreviewResult } from './reading'
import { loadPageFonts, withPageRuler } from './pageRuler'

async function render(script: ScreenplayParseResult, input: PreviewInput): Promise<string> {
  if (isDense(input.text, 'fountain')) return `<pre><code>${escapeHtml(input.text)}</code></pre>`
  const { root, metadata } = script
  const fontFamily = new Decorator(input.mode, metadata).getFontFamily()
  if (fontFamily === null) return new Converter().convert(root, 'view', metadata)
  input.changeFontFamily(fontFamily)
  await nextTick()
  await loadPageFonts(input.text)
  return withPageRuler(getPrintFormat(metadata), (ruler) =>
    new Converter(ruler).convert(root, 'print', metadata, input.pageSize),
  )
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
  }
  if (type === 'fountain') return { ...result, html: await render(screenplay, input) }
  const converter = new Converter()
  const viewHtml = converter.convert(root, 'view', metadata)
  return { ...result, html: converter.convert(root, 'edit'), viewHtml }
}

/** Each formatter reads its own form of the HTML; what is no screenplay is written as action. */
export function formatScreenplay({ screenplay, html }: PreviewResult, type: ScreenplayType) {
  if (type === 'fdx') return new FdxFormatter().format(html, screenplay?.metadata)
  const editorHtml = screenplay ? new Converter().convert(screenplay.root, 'edit') : html
  return new FountainFormatter().format(editorHtml, screenplay?.metadata)
}
