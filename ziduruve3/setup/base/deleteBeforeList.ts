import { type Editor, Extension } from '@tiptap/core'
import { joinForward } from '@tiptap/pm/commands'
import { liftListItem } from '@tiptap/pm/schema-list'
import { Selection } from '@tiptap/pm/state'
import { deleteLine } from './clickedLine'
import { HOLDERS, isItem } from './wholeLines'

function deleteToItemBelow({ editor }: { editor: Editor }): boolean {
  const { state, view } = editor
  const { $from, empty } = state.selection
  const isAtEnd =
    empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
  if (!isAtEnd) return false
  const below = Selection.findFrom(state.doc.resolve($from.after()), 1, true)
  // The core would take an empty last line away, and the next words would join the line above.
  if (!below) return $from.parent.content.size === 0
  const item = below.$from.node(-1)
  if (!item) return false
  const own = $from.node(-1)
  if (HOLDERS.includes(own.type.name) && own.childCount === 1 && own.firstChild!.childCount === 0) {
    const { tr } = state
    deleteLine(tr, $from)
    view.dispatch(tr.scrollIntoView())
    return true
  }
  if (!isItem(item)) return false
  if (joinForward(state)) return false
  return liftListItem(item.type)(state.apply(state.tr.setSelection(below)), (tr) =>
    view.dispatch(tr.setSelection(state.selection.map(tr.doc, tr.mapping)).scrollIntoView()),
  )
}

/**
 * Delete at the end of a line takes the item below it out of its list. Where that item holds others, the
 * core would select the whole list, and the next Delete would take it away. An empty item or quotation goes itself:
 * the line below would take over its kind, or whether it is done.
 */
export const deleteBeforeList = Extension.create({
  name: 'deleteBeforeList',
  addKeyboardShortcuts: () => ({ Delete: deleteToItemBelow, 'Mod-Delete': deleteToItemBelow }),

  addCommands: () => ({
    // An empty line that its cell or item needs would come back at once, with the caret behind it: the next Delete
    // would take letters from there.
    deleteCurrentNode:
      () =>
      ({ tr, dispatch }) => {
        const { $from } = tr.selection
        if ($from.depth === 0 || $from.parent.content.size > 0) return false
        const index = $from.index(-1)
        if (!$from.node(-1).canReplace(index, index + 1)) return false
        if (dispatch) tr.delete($from.before(), $from.after()).scrollIntoView()
        return true
      },
  }),
})
