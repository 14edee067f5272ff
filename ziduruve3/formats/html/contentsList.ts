import type { TocEntry } from '../conversion'
import { element, serializeHtml, text } from './tree'

/** The list of links to a document's headings; empty when it has none. */
export function contentsList(tocs: TocEntry[]): string {
  if (tocs.length === 0) return ''
  const items = tocs.map((entry) =>
    element('li', { className: [`level${entry.level}`] }, [
      element('a', { href: `#${entry.id}` }, [text(entry.text)]),
    ]),
  )
  return serializeHtml(element('ul', { className: ['toc'], dataIgnoreRender: 'docx' }, items))
}
