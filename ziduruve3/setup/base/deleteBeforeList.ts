import { type Editor, Extension } from '@tiptap/core'
import { joinForward } from '@tiptap/pm/commands'
import { liftListItem } from '@tiptap/pm/schema-list'
import { Selection } from '@tiptap/pm/state'
import { deleteLine } from './clickedLine'
import { isItem } from './wholeLines'

function deleteToItemBelow({ editor }: { editor: Editor }): boolean {
  const { state, view } = editor
  const { $from, empty } = state.selection
  const isAtEnd =
    empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
  if (!isAtEnd) return false
  const below = Selection.findFrom(state.doc.resolve($from.after()), 1, true)
  const item = below?.$from.node(-1)
  if (!below || !item || !isItem(item)) return false
  const own = $from.node(-1)
  if (isItem(own) && own.childCount === 1 && own.firstChild!.childCount === 0) {
    const { tr } = state
    deleteLine(tr, $from)
    view.dispatch(tr.scrollIntoView())
    return true
  }
  if (joinForward(state)) return false
  return liftListItem(item.type)(state.apply(state.tr.setSelection(below)), (tr) =>
    view.dispatch(tr.setSelection(state.selection.map(tr.doc, tr.mapping)).scrollIntoView()),
  )
}

/**
 * Delete at the end of a line takes the item below it out of its list. Where that item holds others, the
 * core would select the whole list, and the next Delete would take it away. An empty item goes itself: the next one
 * would take over whether it is done.
 */
export const deleteBeforeList = Extension.create({
  name: 'deleteBeforeList',
  addKeyboardShortcuts: () => ({ Delete: deleteToItemBelow, 'Mod-Delete': deleteToItemBelow }),
})
