import type { Conversion, ConversionMode, TocEntry } from '../conversion'
import { adoptFormulas } from './formulas'
import { linkPlayers } from './players'
import { presentTree } from './presentTree'
import { breakStyledLines } from './repair/lines'
import { breakSeparatedLines } from './repair/longBlocks'
import { repairTree } from './repair/repairTree'
import { showSources } from './sources'
import { adoptTaskLists } from './taskLists'
import { parseHtml, serializeHtml } from './tree'

/** The editor set-up that will read the document; "html" lacks formulas, notes and citations. */
export type Schema = 'md' | 'html'

/** The time that Chromium takes to lay out a run of tabs grows with its square. */
const TABS_IN_A_ROW = /\t{100,}/g

/** Stored HTML to the editor, view or print form. Whoever shows the result sanitises it. */
export async function convert(
  html: string,
  mode: ConversionMode,
  schema: Schema = 'md',
): Promise<Conversion<{ tocs: TocEntry[] }>> {
  const tree = parseHtml(html)
  if (mode === 'edit') {
    repairTree(tree, schema === 'html')
  } else {
    breakStyledLines(tree)
    linkPlayers(tree)
    adoptFormulas(tree)
    adoptTaskLists(tree)
    breakSeparatedLines(tree)
  }
  if (schema === 'html') showSources(tree)
  const tocs = presentTree(tree, mode)
  const value = serializeHtml(tree)
  const shown = mode === 'edit' ? value : value.replace(TABS_IN_A_ROW, '\t'.repeat(100))
  return { value: shown, metadata: { tocs } }
}
