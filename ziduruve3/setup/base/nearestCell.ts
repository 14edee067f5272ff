/*
 * Moves the caret from a line just outside a table into the cell that stands under or over it on
 * the screen. The last or first row of the table is probed at the caret's x coordinate, and the
 * spot found there is turned back into a document position. Whenever a check fails, the result is
 * false and the key goes on to other handlers.
 */
import { Extension } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isAtEdge, tableAround } from './pastTables'

function enterTable(view: EditorView, direction: -1 | 1): boolean {
  const { doc, selection, tr } = view.state
  const { $head, empty } = selection
  if (!empty || !$head.parent.isTextblock || tableAround($head)) return false
  const outside = doc.resolve(direction < 0 ? $head.before() : $head.after())
  const next = Selection.findFrom(outside, direction)
  const table = next && tableAround(next.$head)
  if (!table || !isAtEdge(view, $head, direction < 0 ? 'up' : 'down', direction)) return false

  const { left } = view.coordsAtPos($head.pos)
  const rows = (view.nodeDOM(table.from) as Element).querySelector('tbody')?.getBoundingClientRect()
  // Probes two pixels inside the rows: with their top at 300, ArrowDown looks at 302, within the
  // first row.
  const cell =
    rows && document.elementFromPoint(left, direction < 0 ? rows.bottom - 2 : rows.top + 2)
  const words = cell?.closest('td, th')?.firstElementChild?.getBoundingClientRect()
  // Out of sight, there is none.
  if (!words) return false
  const line = direction < 0 ? words.bottom - 1 : words.top + 1
  const place = view.posAtCoords({ left, top: line })
  if (!place) return false
  view.dispatch(tr.setSelection(Selection.near(doc.resolve(place.pos))).scrollIntoView())
  return true
}

/** The browser takes the cells of a row for one line each, and would go up to the last and down to the first. */
export const nearestCell = Extension.create({
  name: 'nearestCell',

  addKeyboardShortcuts() {
    return {
      ArrowUp: () => enterTable(this.editor.view, -1),
      ArrowDown: () => enterTable(this.editor.view, 1),
    }
  },
})
