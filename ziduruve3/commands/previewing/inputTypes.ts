import { PAGE_BREAK } from './pageBreak'
import { readLimited } from './readLimited'
import type { PreviewInput, PreviewResult } from './reading'

/** In characters: a worker starts in less time than such a text takes. */
const LONG_TEXT = 200_000

type Reader = (input: PreviewInput) => Promise<PreviewResult>

/** The types of text that the preview shows. Each row loads its converter on first use. */
export const inputTypes = new Map<string, Reader>([
  ['html', readStoredHtml],
  ['md', readMarkdown],
  ['pages', readDocumentOfPages],
  ['fountain', async (input) => (await import('./screenplay')).readScreenplay(input, 'fountain')],
  ['fdx', async (input) => (await import('./screenplay')).readScreenplay(input, 'fdx')],
])

async function convertHtml(html: string, mode: 'view' | 'print') {
  if (html.length < LONG_TEXT) {
    const { convert } = await import('../../formats/html/htmlToEditorHtml')
    return readLimited(convert, html, 'html', mode)
  }
  const { readLongPages } = await import('./readLongPages')
  const page = { head: '', text: html, type: 'html' }
  const { values, tocs } = await readLongPages({ pages: JSON.stringify([page]), mode })
  return { value: values.join(''), metadata: { tocs } }
}

async function readDocumentOfPages({ text, mode }: PreviewInput): Promise<PreviewResult> {
  const { readLongPages } = await import('./readLongPages')
  const { values, tocs } = await readLongPages({ pages: text, mode })
  const pages = values.map((value, index) => (index > 0 ? PAGE_BREAK : '') + value)
  return { html: pages.join(''), pages, previewType: 'markdown', yaml: {}, tocs }
}

async function readStoredHtml({ text, mode }: PreviewInput): Promise<PreviewResult> {
  const { value, metadata } = await convertHtml(text, mode)
  return { html: value, previewType: 'markdown', yaml: {}, tocs: metadata.tocs }
}

async function readMarkdown({ text, mode, options }: PreviewInput): Promise<PreviewResult> {
  const [{ convert }, { contentsList }] = await Promise.all([
    import('../../formats/markdown/markdownToEditorHtml'),
    import('../../formats/html/contentsList'),
  ])
  const { value, metadata } = await readLimited(convert, text, 'md', mode)
  const { tocs, yaml = {} } = metadata
  const html = (options.toc ? contentsList(tocs) : '') + value
  return { html, previewType: 'markdown', yaml, tocs }
}
