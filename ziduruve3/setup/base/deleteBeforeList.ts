import { type Editor, Extension } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Selection } from '@tiptap/pm/state'
import { deleteLine } from './clickedLine'
import { raiseItems } from './deletedBlocks'
import { HOLDERS, isItem } from './wholeLines'

const isHolder = ({ type }: Node) => HOLDERS.includes(type.name)

/** Without a change where there is nothing to join, and null where the core does what is meant. */
function joined({ doc, tr }: EditorState, $end: ResolvedPos, $below: ResolvedPos) {
  const [own, holder] = [$end.node(-1), $below.node(-1)]
  const shared = $end.sharedDepth($below.pos)
  const isNext = $below.pos - $end.pos === $end.depth + $below.depth - 2 * shared
  if (!isNext) {
    const place = $end.after(shared + 1)
    const between = doc.nodeAt(place)
    // The core deletes a divider below other lines, but selects one below a list, and would go on writing behind it.
    const isBelowHolder = isHolder(own) && $end.depth > shared + 1
    return isBelowHolder && between?.isAtom ? tr.delete(place, place + between.nodeSize) : null
  }
  const { spec } = $below.node(shared + 1).type
  if ($end.parent.type.spec.code || spec.code || spec.tableRole === 'table') return tr
  const areLines = [own, holder].every((node) => node === doc || isHolder(node))
  if (!areLines || own === holder) return null
  if (isItem(holder) && holder.childCount > 1 && $below.depth - 2 > shared) {
    const $inner = Selection.near(doc.resolve($below.after())).$from
    raiseItems(tr, $inner, $below.depth - 1)
  }
  return tr.delete($end.pos, $below.pos)
}

function deleteAtEnd({ editor: { state, view } }: { editor: Editor }): boolean {
  const { $from, empty } = state.selection
  const { content, isTextblock } = $from.parent
  if (!empty || !isTextblock || $from.parentOffset < content.size) return false
  const below = Selection.findFrom(state.doc.resolve($from.after()), 1, true)
  // The core would take an empty last line away, and the next words would join the line above.
  if (!below) return content.size === 0
  const own = $from.node(-1)
  if (content.size === 0 && !isHolder(own)) return false
  const isAlone = content.size === 0 && own.childCount === 1
  const tr = isAlone ? deleteLine(state.tr, $from) : joined(state, $from, below.$from)
  if (tr) view.dispatch(tr.scrollIntoView())
  return tr !== null
}

/**
 * Delete at the end of a line joins the next one to it, whatever list or quotation that is in. The core would first
 * change what kind of line it is. Nor does it select a table or code, which the next Delete would take away. An empty
 * item or quotation goes itself: the line below would take over its kind, or whether it is done.
 */
export const deleteBeforeList = Extension.create({
  name: 'deleteBeforeList',
  addKeyboardShortcuts: () => ({ Delete: deleteAtEnd, 'Mod-Delete': deleteAtEnd }),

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
