/*
 * Sorts the title page entries into a centre block and two bottom halves, then wraps the filled
 * parts and adds a page break. The visitor supplies the paragraphs of each value; their type and
 * the spacing between entries come from the table here.
 */
import type { Element } from 'hast'
import { h } from 'hastscript'
import { PAGE_BREAK_STYLE } from '../../html/vocabulary'
import type { TitlePage } from '../syntaxTree'
import type { EditVisitor } from './editVisitor'

type Division = 'center' | 'bottomLeft' | 'bottomRight'

/**
 * Keys must match exactly; other entries are skipped. `spacers` counts the empty paragraphs put
 * before an entry, and applies when its division already has content: a Credit after a Title
 * follows two of them, a Credit that comes first follows none.
 */
const SHOWN_ENTRIES = new Map<string, { division: Division; type: string; spacers: number }>([
  ['Title', { division: 'center', type: 'metadata-title', spacers: 1 }],
  ['Credit', { division: 'center', type: 'metadata-credit', spacers: 2 }],
  ['Author', { division: 'center', type: 'metadata-author', spacers: 1 }],
  ['Authors', { division: 'center', type: 'metadata-author', spacers: 1 }],
  ['Source', { division: 'center', type: 'metadata-source', spacers: 2 }],
  ['Draft date', { division: 'bottomLeft', type: 'metadata-date', spacers: 1 }],
  ['Contact', { division: 'bottomLeft', type: 'metadata-contact', spacers: 1 }],
  ['Contact 2', { division: 'bottomRight', type: 'metadata-contact2', spacers: 1 }],
])

const spacer = () => h('p', { dataType: 'empty', dataIgnoreRender: 'docx' })

/** The title page and the page break after it; null when no entry is shown. */
export function renderTitlePage(
  titlePage: TitlePage | null,
  visitor: Pick<EditVisitor, 'visitTitlePageValue'>,
): Element[] | null {
  // Within a division, entries keep the order of the title page, not that of the table.
  const divisions: Record<Division, Element[]> = { center: [], bottomLeft: [], bottomRight: [] }
  for (const [key, value] of Object.entries(titlePage ?? {})) {
    const entry = SHOWN_ENTRIES.get(key)
    if (!entry) continue
    const division = divisions[entry.division]
    if (division.length > 0) division.push(...Array.from({ length: entry.spacers }, spacer))
    for (const line of visitor.visitTitlePageValue(value)) {
      // The copy gets a fresh set of properties, which replaces whatever the visitor had set.
      division.push({ ...line, properties: { dataType: entry.type } })
    }
  }

  const { center, bottomLeft, bottomRight } = divisions
  const parts = center.length > 0 ? [h('div.title.center', center)] : []
  // One filled half is enough for both to be written, the empty one included.
  if (bottomLeft.length + bottomRight.length > 0) {
    const halves = [h('div.title.bottomLeft', bottomLeft), h('div.title.bottomRight', bottomRight)]
    parts.push(h('div.title.bottom', halves))
  }
  if (parts.length === 0) return null
  return [
    h('div.title.wrapper', parts),
    h('div', { dataIgnoreRender: 'fdx', style: PAGE_BREAK_STYLE }),
  ]
}
