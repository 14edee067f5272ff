import type { Conversion, ConversionMode, TocEntry } from '../conversion'
import { adoptFormulas } from './formulas'
import { presentTree } from './presentTree'
import { repairTree } from './repair/repairTree'
import { showSources } from './sources'
import { adoptTaskLists } from './taskLists'
import { parseHtml, serializeHtml } from './tree'

/** The editor set-up that will read the document; "html" lacks formulas, notes and citations. */
export type Schema = 'md' | 'html'

/** Stored HTML to the editor, view or print form. Whoever shows the result sanitises it. */
export async function convert(
  html: string,
  mode: ConversionMode,
  schema: Schema = 'md',
): Promise<Conversion<{ tocs: TocEntry[] }>> {
  const tree = parseHtml(html)
  if (mode === 'edit') {
    repairTree(tree)
  } else {
    adoptFormulas(tree)
    adoptTaskLists(tree)
  }
  if (schema === 'html') showSources(tree)
  const tocs = presentTree(tree, mode)
  return { value: serializeHtml(tree), metadata: { tocs } }
}
