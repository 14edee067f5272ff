import type { Table } from 'mdast'

/** A table is as wide as its widest row: some thousand short rows below a long one fill the memory. */
export function isMostlyPadding({ align, children }: Table): boolean {
  const widths = children.map((row) => row.children.length)
  const columns = widths.reduce((widest, width) => Math.max(widest, width), align?.length ?? 0)
  const cells = widths.reduce((sum, width) => sum + width, 0)
  return columns * children.length > 1000 + 4 * cells
}
