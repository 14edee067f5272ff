import type { Command } from '@tiptap/core'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { findTable } from '@tiptap/pm/tables'

/**
 * Removes the element between two positions. If the caret stood in it, an empty line takes its place: the
 * words typed next would otherwise begin the heading below.
 */
export function removeElement(tr: Transaction, from: number, to: number): true {
  const { selection, doc } = tr
  const { paragraph } = doc.type.schema.nodes
  const below = doc.resolve(to).nodeAfter
  const hasLineBelow = below?.type === paragraph && below?.childCount === 0
  if (selection.from < from || selection.to > to) {
    tr.delete(from, to)
  } else {
    if (hasLineBelow) tr.delete(from, to)
    else tr.replaceWith(from, to, paragraph!.create())
    tr.setSelection(TextSelection.create(tr.doc, from + 1)).scrollIntoView()
  }
  return true
}

/** The same for the table that holds the caret. */
export const removeTable: Command = ({ tr, dispatch }) => {
  const table = findTable(tr.selection.$from)
  if (table && dispatch) removeElement(tr, table.pos, table.pos + table.node.nodeSize)
  return Boolean(table)
}
