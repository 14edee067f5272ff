import type { Conversion, ConversionMode, TocEntry } from '../conversion'
import { presentTree } from './presentTree'
import { repairTree } from './repair/repairTree'
import { adoptTaskLists } from './taskLists'
import { parseHtml, serializeHtml } from './tree'

/** Stored HTML to the editor, view or print form. Whoever shows the result sanitises it. */
export async function convert(
  html: string,
  mode: ConversionMode,
): Promise<Conversion<{ tocs: TocEntry[] }>> {
  const tree = parseHtml(html)
  if (mode === 'edit') repairTree(tree)
  else adoptTaskLists(tree)
  const tocs = presentTree(tree, mode)
  return { value: serializeHtml(tree), metadata: { tocs } }
}
