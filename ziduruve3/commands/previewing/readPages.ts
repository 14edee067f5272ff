/*
 * Converts a list of pages one after another into one HTML value for each, in page order, and
 * gathers the contents entries of their bodies in a single list.
 */
import type { PreviewPage } from '@shared/frames/preview'
import type { ConversionMode, TocEntry } from '../../formats/conversion'
import { convert as readHtml } from '../../formats/html/htmlToEditorHtml'
import { convert as readMarkdown } from '../../formats/markdown/markdownToEditorHtml'
import { readLimited } from './readLimited'

/** Each text is read alone, so that an unclosed element cannot swallow the pages after it. */
export async function readPages(
  pages: PreviewPage[],
  mode: ConversionMode,
): Promise<{ values: string[]; tocs: TocEntry[] }> {
  const values: string[] = []
  const tocs: TocEntry[] = []
  for (const { head, text, type } of pages) {
    // Only the `value` of a head is kept, so a heading in it gets no contents entry.
    const headHtml = head && (await readHtml(head, mode)).value
    const body = await readLimited(type === 'md' ? readMarkdown : readHtml, text, type, mode)
    values.push(headHtml + body.value)
    tocs.push(...body.metadata.tocs)
  }
  return { values, tocs }
}
