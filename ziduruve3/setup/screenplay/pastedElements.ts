import { Extension } from '@tiptap/core'
import type { Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isOneLine } from '../base/wholeLines'

/** Over a whole title, a copied heading is its title. The core would leave an empty heading on either side. */
function pasteOverTitle({ state, dispatch }: EditorView, { content }: Slice): boolean {
  const { $from, $to, empty } = state.selection
  const title =
    content.childCount === 1 && isOneLine(content.firstChild!) && content.firstChild!.firstChild
  const isWhole = !empty && $from.parentOffset === 0 && $to.pos === $from.end()
  if (!title || !isWhole || $from.parent.type !== title.type) return false
  const tr = state.tr.replaceWith($from.pos, $to.pos, title.content)
  dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
  return true
}

/** The core leads on from a pasted speech into the next name, and what is typed then would change that. */
function stayInPasted(
  transactions: readonly Transaction[],
  { selection: { $to } }: EditorState,
  { doc, selection: { $from, empty }, tr }: EditorState,
): Transaction | null {
  const isPaste = transactions.some((given) => given.getMeta('uiEvent') === 'paste')
  const isBeforeWords = $to.parentOffset < $to.parent.content.size
  if (!isPaste || !empty || isBeforeWords || $from.depth === 0) return null
  const start = $from.before(1)
  const pasted = doc.resolve(start).nodeBefore
  if ($from.pos !== start + $from.depth || !pasted?.type.spec.isolating) return null
  const end = isOneLine(pasted) ? start - 1 - pasted.lastChild!.nodeSize : start
  return tr.setSelection(Selection.near(doc.resolve(end), -1))
}

export const pastedElements = Extension.create({
  name: 'pastedElements',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: { handlePaste: (view, _event, slice) => pasteOverTitle(view, slice) },
      appendTransaction: stayInPasted,
    }),
  ],
})
