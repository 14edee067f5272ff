import type { Element } from 'hast'
import { typeOf } from './vocabulary'

/** What draws itself as a box with buttons takes the editor as long as so many lines of text. */
const COSTS = new Map([
  ['table', 50],
  ['fragment', 25],
  ['command-fragment', 25],
  // Beyond a thousand, the editor shows only their source.
  ['inline-tex', 4],
])
const CHIP_COST = 8
const MOST_PIECES = 30_000
const CHARACTERS_PER_PIECE = 3

/** In pieces, each about as much as a line of text. */
function drawingCost(node: Element): number {
  const isChip = node.children.length === 0 && typeOf(node) !== ''
  const own = COSTS.get(typeOf(node) || node.tagName) ?? (isChip ? CHIP_COST : 1)
  return node.children.reduce(
    (sum, child) => (child.type === 'element' ? sum + drawingCost(child) : sum),
    own,
  )
}

/**
 * Whether the window would stand still while the editor draws this. So it does for text that nobody
 * writes, of hardly anything but marks, and for tables of some thousand cells.
 */
export function isTooDense(blocks: Element[], source: string): boolean {
  const cost = blocks.reduce((sum, block) => sum + drawingCost(block), 0)
  return cost > MOST_PIECES && cost * CHARACTERS_PER_PIECE > source.length
}
