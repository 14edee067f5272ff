import { type Editor, Extension } from '@tiptap/core'
import { joinForward } from '@tiptap/pm/commands'
import { liftListItem } from '@tiptap/pm/schema-list'
import { Selection } from '@tiptap/pm/state'

function liftItemBelow({ editor }: { editor: Editor }): boolean {
  const { state, view } = editor
  const { $from, empty } = state.selection
  const isAtEnd =
    empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
  if (!isAtEnd || joinForward(state)) return false
  const below = Selection.findFrom(state.doc.resolve($from.after()), 1, true)
  const item = below && below.$from.depth > 1 && below.$from.node(-1).type
  if (!item || !['listItem', 'taskItem'].includes(item.name)) return false
  return liftListItem(item)(state.apply(state.tr.setSelection(below)), (tr) =>
    view.dispatch(tr.setSelection(state.selection.map(tr.doc, tr.mapping)).scrollIntoView()),
  )
}

/**
 * Delete at the end of a line takes the item below it out of its list. Where that item holds others, the
 * core would select the whole list, and the next Delete would take it away.
 */
export const deleteBeforeList = Extension.create({
  name: 'deleteBeforeList',
  addKeyboardShortcuts: () => ({ Delete: liftItemBelow, 'Mod-Delete': liftItemBelow }),
})
