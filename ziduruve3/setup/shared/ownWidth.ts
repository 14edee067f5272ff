import type { Attributes } from '@tiptap/core'

/** The library would look through the whole table for the width of each cell that gives none. */
export function ownWidth({ colwidth, ...others }: Attributes = {}): Attributes {
  const parseHTML = (cell: HTMLElement) =>
    cell.hasAttribute('colwidth') ? colwidth?.parseHTML?.(cell) : null
  return { ...others, colwidth: { ...colwidth, parseHTML } }
}
