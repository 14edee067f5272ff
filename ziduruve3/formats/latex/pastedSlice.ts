import type { Element } from 'hast'
import { citeInLatex, restoreAtoms } from '../html/sources'
import { isTag, parseHtml, rewriteElements, serializeHtml } from '../html/tree'
import { curlQuotesIn } from './quotationMarks'

/** The attribute of what was copied in a LaTeX document, where a straight mark can be part of an umlaut. */
export const LATEX_SLICE = 'data-latex-slice'

/** A slice of another editor, or a page, for a LaTeX document. */
export function adaptSliceToLatex(html: string): string {
  const tree = parseHtml(html)
  if (!html.includes('data-pm-slice')) rewriteElements(tree, dropCellAlignment)
  restoreAtoms(tree)
  citeInLatex(tree)
  if (!html.includes(LATEX_SLICE)) curlQuotesIn(tree)
  return serializeHtml(tree)
}

/** There, the alignment of a cell's line is that of the whole table. */
function dropCellAlignment(cell: Element): void {
  const [line] = isTag(cell, 'td', 'th') ? cell.children : []
  if (isTag(line, 'p')) line.properties.style = undefined
}
