import { type Editor, Extension } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { deleteLine } from './clickedLine'
import { raiseItems } from './deletedBlocks'
import { HOLDERS, isItem } from './wholeLines'

function joinLineBelow({ editor }: { editor: Editor }): boolean {
  const { state, view } = editor
  const { doc, tr } = state
  const { $from, empty } = state.selection
  const isAtEnd =
    empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
  if (!isAtEnd) return false
  const $below = Selection.findFrom(doc.resolve($from.after()), 1, true)?.$from
  const isEmpty = $from.parent.content.size === 0
  // The core would take an empty last line away, and the next words would join the line above.
  if (!$below) return isEmpty
  const [own, holder] = [$from.node(-1), $below.node(-1)]
  if (isEmpty && !HOLDERS.includes(own.type.name)) return false
  if (isEmpty && own.childCount === 1) {
    deleteLine(tr, $from)
    view.dispatch(tr.scrollIntoView())
    return true
  }

  const shared = $from.sharedDepth($below.pos)
  const isNext = $below.pos - $from.pos === $from.depth + $below.depth - 2 * shared
  if (!isNext) return false
  const { spec } = $below.node(shared + 1).type
  if ($from.parent.type.spec.code || spec.code || spec.tableRole === 'table') return true
  if (
    own === holder ||
    ![own, holder].every(({ type }) => type === doc.type || HOLDERS.includes(type.name))
  )
    return false
  if (isItem(holder) && holder.childCount > 1 && $below.depth - 2 > shared) {
    const $inner = Selection.near(doc.resolve($below.after())).$from
    raiseItems(tr, $inner, $below.depth - 1)
  }
  view.dispatch(tr.delete($from.pos, $below.pos).scrollIntoView())
  return true
}

/**
 * Delete at the end of a line joins the next one to it, whatever list or quotation that is in. The core would first
 * change what kind of line it is. Nor does it select a table or code, which the next Delete would take away. An empty
 * item or quotation goes itself: the line below would take over its kind, or whether it is done.
 */
export const deleteBeforeList = Extension.create({
  name: 'deleteBeforeList',
  addKeyboardShortcuts: () => ({ Delete: joinLineBelow, 'Mod-Delete': joinLineBelow }),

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
