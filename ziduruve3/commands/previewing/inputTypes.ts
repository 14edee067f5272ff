/*
 * Turns a text into the preview's HTML by a reader looked up under the text's type. HTML and
 * Markdown go through `convertText`, which converts short texts on the spot and sends long ones to
 * the worker behind `readLongPages`; a document of pages goes there whatever its length. The two
 * screenplay types share one reader, and each row answers with a `PreviewResult`.
 */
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

async function convertText(text: string, type: 'html' | 'md', mode: 'view' | 'print') {
  if (text.length < LONG_TEXT) {
    const { convert } = await (type === 'md'
      ? import('../../formats/markdown/markdownToEditorHtml')
      : import('../../formats/html/htmlToEditorHtml'))
    const { value, metadata } = await readLimited(convert, text, type, mode)
    return { value, tocs: metadata.tocs }
  }
  const { readLongPages } = await import('./readLongPages')
  // A long text travels as a list of one page, so `values` comes back with one entry and joining
  // it gives that text's HTML.
  const { values, tocs } = await readLongPages({
    pages: JSON.stringify([{ head: '', text, type }]),
    mode,
  })
  return { value: values.join(''), tocs }
}

async function readDocumentOfPages({ text, mode }: PreviewInput): Promise<PreviewResult> {
  const { readLongPages } = await import('./readLongPages')
  const { values, tocs } = await readLongPages({ pages: text, mode })
  // The break goes in front of each page but the first: three pages get two breaks, and joining
  // `pages` gives exactly `html`.
  const pages = values.map((value, index) => (index > 0 ? PAGE_BREAK : '') + value)
  return { html: pages.join(''), pages, previewType: 'markdown', yaml: {}, tocs }
}

async function readStoredHtml({ text, mode }: PreviewInput): Promise<PreviewResult> {
  const { value, tocs } = await convertText(text, 'html', mode)
  return { html: value, previewType: 'markdown', yaml: {}, tocs }
}

async function readMarkdown({ text, mode, options }: PreviewInput): Promise<PreviewResult> {
  const [{ value, tocs }, { contentsList }, { splitFrontMatter }] = await Promise.all([
    convertText(text, 'md', mode),
    import('../../formats/html/contentsList'),
    import('../../formats/markdown/reader/frontMatter'),
  ])
  const { yaml = {} } = await splitFrontMatter(text)
  // The list is built from the entries that the conversion returned, so it can only be put in
  // front afterwards.
  const html = (options.toc ? contentsList(tocs) : '') + value
  return { html, previewType: 'markdown', yaml, tocs }
}
